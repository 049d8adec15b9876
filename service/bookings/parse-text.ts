import { characterTags, type Tag, tagPath } from '../catalog/tags.ts';
import { badRequest, post, type Route } from '../core/area.ts';
import { todayOf } from '../core/read-fields.ts';
import type { Calendar } from '../core/said-days.ts';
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

/** What is left of a message while one rule after the other takes out what it understands. */
class Message {
  #rest: string;

  constructor(text: string) {
    // The wide comma always parts; the narrow one may also stand within an amount.
    const parts = text.split('，').map((part) => part.normalize('NFKC'));
    this.#rest = parts.join('，');
  }

  takeTimes(calendar: Calendar): SaidTimes {
    const times = readTimes(this.#rest, calendar);
    this.#rest = times.rest;
    return times;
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

  /** Copied from a chat, a message brings the time at which it was sent. */
  dropStamps(today: string): void {
    const stamp = /(20\d\d)[-/年](\d{1,2})[-/月](\d{1,2})日?\s+\d{1,2}:\d{2}(?::\d{2})?/g;
    this.#rest = this.#rest.replace(stamp, (text, ...[year, month, day]: string[]) => {
      const sent = [year, month?.padStart(2, '0'), day?.padStart(2, '0')].join('-');
      return sent <= today ? ' \n ' : text;
    });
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
    message.take(new RegExp(`(?:${labels}) *(?:[:=是] *)?([^\\s,，;:、。]+)`, 'i'))?.[1];

  const note = message.take(/备注\s*:?\s*([^\n]+)/)?.[1]?.trim();
  message.takeAll(/https?:\/\/\S+/g);
  message.dropStamps(today);
  const contacts = message.takeAll(contact).map(([one]) => one.replace(/^联系方式\s*:?\s*/, ''));
  const photos = message.take(new RegExp(`${notInRange}(\\d{1,4}) ?(?:张|p(?![a-z]))`, 'i'))?.[1];
  const people = message.take(new RegExp(`单人|双人|多人|团片|${notInRange}(\\d{1,3}|[${few}]+) ?个?人`));
  message.takeAll(counted);
  const money = readMoney(message);
  const times = message.takeTimes({ today, eventDays });
  // Nobody asks for a day that has passed, unless the whole event has.
  const isToCome = times.day !== undefined && (times.day >= today || eventDays.includes(times.day));
  const fields: Parsed['fields'] = {
    ...(note && { note }),
    ...(contacts.length > 0 && { client_contact: contacts.join(' ') }),
    ...money,
    ...(isToCome && { date: times.day }),
    ...(times.start && { start_time: times.start }),
    ...(times.end && { end_time: times.end }),
    ...(photos && { photo_count: Number(photos) }),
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

/** "1,280" and "12.50", but no part of "30%", "300-500", "1.2k" or "200/小时". */
const amount = `((?:\\d{1,3}(?:,\\d{3})+(?!\\d)|\\d+)(?:\\.\\d{1,2})?)(?![\\d.]*(?:\\s*(?:[%月日号]|[kw千万百折](?![a-z])|${until}\\s*\\d)|(?:元|块)?(?:\\s*/\\s*|每|一)(?:个?小时|h|人|张|套|天)))`;

function readMoney(message: Message): Partial<OrderFields> {
  const cents = (labels: string, end = '') => {
    const pattern = `(?:${labels})\\s*(?:已[付转收])?\\s*:?\\s*[¥￥]?\\s*${amount}${end}\\s*(?:元|块|r(?![a-z]))?`;
    return centsOf(message.take(new RegExp(pattern))?.[1]);
  };
  const share = message.take(/(?:已付)?[定订]金\s*:?\s*(\d{1,3})\s*%|(\d{1,3})\s*%\s*的?[定订]金/);
  message.take(/尾款\s*:?\s*\d{1,3}\s*%/);
  const amountOfDeposit = cents('已付定金|定金|订金');
  const balance = cents('尾款');
  // "总价1，280" may be one amount or two.
  const isWhole = '(?![\\d.]*，\\d{3}(?!\\d))';
  const named = cents('总价|总共|一共|共计|合计|全款|价格|费用', isWhole) ?? cents('[¥￥]', isWhole);
  // Without a name before it, an amount must not begin within a date, a time or a range: "10:50,200元".
  const bare = `(?<![\\d.:/]|${until}\\s*|(?<![\\d:])\\d{1,3}，)${amount}\\s*(?:元|块|r(?![a-z]))`;
  const others = new Set(
    named === undefined ? message.takeAll(new RegExp(bare, 'gi')).map(([, sum]) => centsOf(sum)) : [],
  );
  const plain = named ?? (others.size === 1 ? [...others][0] : undefined);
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
const noName = /^(?:[\d.,%¥￥]+|\S{0,2}[已未待没][付转收结]\S{0,2})$/;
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
