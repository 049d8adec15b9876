import { padTwoDigits } from './days.ts';

// Times of a day are "HH:MM" texts, reckoned in minutes since midnight. A day may end at "24:00".

export const dayMinutes = 24 * 60;

export const isClockTime = (text: string): boolean => /^([01]\d|2[0-3]):[0-5]\d$/.test(text);

/** The minutes since midnight; `undefined` for any other text. */
export function parseClockMinutes(text: string): number | undefined {
  const match = /^(\d{2}):(\d{2})$/.exec(text);
  return match ? Number(match[1]) * 60 + Number(match[2]) : undefined;
}

export const formatClockMinutes = (minutes: number): string =>
  `${padTwoDigits(Math.floor(minutes / 60))}:${padTwoDigits(minutes % 60)}`;

/** `undefined` when that is past midnight. */
export function addMinutesToTimeText(time: string, minutes: number): string | undefined {
  const start = parseClockMinutes(time);
  return start === undefined || start + minutes >= dayMinutes
    ? undefined
    : formatClockMinutes(start + minutes);
}
