import { addDays, addMonths, isDay, weekday } from '../../src/values/days.ts';
import { anyOf } from './patterns.ts';
import { hourSign, until } from './said-hours.ts';

export interface Calendar {
  readonly today: string;
  /** The days of the event that the message is about. They complete a day such as "周六" or "24号". */
  readonly eventDays?: readonly string[];
}

export interface ReadDay {
  /** `undefined` when several days may be meant. */
  readonly day?: string | undefined;
  /** Whether the wording also fits another day: "24号" fits each 24th. Left out if it means a single day. */
  readonly fits?: (day: string) => boolean;
}

/** How exact a wording is: a more exact day counts more than a vaguer one. */
export const ranks = { date: 4, dayOfMonth: 3, short: 2, word: 1, weekday: 0 } as const;

/** Whether the text is a day, by the words around it. After "maybe" it stays open which day is meant. */
type Judgement = 'yes' | 'maybe' | 'no';

interface DayRule {
  readonly rank: number;
  readonly pattern: RegExp;
  readonly read: (groups: readonly (string | undefined)[], calendar: Calendar) => ReadDay;
  /** Without it every match of the pattern is a day. */
  readonly judge?: (before: string, after: string, match: string) => Judgement;
}

const month = '(1[0-2]|0?[1-9])';
const date = '(3[01]|[12]\\d|0?[1-9])';
/** "3月7、8日" and "3.7-3.8" name more than one. */
const another = `(?:${until}|[、/和]|或者?|还是)`;
const more = `(\\s*${another}\\s*(?:\\d{1,2}\\s*[月./-]\\s*)?\\d{1,2}(?![\\d.a-z]|\\s*月|[/-]\\d)\\s*[日号]?)?`;

function dayOf(year: string | number, month = '', day = ''): string | undefined {
  const text = [year, month.padStart(2, '0'), day.padStart(2, '0')].join('-');
  return isDay(text) ? text : undefined;
}

/** Finds the year of a date: that of the event, else the next one. A day up to 60 days ago counts as past. */
function nearestDay(month: string, day: string, { today, eventDays = [] }: Calendar): string | undefined {
  const year = Number(today.slice(0, 4));
  const days = [year - 1, year, year + 1].flatMap((one) => dayOf(one, month, day) ?? []);
  const earliest = addDays(today, -60);
  return days.find((one) => eventDays.includes(one)) ?? days.find((one) => one >= earliest);
}

/** The day that fits: the only one of the event's days, or without an event the next one. */
function comingDay(fits: (day: string) => boolean, { today, eventDays = [] }: Calendar): string | undefined {
  const days =
    eventDays.length > 0 ? eventDays : Array.from({ length: 62 }, (_, after) => addDays(today, after));
  const found = days.filter(fits);
  return eventDays.length > 1 && found.length > 1 ? undefined : found[0];
}

/** Drops a day outside the event: the message was probably written on another day than today. */
const within = ({ eventDays = [] }: Calendar, day: string | undefined): string | undefined =>
  eventDays.length === 0 || (day && eventDays.includes(day)) ? day : undefined;

const partOfDay = '(?:[早中晚]上?|[上中下]午|傍晚|凌晨)';
const orAnother = '[^\\p{L}\\d]|[或和及跟到至]|\\d{1,2}[月日号./]';
const isForShoot = new RegExp(
  `^${partOfDay}?(?:$|${orAnother}|\\S{0,6}?(?:拍|约|空|档|可以|行|方便|见|有时间|场|展|去|(?<![下起出])来|吗))`,
  'u',
);
/** Words right after a day that show that it is asked about or planned. */
const isPlanned = new RegExp(
  `^${partOfDay}?${anyOf(
    // "周六呢", "周六也行", "周六怎么样"
    /[呢吧哦哈啊呀]|[都也]?[行成可]|怎么样|如何|我?ok|好[吗不了的]|没问题|见|对[吧吗不]/,
    // "5.22能约吗", "周六就定了"
    /还?能\S{0,3}[拍约]|[接排]|你?忙[吗不]|过来|就定(?!下)|全天|一早|早点/,
    // "周六几点", "6.1儿童节"
    /几点|\S{0,3}节(?!目)|的(?:写真|拍摄|跟拍|约拍|场照)/,
    // "5.22结婚", but not "周六婚礼的照片"
    /(?:[结订]婚|婚礼|领证|毕业|满月|开业)(?!\S{0,2}的)/,
    // "周六我们都休息"
    /(?:我们?)?都?(?:休息|放假|在(?!上)|不用?上班)/,
  )}`,
  'i',
);
const judgeWord = (before: string, after: string): Judgement =>
  hasLabel.test(before) || isForShoot.test(after) || isPlanned.test(after) ? 'yes' : 'maybe';
