import { addDays, isDay, weekday } from '../../src/state/days.ts';
import { characterTags, type Tag, tagPath } from '../catalog/tags.ts';
import { badRequest, post, type Route } from '../core/area.ts';
import { todayOf } from '../core/read-fields.ts';
import { clockOf } from '../core/times.ts';
import { isLonger, textOf } from '../core/values.ts';
import { daysOfEvent } from './events.ts';
import type { Ledgers } from './ledger.ts';
import type { OrderFields } from './ledger-records.ts';
import { depositOf } from './presets.ts';

interface Parsed {
  readonly fields: Partial<OrderFields> & { character_path?: { tag_id: number; name: string }[] };
  /** What the message should have told and did not. */
  readonly missing: string[];
  readonly notes: string[];
}

/** "下午两点半到三点", but not "便宜一点". */
const spokenHour =
  /(?<=(?:上午|早上|中午|下午|晚上|点半?\s*[到至~-])\s*)(?:十[一二]?|[一二两三四五六七八九])(?=点)/g;
const hours = ['一', '二', '三', '四', '五', '六', '七', '八', '九', '十', '十一', '十二'];
const hourOf = (spoken: string) => String(hours.indexOf(spoken.replace('两', '二')) + 1);

/** What is left of a message while one rule after the other takes out what it understands. */
class Message {
  #rest: string;

  constructor(text: string) {
    // The wide comma always parts; the narrow one may also stand within an amount.
    const parts = text.split('，').map((part) => part.normalize('NFKC'));
    this.#rest = parts.join('，').replace(spokenHour, hourOf);
  }

