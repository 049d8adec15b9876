import type { Tag } from '../catalog/tags.ts';
import { badRequest, post, type Route } from '../core/area.ts';
import { anyOf } from '../core/patterns.ts';
import { todayOf } from '../core/read-fields.ts';
import { contactLabel, phoneNumber } from '../core/said-contacts.ts';
import { isLonger, textOf } from '../core/values.ts';
import { daysOfEvent } from './events.ts';
import type { Ledgers } from './ledger.ts';
import type { OrderFields } from './ledger-records.ts';
import { agreed, Message, told } from './message.ts';
import { readPeople, readPhotoCount } from './said-counts.ts';
import { isSound, readMoney, unitPrice } from './said-money.ts';
import { readCharacter, takeIntroduced, takeLabelled } from './said-names.ts';
import { withSums } from './said-sums.ts';

interface Parsed {
  /** Whether the message says anything about a shoot, even if only several days to choose from. */
  readonly isRecognised: boolean;
  readonly fields: Partial<OrderFields> & { character_path?: { tag_id: number; name: string }[] };
  /** The fields that the message leaves open. */
  readonly missing: string[];
  readonly notes: string[];
}

const contact = new RegExp(
  `(?:联系方式\\s*:?\\s*)?${contactLabel}(?:${phoneNumber}|[\\w+-]{5,})|(?<!\\d)${phoneNumber}`,
  'gi',
);
/** Lines that offer a costume or a ticket for sale: their price is not that of a shoot. */
const offer = new RegExp(
  `^.*${anyOf(
    /转让|闲置|二手|[五六七八九5-9]成新/,
    /(?<!\p{L})出(?:cos服|服装|假发|道具|[^\s,，]张[^\s,，]{0,8}票|.{0,40}包邮)/u,
    /(?<!\p{L})出[^\s,，]{1,8}(?:服装?|假发|道具|鞋) ?\d+(?:元|块|r)/u,
  )}.*`,
  'gimu',
);
/** Words before "取消" that don't cancel the shoot, or only ask: "妆造取消", "如果下雨可以取消吗". */
const isKept = '[能会别不妆造修]|可以|临时|(?:如果|万一|要是)[^\\s,，]{0,8}';
const isOff = `(?<!${isKept})(?:取消(?!\\S{0,3}[吗费]|的话)|不[拍约]了)`;
const sentenceEnd = '。!！?？;；\\n';
const cancelled = [
  // "想约5月30号，周六那个取消": only one of several
  new RegExp(`(?<=^|[\\s,，${sentenceEnd}])[^\\s,，${sentenceEnd}]*[那的]\\S{0,2}${isOff}`, 'g'),
  // "之前订的5月15号，两个人9张，取消了": all that the sentence says up to there
  new RegExp(`(?<=^|[${sentenceEnd}])[^${sentenceEnd}]*${isOff}`, 'g'),
];

/** Reads whether the shoot is paid or mutual. A word after "不" doesn't count; a question leaves it open. */
function readTerms(message: Message): number | undefined {
  const mentions = message.takeAll(/互勉|(?<![已加])[付收]费/g).flatMap(({ 0: word, index, input }) => {
    const before = input.slice(Math.max(index - 4, 0), index);
    const after = input.slice(index + word.length, index + word.length + 6);
    if (/[不非没无绝别]\S{0,2}$/.test(before)) return [];
    const isOpen =
      /还是|或者?|怎么|如何|[问能]\S?$/.test(before) ||
      /^ ?\S{0,4}(?:[吗么?]|(.)不\1|还是|或|的话)/.test(after);
    return [isOpen ? undefined : word === '互勉' ? 2 : 1];
  });
  return agreed(mentions);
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
  // "加您好友备注约拍了" is no note.
  const note = message.take(/(?:备注(?:一下)? *:|(?<=^|\n) *备注) *([^\n]+)/)?.[1]?.trim() || undefined;
  message.takeAll(/https?:\/\/\S+/g);
  const sentOn = message.takeStamps(today);
  message.takeAll(offer);
  for (const order of cancelled) message.takeAll(order);
  const contacts = message.takeAll(contact).map(([one]) => one.replace(/^联系方式\s*:?\s*/, ''));
  const coop = readTerms(message);
  message.rewrite(withSums);
  const isByUnit = message.takeAll(unitPrice).length > 0;
  // "一组单人一组和姐妹": several shoots, so the numbers of one don't count for all.
  const isList = /一([组套场])[^\n]*一\1/.test(message.rest);
  const photos = readPhotoCount(message);
  const persons = readPeople(message);
  const costume = takeLabelled(message, '(?:服装 ?/ ?造型|服装|造型)(?=[ :=是])');
  // Read before the dates, as a name may look like one: "cn八月".
  const name = takeLabelled(message, 'CN|圈名|昵称') ?? takeIntroduced(message, '叫');
  // Taken out before the amounts are read: "定金已付 1.23 14:00" has a day and a time, and no amount.
  const times = message.takeTimes(sentOn, eventDays);
  // A past day is not the day of the shoot, unless the shoot is entered after the event.
  const isToCome = times.day !== undefined && (times.day >= today || eventDays.includes(times.day));
  const fields: Parsed['fields'] = told({
    note,
    client_contact: contacts.join(' ') || undefined,
    ...readMoney(message, isByUnit, times.start !== undefined),
    date: isToCome ? times.day : undefined,
    start_time: times.start,
    end_time: times.end,
    photo_count: isList ? undefined : photos,
    people: isList ? undefined : persons,
    coop,
    costume,
    client_cn: name ?? takeIntroduced(message, '是'),
  });
  // Cosplayers often write just the character's name: in such a message a word that is left over is taken for
  // it.
  const isTerse = Object.keys(fields).length >= 3 && (fields.client_cn !== undefined || eventDays.length > 0);
  Object.assign(fields, readCharacter(message, tags, isTerse, notes));

  const namesOtherDay = times.isDayOpen || times.day !== undefined;
  const dateIsKnown = fields.date !== undefined || (eventDays.length === 1 && !namesOtherDay);
  const found: [string, boolean][] = [
    ['client_cn', name !== undefined],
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