/** Needed for "今天", which may also just tell when somebody has seen a picture. */
const isForShootToday = new RegExp(`^(?:${hourSign}|[、/~或和及跟到至-]|能?可?以?拍)`);
const hasLabel = /(?:时间|日期|档期|拍摄?|约)\S?\s*$/;

const isMeasure = /^(?: *[米倍寸斤折元块万千版%]|(?!ok)[a-z])/i;
const isOfSomething = /(?:(?:身高|体重|评分|版本)\s*:?\s*|[付款金价]位?:?)$/;
/** "定金 1.23" is an amount unless an hour or the like follows. */
const isOfMoney = /[付款金价]\s+$/;
const goesOnAsDay = new RegExp(`^\\s*(?:${hourSign}|[(]?(?:[这本]|下+)?个?(?:周|星期|礼拜)|${partOfDay})`);

/** "1.24" and "1/24" name a day, "1-24" only where one is expected; "身高1.7", "预付1/2" and "3.8版本" do not. */
function judgeShortDate(before: string, after: string, match: string): Judgement {
  if (isOfSomething.test(before) || isMeasure.test(after)) return 'no';
  if (/[日号]$/.test(match) || hasLabel.test(before) || /:\s*$/.test(before)) return 'yes';
  if (goesOnAsDay.test(after) || isPlanned.test(after)) return 'yes';
  if (match.includes('-') || isOfMoney.test(before)) return 'no';
  return /^(?:$|[^\p{L}]|[拍约在那当有可的是去想或和及跟到至])/u.test(after) ? 'yes' : 'maybe';
}

/** "10.20", which may also be a day in October. */
const pointed = new RegExp(
  `(?<!\\d[.:/-]|[\\d.¥￥+])([01]?\\d|2[0-3])\\.([0-5]\\d)(?![\\d.:/日号一])(?:(\\s*${until}\\s*\\d{1,2})\\.([0-5]\\d)(?!\\d))?`,
  'gi',
);
const isBesideDay = /(?:[日号天]|(?:周|星期|礼拜)[一二三四五六]|day ?\d|\d[./-]\d{1,2}) *$/i;

/** Writes "10.20" as "10:20" where it can't be a day. */
export function withColons(text: string, calendar: Calendar): string {
  const { today, eventDays = [] } = calendar;
  return text.replace(pointed, (match, hour, minutes, last = '', more = '', at: number) => {
    const before = text.slice(Math.max(at - 8, 0), at);
    const day = nearestDay(hour, minutes, calendar);
    const isNear = day !== undefined && day >= today && day <= addDays(today, 62);
    const mayBeMeant = eventDays.length > 0 ? day && eventDays.includes(day) : isNear;
    const after = text.slice(at + match.length);
    if (mayBeMeant || isOfSomething.test(before) || isMeasure.test(after) || goesOnAsDay.test(after)) {
      return match;
    }
    // With an event, "1.30" may be a day or a time: it stays as it is.
    const isHour =
      day === undefined || isBesideDay.test(before) || (eventDays.length > 0 && Number(hour) > 6);
    return isHour ? `${hour}:${minutes}${last}${more && `:${more}`}` : match;
  });
}

/** "问下周日" may ask for the next Sunday or for the one after it, "问下下个月3号" for either month. */
const isAsking = /(?<!请)[问看聊说解询认]$/;

const inWeek = '一二三四五六日';

