import { padTwoDigits } from '../../src/state/days.ts';

// Times of a day are "HH:MM" texts; a day may end at "24:00".

export const isClock = (text: string): boolean => /^([01]\d|2[0-3]):[0-5]\d$/.test(text);

export function minutesOf(time: string): number {
  const [hour = 0, minute = 0] = time.split(':').map(Number);
  return hour * 60 + minute;
}

export const clockOf = (minutes: number): string =>
  [Math.floor(minutes / 60), minutes % 60].map(padTwoDigits).join(':');

export const laterTime = (time: string, minutes: number): string => clockOf(minutesOf(time) + minutes);
