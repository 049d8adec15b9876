import type { Tag } from '../catalog/tags.ts';
import { badRequest, post, type Route } from '../core/area.ts';
import { todayOf } from '../core/read-fields.ts';
import { contactLabel, phoneNumber } from '../core/said-contacts.ts';
import { until } from '../core/said-hours.ts';
import { isLonger, textOf } from '../core/values.ts';
import { daysOfEvent } from './events.ts';
import type { Ledgers } from './ledger.ts';
import type { OrderFields } from './ledger-records.ts';
import { agreed, Message, told } from './message.ts';
import { isSound, readMoney, unitPrice } from './said-money.ts';
import { readCharacter, takeIntroduced, takeLabelled } from './said-names.ts';

interface Parsed {
  /** Whether it says anything of a shoot, if only a day that may be one of several. */
  readonly isRecognised: boolean;
  readonly fields: Partial<OrderFields> & { character_path?: { tag_id: number; name: string }[] };
  /** What the message should have told and did not. */
  readonly missing: string[];
  readonly notes: string[];
}

const contact = new RegExp(
  `(?:联系方式\\s*:?\\s*)?${contactLabel}(?:${phoneNumber}|[\\w+-]{5,})|(?<!\\d)${phoneNumber}`,
  'gi',
);
const few = '一二两三四五六七八九十';
/** "4-6张" and "两三个人" leave the number open. */
const notInRange = `(?<![\\d.${few}]|\\d:|[\\d${few}]\\s*${until}\\s*)`;

/** "人数：2" needs no unit. */
const takeCounted = (message: Message, label: string) =>
  message.take(new RegExp(`${label} ?:? ?([1-9]\\d{0,3})(?![\\d大]| ?${until})(?: ?[张人](?!数))?`))?.[1];

/** Only what is retouched is counted, not what was sent along or comes unedited. */
const pictures = '精修|底片|原片|毛片|样片|参考|截图';
const isOf = new RegExp(`(${pictures}|发了?[你您]?|[第这那])图? ?$`);
const isSaidAfter = new RegExp(`^(${pictures})`);

function readPhotoCount(message: Message): number | undefined {
  const labelled = takeCounted(message, '张数');
  const mentions = message
    .takeAll(new RegExp(`${notInRange}(\\d{1,4}) ?(?:张(?![椅桌床凳票卡])|p(?![a-z]))`, 'gi'))
    .map(({ 0: { length }, 1: count, index, input }) => {
      const before = input.slice(Math.max(index - 12, 0), index);
      const [, kind] = isSaidAfter.exec(input.slice(index + length)) ?? isOf.exec(before) ?? [];
      // "再加2张" and "每人2张" leave open how many they are in all.
      return { count: /[加每各]\S{0,8} ?$/.test(before) ? undefined : Number(count), kind };
    });
  const retouched = mentions.filter(({ kind }) => kind === '精修');
  const meant = retouched.length > 0 ? retouched : mentions.filter(({ kind }) => kind === undefined);
  return labelled ? Number(labelled) : agreed(meant.map(({ count }) => count));
}

function readPeople(message: Message): number | undefined {
  const labelled = takeCounted(message, '人数');
  const mentions = message
    .takeAll(
      new RegExp(
        `单人|双人|多人|团片|(?<![差缺招加] ?)${notInRange}(\\d{1,3}|[${few}]{1,3}) ?个?人(?!民币)`,
        'g',
      ),
    )
    .map(([text, count = '']) => {
      if (text === '单人' || ['1', '一'].includes(count)) return 1;
      return text === '双人' || ['2', '两', '二'].includes(count) ? 2 : 3;
    });
  return labelled ? Math.min(Number(labelled), 3) : agreed(mentions);
}

/** After "不" a word doesn't hold, and a question leaves it open. */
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
  const contacts = message.takeAll(contact).map(([one]) => one.replace(/^联系方式\s*:?\s*/, ''));
  const coop = readTerms(message);
  const isByUnit = message.takeAll(unitPrice).length > 0;
  // "一组单人一组和姐妹": what is said of one does not hold for all.
  const isList = /一([组套场])[^\n]*一\1/.test(message.rest);
  const photos = readPhotoCount(message);
  const persons = readPeople(message);
  const costume = takeLabelled(message, '(?:服装 ?/ ?造型|服装|造型)(?=[ :=是])');
  // A name may be called like a day: "cn八月".
  const name = takeLabelled(message, 'CN|圈名|昵称') ?? takeIntroduced(message, '叫');
  // A day or an hour is no amount: "定金已付 1.23 14:00".
  const times = message.takeTimes(sentOn, eventDays);
  // Nobody asks for a day that has passed, unless the whole event has.
  const isToCome = times.day !== undefined && (times.day >= today || eventDays.includes(times.day));
  const fields: Parsed['fields'] = told({
    note,
    client_contact: contacts.join(' ') || undefined,
    ...readMoney(message, isByUnit),
    date: isToCome ? times.day : undefined,
    start_time: times.start,
    end_time: times.end,
    photo_count: isList ? undefined : photos,
    people: isList ? undefined : persons,
    coop,
    costume,
    client_cn: name ?? takeIntroduced(message, '是'),
  });
  // Only who plays somebody leaves out to say that it is a character.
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