/** The strictest rule goes first: each takes out what it has read. */
export const dayRules: readonly DayRule[] = [
  {
    // A date of the lunar calendar is not converted. Beside another day it is taken for the same one.
    rank: ranks.word,
    pattern:
      /(?:[农阴]历的?\s*[\d一二三四五六七八九十正冬腊]{1,2}|[正冬腊])月\s*[初廿]?[\d一二三四五六七八九十]{0,3}[日号]?/g,
    read: () => ({ fits: () => true }),
  },
  {
    rank: ranks.date,
    pattern: new RegExp(
      `(?<!\\d[.:/-]?)(?:20)?([2-9]\\d)\\s*[-./年]\\s*${month}\\s*[-./月]\\s*${date}(?!\\d)\\s*[日号]?${more}`,
      'g',
    ),
    read: ([year = '', month, day, others]) => ({
      day: others ? undefined : dayOf(`20${year}`, month, day),
    }),
  },
  {
    rank: ranks.date,
    pattern: new RegExp(
      `(?:([今明后])年的?\\s*)?(?<!\\d)${month}\\s*月\\s*${date}(?!\\d)\\s*[日号]?${more}`,
      'g',
    ),
    read: ([which, month = '', day = '', others], calendar) => {
      if (others) return { day: undefined };
      if (!which) return { day: nearestDay(month, day, calendar) };
      return { day: dayOf(Number(calendar.today.slice(0, 4)) + '今明后'.indexOf(which), month, day) };
    },
  },
  {
    rank: ranks.date,
    pattern: new RegExp(`(?<!\\d)${month}月(?:[初中底末份]|[上下]旬)`, 'g'),
    read: () => ({ day: undefined }),
  },
  {
    rank: ranks.short,
    pattern: new RegExp(`(?<![a-z\\d./_¥%+-]|\\d:)${month}[-./]${date}(?![\\d.:/%])[日号]?${more}`, 'gi'),
    read: ([month = '', day = '', others], calendar) => ({
      day: others ? undefined : within(calendar, nearestDay(month, day, calendar)),
    }),
    judge: judgeShortDate,
  },
  {
    rank: ranks.dayOfMonth,
    pattern: new RegExp(
      `(?:((?<!一)下{1,2}|[上这本])个?月的?\\s*)?(?<![\\d.第]|\\d月)(\\d{1,2}[日号]?\\s*${another}\\s*)?${date}(?:日(?!期|内)|号(?![线馆门口楼桌厅店机位院码球棚柜台]))`,
      'g',
    ),
    read: ([which, others, day = ''], calendar) => {
      const fits = (one: string) => Number(one.slice(8)) === Number(day);
      if (others) return { day: undefined };
      if (!which) return { day: comingDay(fits, calendar), fits };
      const later = which.startsWith('下') ? which.length : which === '上' ? -1 : 0;
      const [year = '', month] = addMonths(calendar.today, later).split('-');
      return { day: dayOf(year, month, day) };
    },
    judge: (before, _, match) => (match.startsWith('下下') && isAsking.test(before) ? 'maybe' : 'yes'),
  },
  {
    rank: ranks.word,
    pattern: /明后天|今明两天|大后天|后天|明天|今天/g,
    read: ([word = ''], calendar) => {
      const after = ['今天', '明天', '后天', '大后天'].indexOf(word);
      return { day: after < 0 ? undefined : within(calendar, addDays(calendar.today, after)) };
    },
    judge: (before, after, word) =>
      word === '今天' && !hasLabel.test(before) && !isForShootToday.test(after)
        ? 'no'
        : judgeWord(before, after),
  },
  {
    rank: ranks.weekday,
    pattern: new RegExp(
      `(这|本|每|(?<!一)下{1,3})?个?(?<![一二两三四几半上\\d]个?)(?:周|星期|礼拜)([${inWeek}天])((?<=一)二|(?<=二)三|(?<=三)四|(?<=四)五|(?<=五)六|(?<=六)日(?!期)|\\s*${another}\\s*[${inWeek}](?![点月号起个]))?`,
      'g',
    ),
    read: ([which = '', name = '', others], calendar) => {
      const { today, eventDays = [] } = calendar;
      const wanted = name === '天' ? 7 : inWeek.indexOf(name) + 1;
      const fits = (one: string) => weekday(one) === wanted;
      if (others || which === '每') return { day: undefined, fits };
      if (eventDays.length > 0) return { day: comingDay(fits, calendar), fits };
      const ahead = wanted - weekday(today);
      if (which.startsWith('下')) return { day: addDays(today, ahead + 7 * which.length), fits };
      if (which !== '') return { day: ahead < 0 ? undefined : addDays(today, ahead), fits };
      // On a Saturday "周六" may be today or a week later.
      return { day: ahead === 0 ? undefined : addDays(today, (ahead + 7) % 7), fits };
    },
    judge: (before, after, match) =>
      match.startsWith('下') && isAsking.test(before) ? 'maybe' : judgeWord(before, after),
  },
  {
    rank: ranks.weekday,
    pattern: /day\s*([1-9])|第([1-5一二三四五])天/gi,
    read: ([number, name = ''], { eventDays = [] }) => ({
      day: eventDays[(Number(number ?? name) || inWeek.indexOf(name) + 1) - 1],
    }),
  },
];
