import { addDays, isDay } from '../../src/state/days.ts';
import { characterTags, type Tag, tagPath } from '../catalog/tags.ts';
import { badRequest, post, type Route } from '../core/area.ts';
import { todayOf } from '../core/read-fields.ts';
import { until } from '../core/said-hours.ts';
import { counted, readTimes, type SaidTimes } from '../core/said-times.ts';
import { isLonger, textOf } from '../core/values.ts';
import { daysOfEvent } from './events.ts';
import type { Ledgers } from './ledger.ts';
import type { OrderFields } from './ledger-records.ts';
import { depositOf } from './presets.ts';

interface Parsed {
  /** Whether it says anything of a shoot, if only a day that may be one of several. */
  readonly isRecognised: boolean;
  readonly fields: Partial<OrderFields> & { character_path?: { tag_id: number; name: string }[] };
  /** What the message should have told and did not. */
  readonly missing: string[];
  readonly notes: string[];
}

/** With seconds, in brackets, or on a day that has passed: nobody asks for a shoot so. */
const stamp =
  /(?:(20\d\d)[-/年](\d{1,2})[-/月](\d{1,2})日?|昨天|前天)\s+(?:[上下]午)?\d{1,2}:\d{2}(?::\d{2})?|(?<![\d:])\d{1,2}:\d{2}:\d{2}|\[(?:今天 ?)?\d{1,2}:\d{2}\]/g;

/** What is left of a message while one rule after the other takes out what it understands. */
class Message {
  #rest: string;

  constructor(text: string) {
    // The wide comma always parts; the narrow one may also stand within an amount.
    const parts = text.split('，').map((part) => part.normalize('NFKC'));
    this.#rest = parts.join('，');
  }

