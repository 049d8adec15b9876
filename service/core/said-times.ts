import { addDays } from '../../src/values/days.ts';
import { formatClockMinutes } from '../../src/values/hours.ts';
import { daySign, takeDays } from './meant-day.ts';
import { type Calendar, withColons } from './said-days.ts';
import { type Hours, hourSign, onlyHours, takeHours, until } from './said-hours.ts';
import { withSimplifiedWords } from './traditional.ts';

// Reads days and times as people write them. Where several may be meant, none is taken: an empty field is
// filled in by hand, but a wrong day is noticed only when nobody comes.

export const digits = '一二三四五六七八九';
const spoken = `(?:[二三]?十[${digits}]?|[两${digits}])`;

export function numberOf(word: string): string {
  const [tens, ones] = word.includes('十') ? word.split('十') : [undefined, word];
  const valueIn = (digit = '') => (digit === '' ? 0 : digits.indexOf(digit.replace('两', '二')) + 1);
  return String((tens === undefined ? 0 : valueIn(tens) || 1) * 10 + valueIn(ones));
}

/** Makes all characters narrow but the comma: a wide one separates, a narrow one may be in an amount. */
export const narrow = (text: string): string =>
  withSimplifiedWords(text.replace(/[^，]+/g, (part) => part.normalize('NFKC')));

/** Rewrites different spellings in one way, for the rules that follow. */
const plain = (text: string): string =>
  narrow(text)
    .replace(/([今明])([早晚])上?/g, '$1天$2上')
    .replace(/([今明])儿个?(?![子童女媳])/g, '$1天')
    .replace(/\(([一二三四五六日])\)/g, '(周$1)')
    // "周二十点" is ten o'clock on a Tuesday.
    .replace(/((?:周|星期|礼拜)[一二三四五六日天])(?=[一二两三四五六七八九十]+点)/g, '$1 ')
    // "二十一到二十三号", "三到五点"
    .replace(
      new RegExp(`(?<![${digits}两十几周期拜])${spoken}(?=${until}(?:${spoken}|\\d{1,2})[日号点])`, 'g'),
      numberOf,
    )
    // "五月六号", "五月二十下午"
    .replace(
      new RegExp(
        `(${spoken})月(${spoken}(?=[日号])|[二三]?十[${digits}]?(?![几多来个天张位年岁${digits}]))`,
        'g',
      ),
      (_, month, day) => `${numberOf(month)}月${numberOf(day)}`,
    )
    .replace(new RegExp(`(${spoken})月(?=\\s*\\d)`, 'g'), (_, month) => `${numberOf(month)}月`)
    .replace(/(?<=\d) +(?=[点时])|(?<=\d *[点时]) +(?=\d+ *分)|(?<=[点时] *\d+) +(?=分)/g, '')
    .replace(/(?<=\d)时(?![间候长段])/g, '点')
    // "1.24/11:00" is a day and an hour.
    .replace(/(?<=\d)\/(?=\d{1,2}:\d\d)/g, ' ')
    // "晚7.30" is no day in July.
    .replace(/([早晚午晨上]\s*\d{1,2})\.(?=\d{2}(?!\d))/g, '$1:')
    // "便宜一点" names no hour.
    .replace(/(?<!十|[午晨上]\s*)一点(?!半)/g, '一些')
    .replace(new RegExp(`(?<![${digits}两十几])${spoken}(?=[点号])`, 'g'), numberOf)
    .replace(new RegExp(`(?<=\\d点)[二三四五]?十[${digits}]?(?![${digits}])`, 'g'), numberOf);

const count = `(?:\\d+(?:\\.\\d+)?|[两十几${digits}]{1,3}|(?<!点)半)`;
const things =
  '张|p(?![a-z])|个|人(?!民币)|位|名|组|套(?!餐)|件|次|条|h(?![a-z])|天|周(?![一二三四五六日])|年(?!\\s*\\d)';

