import { isDay } from '../../src/values/days.ts';
import { isClockTime } from '../../src/values/hours.ts';
import { badRequest, type Call, type Json } from './area.ts';
import { isLonger, textOf, trimmed } from './values.ts';

// Readers for the fields of a request. Invalid values are refused with a message.

export function readText(fields: Json, key: string, label: string, max: number): string {
  const text = textOf(fields[key]);
  if (isLonger(text, max)) throw badRequest(`${label}最多 ${max} 个字。`);
  return text;
}

/** Without blanks around it; empty also when nothing in it can be seen. */
export const readTrimmed = (...field: Parameters<typeof readText>): string => trimmed(readText(...field));

/** A whole number, also one that comes as text. */
export function wholeOf(value: unknown): number | undefined {
  const number = typeof value === 'string' && /^-?\d+$/.test(value) ? Number(value) : value;
  return typeof number === 'number' && Number.isSafeInteger(number) ? number : undefined;
}

export function readWhole(fields: Json, key: string, min: number, max: number, message: string): number {
  const number = wholeOf(fields[key]);
  if (number === undefined || number < min || number > max) throw badRequest(message);
  return number;
}

/** `null` when the field is empty. */
export const readOptional = <T>(fields: Json, key: string, read: () => T): T | null =>
  fields[key] === null || fields[key] === undefined || fields[key] === '' ? null : read();

/** One of the codes that the labels name. */
export function readCode(fields: Json, key: string, labels: ReadonlyMap<number, string>): number {
  const code = wholeOf(fields[key]);
  if (code === undefined || !labels.has(code)) throw badRequest('选项不正确，请重新选择。');
  return code;
}

const mostCents = 100_000_000_00;

export const readCents = (fields: Json, key: string): number =>
  readWhole(fields, key, 0, mostCents, '金额不正确。');

export const readFlag = (fields: Json, key: string): boolean => [true, 1, '1'].includes(fields[key] as never);

export function readDay(fields: Json, key: string): string {
  const day = fields[key];
  if (typeof day !== 'string' || !isDay(day)) throw badRequest('日期不正确。');
  return day;
}

/** A time of day; an end may also be midnight. */
export function readClock(fields: Json, key: string): string {
  const time = fields[key];
  if (typeof time !== 'string' || !(isClockTime(time) || (time === '24:00' && key.startsWith('end')))) {
    throw badRequest('时间不正确。');
  }
  return time;
}

/** Today in China, whatever the machine's own zone. */
export const chinaDay = (now: Date): string =>
  new Date(now.getTime() + 8 * 3_600_000).toISOString().slice(0, 10);

/** Today on the caller's phone, which may be in another time zone. */
export function todayOf(call: Call, now: Date): string {
  const today = call.query.get('today') ?? call.body.today;
  return typeof today === 'string' && isDay(today) ? today : chinaDay(now);
}

/** The id in a path. If it is no number, 0, which no record has. */
export const idOf = (call: Call): number => wholeOf(call.params.id) ?? 0;