  /** "明天" counts from the day on which it was written; of messages from several days the first and last must agree. */
  takeTimes(sentOn: readonly string[], eventDays: readonly string[]): SaidTimes {
    const [times, ...others] = sentOn.map((today) => readTimes(this.#rest, { today, eventDays }));
    this.#rest = times!.rest;
    return others.every(({ day }) => day === times!.day)
      ? times!
      : { ...times!, day: undefined, isDayOpen: true };
  }

  take(pattern: RegExp): RegExpExecArray | null {
    const match = pattern.exec(this.#rest);
    if (match) this.#rest = this.#rest.replace(match[0], ' \n ');
    return match;
  }

  takeAll(pattern: RegExp): RegExpExecArray[] {
    const found = [...this.#rest.matchAll(pattern)];
    this.#rest = this.#rest.replace(pattern, ' \n ');
    return found;
  }

  /** Copied from a chat, messages bring the times at which they were sent. Gives the first and the last day. */
  takeStamps(today: string): string[] {
    const sentOn: string[] = [];
    this.#rest = this.#rest.replace(stamp, (text, year?: string, month = '', day = '') => {
      const ago = ['昨天', '前天'].indexOf(text.slice(0, 2)) + 1;
      const sent = year
        ? [year, month.padStart(2, '0'), day.padStart(2, '0')].join('-')
        : addDays(today, -ago);
      if (sent > today || !isDay(sent)) return text;
      sentOn.push(sent);
      return ' \n ';
    });
    sentOn.sort();
    return [...new Set([sentOn[0] ?? today, sentOn.at(-1) ?? today])];
  }

  takeText(text: string): boolean {
    const found = this.#rest.includes(text);
    if (found) this.#rest = this.#rest.replace(text, ' \n ');
    return found;
  }

  get words(): string[] {
    return this.#rest.split(/[\s,，;:、。/()|]+/).filter((word) => word !== '');
  }
}

const phone = '1[3-9]\\d[ -]?\\d{4}[ -]?\\d{4}(?!\\d)';
const contact = new RegExp(
  `(?:联系方式\\s*:?\\s*)?(?:QQ|微信|VX|WX|电话|手机)号?码?\\s*[:是]?\\s*(?:${phone}|[\\w+-]{5,})|(?<!\\d)${phone}`,
  'gi',
);
const few = '一二两三四五六七八九十';
/** "4-6张" and "两三个人" leave the number open. */
const notInRange = `(?<![\\d.${few}]|\\d:|[\\d${few}]\\s*${until}\\s*)`;

/** Reads what a client has written in a chat, by rules alone. */
export function parseBookingText(
  text: string,
  today: string,
  tags: readonly Tag[],
  eventDays: readonly string[],
): Parsed {
  const message = new Message(text);
  const notes: string[] = [];
  const word = (labels: string) =>
    message.take(new RegExp(`(?:${labels}) *(?:[:=是] *)?([^\\s,，;:、。()]+)`, 'i'))?.[1];
  /** "人数：2" needs no unit. */
  const labelled = (label: string) =>
    message.take(new RegExp(`${label} ?:? ?(\\d{1,4})(?!\\d| ?${until})(?: ?[张人](?!数))?`));

  const note = message.take(/备注\s*:?\s*([^\n]+)/)?.[1]?.trim();
  message.takeAll(/https?:\/\/\S+/g);
  const sentOn = message.takeStamps(today);
  const contacts = message.takeAll(contact).map(([one]) => one.replace(/^联系方式\s*:?\s*/, ''));
  const isByUnit = message.takeAll(unitPrice).length > 0;
  const photos =
    labelled('张数') ?? message.take(new RegExp(`${notInRange}(\\d{1,4}) ?(?:张|p(?![a-z]))`, 'i'));
  const people =
    labelled('人数') ??
    message.take(new RegExp(`单人|双人|多人|团片|${notInRange}(\\d{1,3}|[${few}]{1,3}) ?个?人(?!民币)`));
  message.takeAll(counted);
  const money = readMoney(message, isByUnit);
  const times = message.takeTimes(sentOn, eventDays);
  // Nobody asks for a day that has passed, unless the whole event has.
  const isToCome = times.day !== undefined && (times.day >= today || eventDays.includes(times.day));
  const fields: Parsed['fields'] = {
    ...(note && { note }),
    ...(contacts.length > 0 && { client_contact: contacts.join(' ') }),
    ...money,
    ...(isToCome && { date: times.day }),
    ...(times.start && { start_time: times.start }),
    ...(times.end && { end_time: times.end }),
    ...(photos && { photo_count: Number(photos[1]) }),
    ...(people && { people: peopleCode(people) }),
  };
  if (message.take(/互勉/)) fields.coop = 2;
  const costume = word('服装 ?/ ?造型|服装|造型');
  if (costume) fields.costume = costume;
  const name = word('CN|圈名|昵称|我是|我叫');
  if (name) fields.client_cn = name;
  const character = word('角色名?|出的是|扮演|cos');
  const isTerse = Object.keys(fields).length >= 3;
  Object.assign(fields, readCharacter(message, tags, character, isTerse, notes));

  const namesOtherDay = times.isDayOpen || times.day !== undefined;
  const dateIsKnown = fields.date !== undefined || (eventDays.length === 1 && !namesOtherDay);
  const found: [string, boolean][] = [
    ['client_cn', fields.client_cn !== undefined],
    ['character', fields.character_text !== undefined],
    ['people', fields.people !== undefined],
    ['photo_count', fields.photo_count !== undefined],
    ['date', dateIsKnown],
    ['start_time', fields.start_time !== undefined],
    ['price_total', fields.price_total !== undefined && isSound(fields)],
  ];
  return {
    isRecognised: Object.keys(fields).length > 0 || namesOtherDay,
    fields,
    missing: found.filter(([, known]) => !known).map(([key]) => key),
    notes,
  };
}

const yuan = '(?:元|块|人民币|rmb|r(?![a-z]))';
const unit = '(?:个?小时|h(?![a-z])|个?人|位|张|套|组|天|次|场)';
/** "200/小时", "300一套", "每人300": how much it comes to stays open. */
const unitPrice = new RegExp(
  [
    `(?<![\\d.,:月/-])\\d[\\d,]*${yuan}?钱?(?: ?(?:/|每) ?|一)${unit}`,
    `(?:人均|每${unit}|一(?!个人)${unit}) ?[¥￥]?\\d[\\d,]+(?![\\d.:/月日号点]|\\s*(?:${until}|分|${unit}))${yuan}?`,
  ].join('|'),
  'gi',
);

/** "1,280" and "12.50", but no part of "30%", "300-500", "800或1000" or "1.2k". */
const amount = `((?:\\d{1,3}(?:,\\d{3})+|\\d+)(?:\\.\\d{1,2})?)(?!\\d|\\.\\d|,\\d{3}(?!\\d)|\\s*(?:[%月日号]|[kw千万百折](?![a-z]))|${yuan}?\\s*(?:${until}|或者?|还是|改成?|/)\\s*[¥￥]?\\d|${yuan}? +\\d+ ?[都也])`;
/** "总价1，280" may be one amount or two. */
const isWhole = '(?![\\d.]*，\\d{3}(?!\\d))';
const total = `(?:总共|一共|共计|合计|全款|预算|报价|价钱|(?:[总现特]|活动|优惠|打包)?(?<![单原])价[格位]?|(?<!交通|场地|妆造?|服装|住宿|加急)费用)(?:是|为|大?约|大概|差不多|只有|就|在)*`;
/** Money for something else than the shoot, or of another time. */
const isOther =
  /(?:(?<!拍摄?|跟拍|摄影|总)费|[押证]金|票|红包|便宜|优惠|[满减加差涨补退付]|(?<![带含])(?:妆造?|服装)|[单原]价|原[本来]|上次|之前)[^\d\n]{0,2}$/;

function readMoney(message: Message, isByUnit: boolean): Partial<OrderFields> {
  const cents = (pattern: string) => centsOf(message.take(new RegExp(pattern))?.[1]);
  const after = (labels: string) =>
    cents(`(?:${labels})\\s*(?:已[付转收])?\\s*:?\\s*[¥￥]?\\s*${amount}\\s*${yuan}?`);
  const share = message.take(/(?:已付)?[定订]金\s*:?\s*(\d{1,3})\s*%|(\d{1,3})\s*%\s*的?[定订]金/);
  message.take(/尾款\s*:?\s*\d{1,3}\s*%/);
  const depositAfter = after('已付定金|定金|订金');
  const balance = after('尾款');
  const named = message.takeAll(new RegExp(`${total} *:? *[¥￥]? *${amount}${isWhole} *${yuan}?`, 'gi'));
  const amountOfDeposit = depositAfter ?? cents(`${amount}${yuan}?的?[定订]金`);
  // Without a name before it, an amount must not begin within a date, a time or a range: "10:50,200元".
  const bare = `(?<![\\d.:/]|(?:${until}|或者?|还是)\\s*|(?<![\\d:])\\d{1,3}，)(?:[¥￥]\\s*${amount}${isWhole}\\s*${yuan}?|${amount}\\s*${yuan})`;
  const others = message.takeAll(new RegExp(bare, 'gi'));
  const sums = new Set(
    named.length > 0
      ? named.map(([, sum]) => centsOf(sum))
      : others.map(({ 1: sum, 2: same, index, input }) =>
          isByUnit || isOther.test(input.slice(Math.max(index - 8, 0), index))
            ? undefined
            : centsOf(sum ?? same),
        ),
  );
  const plain = sums.size === 1 ? [...sums][0] : undefined;
  const sum = amountOfDeposit !== undefined && balance !== undefined ? amountOfDeposit + balance : undefined;
  const price_total = plain ?? sum;
  const shareOfPrice =
    share && price_total !== undefined ? depositOf(price_total, Number(share[1] ?? share[2])) : undefined;
  const deposit = amountOfDeposit ?? shareOfPrice;
  return {
    ...(price_total !== undefined && { price_total }),
    ...(deposit !== undefined && { deposit }),
    ...(balance !== undefined && { balance }),
  };
}

const centsOf = (text: string | undefined) =>
  text === undefined ? undefined : Math.round(Number(text.replaceAll(',', '')) * 100);

/** Whether the amounts that a message names can all be true. */
const isSound = ({ price_total = 0, deposit = 0, balance }: Partial<OrderFields>) =>
  deposit <= price_total && (balance === undefined || deposit === 0 || deposit + balance === price_total);

function peopleCode([text, count = '']: RegExpExecArray): number {
  if (text === '单人' || ['1', '一'].includes(count)) return 1;
  return text === '双人' || ['2', '两', '二'].includes(count) ? 2 : 3;
}

/** A number, or a remark such as "已付" or "尾款未付". */
const noName =
  /^(?:时间|日期|地[点址]|预算|拍摄费?|衣服|\S+\d号|[\d.,%¥￥]+|\S{0,2}[已未待没][付转收结]\S{0,2})$/;
/** A piece of a sentence. */
const saying = /^(?:想|可以|大概|左右|之间|请问|谢谢)|(?:拍|可以|[吗呢吧啊了的])[?!~]*$/;

/** A character of the catalogue, or whatever the message calls it. */
function readCharacter(
  message: Message,
  tags: readonly Tag[],
  named: string | undefined,
  isTerse: boolean,
  notes: string[],
): Parsed['fields'] {
  const known = characterTags(tags).sort((a, b) => b.tag.name_zh.length - a.tag.name_zh.length);
  const name = named ?? known.find(({ tag }) => message.takeText(tag.name_zh))?.tag.name_zh;
  const matches = known.filter(({ tag }) => tag.name_zh === name);
  const ofWork = matches.filter(({ path }) => path[0] !== undefined && message.takeText(path[0]));
  const [only, ...others] = ofWork.length > 0 ? ofWork : matches;
  if (only && others.length === 0) {
    const { tag_id, name_zh } = only.tag;
    return { character_text: name_zh, character_tag_id: tag_id, character_path: tagPath(tags, tag_id) };
  }
  if (only) notes.push('character_ambiguous');
  // In a terse message the one word that nothing explains is the character; in a polite one it is no word.
  const [word, ...more] = message.words.filter((one) => !noName.test(one));
  const text = name ?? (isTerse && more.length === 0 && !saying.test(word ?? '') ? word : undefined);
  return text === undefined ? {} : { character_text: text };
}

const mostCharacters = 4000;

export const parseRoutes = (ledgers: Ledgers): Route[] => [
  post('/api/bookings/parse', (call) => {
    const text = textOf(call.body.text);
    if (text.trim() === '') throw badRequest('请先粘贴对方发来的文字。');
    if (isLonger(text, mostCharacters)) throw badRequest(`文字太长了，最多 ${mostCharacters} 个字。`);
    const ledger = ledgers.of(call.userId);
    const event = ledger.events.find(call.body.event_id);
    const today = todayOf(call, ledgers.context.now());
    const eventDays = event ? daysOfEvent(event) : [];
    const { isRecognised, ...parsed } = parseBookingText(text, today, ledger.tags, eventDays);
    if (!isRecognised) throw badRequest('没有识别出拍摄信息，可以直接在下面填写。');
    return parsed;
  }),
];