/** Numbers that count things and name neither a day, an hour nor a price: "4-6张", "2.5小时", "7-10天出片". */
export const counted = new RegExp(
  `(?<![\\d.第周期拜]|\\d:)(?:${count}\\s*${until}\\s*)?${count}(?: ?(?:个?小时|分钟|张(?!家))|多?(?:${things}))(?:之?[内后])?(?:[出交返给][片图])?`,
  'gi',
);

/** "往后推一周", "想提前两天拍": the day or time that the message names is not the one that is wanted. */
const isMoved = (unit: string) =>
  new RegExp(
    `(?:推迟?|延[后迟期]?|[往向][前后]|[前后]移|[晚早])\\s*${count}\\s*个?(?:${unit})|提前\\s*${count}\\s*个?(?:${unit})\\S{0,2}[拍约]`,
  );
const isOnOtherDay = isMoved('天|日|周|星期|礼拜|月');
const isAtOtherHour = isMoved('小时|钟头|分钟|刻钟');

export interface SaidTimes {
  /** `undefined` where several days may be meant. */
  readonly day?: string;
  /** Days were named, but it stays open which one is meant. */
  readonly isDayOpen: boolean;
  readonly start?: string;
  readonly end?: string;
  /** The text without its days and times. */
  readonly rest: string;
}

const signs = new RegExp(`[${hourSign}${daySign}]+`, 'g');

/** Reads the day and the time of a shoot from a message. */
export function readTimes(text: string, calendar: Calendar): SaidTimes {
  const whole = withColons(plain(text), calendar);
  const uncounted = whole.replace(counted, (match) => '\n'.repeat(match.length));
  const hours = takeHours(uncounted);
  const days = takeDays(hours.rest, calendar);
  const { start, end }: Hours = isAtOtherHour.test(whole)
    ? {}
    : onlyHours(hours.found.filter(({ at }) => !days.isOfOtherDay(at)));
  const isOpen = days.isOpen || isOnOtherDay.test(whole);
  const day = isOpen ? undefined : days.day;
  const { eventDays = [] } = calendar;
  // A time of an evening from midnight on belongs to the next day.
  const later = Math.floor((start ?? 0) / 1440);
  const evening = day ?? (later > 0 && !isOpen && eventDays.length === 1 ? eventDays[0] : undefined);
  const clockAt = (minutes: number | undefined) =>
    minutes === undefined ? undefined : formatClockMinutes(minutes - later * 1440);
  return {
    day: evening && addDays(evening, later),
    isDayOpen: isOpen,
    start: clockAt(start),
    end: clockAt(end),
    rest: days.rest.replace(signs, ' \n '),
  };
}

/** In a field for a day, texts such as "20270307" and "2027。3。7" can only be days. */
function takeTypedDay(text: string, today: string) {
  const typed = text.trim().replaceAll('。', '.').normalize('NFKC');
  const date = typed.replace(/^(20\d\d)(?:(\d\d)(\d\d)|[ ,、—](\d{1,2})[ ,、—](\d{1,2}))$/, '$1-$2$4-$3$5');
  return takeDays(`日期:${plain(date)}`, { today });
}

/** Reads what was typed into a field for a day. */
export const readDay = (text: string, today: string): string | undefined => takeTypedDay(text, today).day;

/** The rest of the text in such a field: "取消" in "1月30日（取消）". */
export const besideDay = (text: string, today: string): string =>
  takeTypedDay(text, today)
    .rest.replace('日期:', '')
    .replace(new RegExp(`[${daySign}()\\[\\]【】\\s]+`, 'g'), ' ')
    .replace(/^[\s\p{P}]+|[\s\p{P}]+$/gu, '');

/** Reads what was typed into a field for a time, in minutes of the day; 24:00 gives 1440. */
export function readHour(text: string): number | undefined {
  const typed = text.trim().normalize('NFKC');
  const hour = typed
    .replace(/^(\d{1,2})[.。;,、 ]?([0-5]\d)$/, '$1:$2')
    .replace(/^[早中晚上下午]*\d{1,2}$/, '$&点');
  return onlyHours(takeHours(plain(hour)).found).start;
}
