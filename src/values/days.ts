// Days are "YYYY-MM-DD" texts, months "YYYY-MM". They are reckoned as year, month and day, never through a time
// zone, and compared as texts.

const dayMs = 86_400_000;
const pattern = /^(\d{4})-(\d{2})-(\d{2})$/;

export const padTwoDigits = (value: number): string => String(value).padStart(2, '0');

/** Days since 1970-01-01; `undefined` for an invalid day. */
function dayNumber(day: string): number | undefined {
  const match = pattern.exec(day);
  if (!match) return undefined;
  const time = Date.UTC(Number(match[1]), Number(match[2]) - 1, Number(match[3]));
  return dayOfNumber(time / dayMs) === day ? time / dayMs : undefined;
}

const dayOfNumber = (number: number) => new Date(number * dayMs).toISOString().slice(0, 10);

export const isDay = (text: string): boolean => dayNumber(text) !== undefined;

/** The day of a moment, as the phone's clock shows it. */
export function dayKeyYmd(time: Date | number): string {
  const date = new Date(time);
  return `${date.getFullYear()}-${padTwoDigits(date.getMonth() + 1)}-${padTwoDigits(date.getDate())}`;
}

/** The day itself, or the nearest from the first to the last. */
export const clampDay = (day: string, first: string, last: string): string =>
  day < first ? first : day > last ? last : day;

/** Empty for an invalid day. */
export function addDays(day: string, count: number): string {
  const number = dayNumber(day);
  return number === undefined ? '' : dayOfNumber(number + count);
}

/** How many days lie between two valid days. */
export const daysBetween = (start: string, end: string): number =>
  (dayNumber(end) ?? 0) - (dayNumber(start) ?? 0);

/** Monday is 1, Sunday 7. */
export const weekday = (day: string): number => new Date((dayNumber(day) ?? 0) * dayMs).getUTCDay() || 7;

export const weekStartMonday = (day: string): string => addDays(day, 1 - weekday(day));

export const monthStart = (day: string): string => `${day.slice(0, 7)}-01`;

/** The first day of the month that comes `count` months later. `day` may be a month too. */
export function addMonths(day: string, count: number): string {
  const months = Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1 + count;
  return `${String(Math.floor(months / 12)).padStart(4, '0')}-${padTwoDigits((months % 12) + 1)}-01`;
}

export const shiftMonth = (month: string, count: number): string => addMonths(month, count).slice(0, 7);

/** The same day of another month, or that month's last. */
export function dayInMonth(day: string, month: string): string {
  const last = addDays(addMonths(month, 1), -1);
  const same = `${month}-${day.slice(8)}`;
  return same < last ? same : last;
}

/** "3.5 周二"; empty for an invalid day. */
export function formatMonthDayWeekday(day: string): string {
  if (!isDay(day)) return '';
  const [, month, date] = day.split('-').map(Number);
  return `${month}.${date} 周${'一二三四五六日'[weekday(day) - 1]}`;
}

/** With its year, "2022.2.7 周一", only when that isn't the year of `now`. */
export function formatListedDay(day: string, now: Date | number): string {
  const isOfThisYear = day.slice(0, 4) === dayKeyYmd(now).slice(0, 4);
  return isOfThisYear || !isDay(day)
    ? formatMonthDayWeekday(day)
    : `${Number(day.slice(0, 4))}.${formatMonthDayWeekday(day)}`;
}

/** "5.1 周五 – 5.3 周日", or a single day. With `now`, days of other years show their year. */
export function formatDayRange(start: string, end: string, now?: Date | number): string {
  const format = (day: string) =>
    now === undefined ? formatMonthDayWeekday(day) : formatListedDay(day, now);
  return end === '' || end === start ? format(start) : `${format(start)} – ${format(end)}`;
}