  take(pattern: RegExp): RegExpExecArray | null {
    const match = pattern.exec(this.#rest);
    if (match) this.#rest = this.#rest.replace(match[0], ' \n ');
    return match;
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
    message.take(new RegExp(`(?:${labels})\\s*(?:[:=是]\\s*)?([^\\s,，;:、。]+)`, 'i'))?.[1];

  const note = message.take(/备注\s*:?\s*([^\n]+)/)?.[1]?.trim();
  const contact = message.take(/(?:联系方式\s*:?\s*)?(?:QQ|微信|VX|WX|电话|手机)\s*:?\s*[\w+-]{5,}/i)?.[0];
  const fields: Parsed['fields'] = {
    ...(note && { note }),
    ...(contact && { client_contact: contact.replace(/^联系方式\s*:?\s*/, '') }),
    ...readMoney(message),
    ...readTimes(message),
  };
  const date = readDate(message, today, eventDays);
  if (date) fields.date = date;

  const photos = message.take(/(\d{1,4})\s*(?:张|p(?![a-z]))/i)?.[1];
  if (photos) fields.photo_count = Number(photos);
  const people = message.take(/单人|双人|多人|团片|([1-9一两二三四五六七八九])\s*(?:个)?人/);
  if (people) fields.people = peopleCode(people);
  if (message.take(/互勉/)) fields.coop = 2;
  const costume = word('服装 ?/ ?造型|服装|造型');
  if (costume) fields.costume = costume;
  const name = word('CN|圈名|昵称|我是|我叫');
  if (name) fields.client_cn = name;
  const character = word('角色名?|出的是|扮演|cos');
  const isTerse = Object.keys(fields).length >= 3;
  Object.assign(fields, readCharacter(message, tags, character, isTerse, notes));

  const dateIsKnown = fields.date !== undefined || eventDays.length === 1;
  const found: [string, boolean][] = [
    ['client_cn', fields.client_cn !== undefined],
    ['character', fields.character_text !== undefined],
    ['people', fields.people !== undefined],
    ['photo_count', fields.photo_count !== undefined],
    ['date', dateIsKnown],
    ['start_time', fields.start_time !== undefined],
    ['price_total', fields.price_total !== undefined && isSound(fields)],
  ];
  return { fields, missing: found.filter(([, known]) => !known).map(([key]) => key), notes };
}

/** "1,280" and "12.50", but no part of "30%". */
const amount = '((?:\\d{1,3}(?:,\\d{3})+(?!\\d)|\\d+)(?:\\.\\d{1,2})?)(?![\\d.]*\\s*%)';

function readMoney(message: Message): Partial<OrderFields> {
  const cents = (labels: string) => {
    const pattern = `(?:${labels})\\s*(?:已[付转收])?\\s*:?\\s*[¥￥]?\\s*${amount}\\s*(?:元|块|r(?![a-z]))?`;
    return centsOf(message.take(new RegExp(pattern))?.[1]);
  };
  const share = message.take(/(?:已付)?[定订]金\s*:?\s*(\d{1,3})\s*%|(\d{1,3})\s*%\s*的?[定订]金/);
  message.take(/尾款\s*:?\s*\d{1,3}\s*%/);
  const amountOfDeposit = cents('已付定金|定金|订金');
  const balance = cents('尾款');
  const named = cents('总价|总共|一共|共计|合计|全款|价格|费用') ?? cents('[¥￥]');
  // Without a name before it, an amount must not begin within a date or a time: "10:50,200元".
  const bare = new RegExp(`(?<![\\d.:/-])${amount}\\s*(?:元|块|r(?![a-z]))`, 'i');
  const plain = named ?? centsOf(message.take(bare)?.[1]);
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

const clock = '(上午|早上|中午|下午|晚上)?\\s*(\\d{1,2})(?::(\\d{2})|点(半|\\d{1,2}分?)?)';

function readTimes(message: Message): Partial<OrderFields> {
  const range = message.take(new RegExp(`${clock}\\s*(?:-|–|—|~|到|至)\\s*${clock}`));
  const match = range ?? message.take(new RegExp(clock));
  if (!match) return {};
  const start = minutesOfWords(match.slice(1, 5));
  const end = range ? minutesOfWords([range[5] ?? range[1], ...range.slice(6, 9)]) : undefined;
  return {
    ...(start !== undefined && { start_time: clockOf(start) }),
    ...(start !== undefined && end !== undefined && end > start && { end_time: clockOf(end) }),
  };
}

function minutesOfWords([half, hourText, minuteText, spoken]: (string | undefined)[]): number | undefined {
  const hour = Number(hourText);
  const isLate = (half === '下午' || half === '晚上' || (half === '中午' && hour < 3)) && hour < 12;
  const minute = spoken === '半' ? 30 : Number(minuteText ?? spoken?.replace('分', '') ?? 0);
  return hour < 24 && minute < 60 ? (hour + (isLate ? 12 : 0)) * 60 + minute : undefined;
}

const spokenDays: Readonly<Record<string, number>> = { 今天: 0, 明天: 1, 后天: 2, 大后天: 3 };

function readDate(message: Message, today: string, eventDays: readonly string[]): string | undefined {
  const full = message.take(/(20\d\d)\s*[-./年]\s*(\d{1,2})\s*[-./月]\s*(\d{1,2})\s*[日号]?/);
  if (full) return dayOf(full[1] ?? '', full[2] ?? '', full[3] ?? '');
  const short = message.take(/(?<![\d.])(\d{1,2})\s*(?:月|[-./])\s*(\d{1,2})(?![\d.])\s*[日号]?/);
  if (short) return nearestDay(short[1] ?? '', short[2] ?? '', today, eventDays);
  const spoken = message.take(/大后天|后天|明天|今天/);
  if (spoken) return addDays(today, spokenDays[spoken[0]] ?? 0);
  const inWeek = message.take(/(下)?(?:周|星期|礼拜)([一二三四五六日天])/);
  if (inWeek) {
    const wanted = '一二三四五六日'.indexOf(inWeek[2] === '天' ? '日' : (inWeek[2] ?? '')) + 1;
    const ahead = wanted - weekday(today) + (inWeek[1] ? 7 : 0);
    return addDays(today, ahead < 0 ? ahead + 7 : ahead);
  }
  const ofEvent = message.take(/day\s*([1-9])|第([一二三四五])天/i);
  return ofEvent
    ? eventDays[Number(ofEvent[1] ?? '一二三四五'.indexOf(ofEvent[2] ?? '') + 1) - 1]
    : undefined;
}

function dayOf(year: string, month: string, day: string): string | undefined {
  const text = [year, month.padStart(2, '0'), day.padStart(2, '0')].join('-');
  return isDay(text) ? text : undefined;
}

/** A day without a year is one of the event's, else the next one; some weeks back still count as past. */
function nearestDay(
  month: string,
  day: string,
  today: string,
  eventDays: readonly string[],
): string | undefined {
  const year = Number(today.slice(0, 4));
  const days = [year - 1, year, year + 1].map((one) => dayOf(String(one), month, day));
  const earliest = addDays(today, -60);
  return (
    days.find((one) => one !== undefined && eventDays.includes(one)) ??
    days.find((one) => one !== undefined && one >= earliest)
  );
}

function peopleCode([text, count]: RegExpExecArray): number {
  if (text === '单人' || count === '1' || count === '一') return 1;
  return text === '双人' || ['2', '两', '二'].includes(count ?? '') ? 2 : 3;
}

/** A number, or a remark such as "已付" or "尾款未付". */
const noName = /^(?:[\d.,%¥￥]+|\S{0,2}[已未待没][付转收结]\S{0,2})$/;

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
  const text = name ?? (isTerse && more.length === 0 ? word : undefined);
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
    const { fields, ...rest } = parseBookingText(text, today, ledger.tags, event ? daysOfEvent(event) : []);
    if (Object.keys(fields).length === 0) throw badRequest('没有识别出拍摄信息，可以直接在下面填写。');
    return { fields, ...rest };
  }),
];
