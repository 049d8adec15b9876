import { padTwoDigits } from '../../state/days.ts';

export const isClockTime = (text: string): boolean => /^([01]\d|2[0-3]):[0-5]\d$/.test(text);

/** The time that many minutes later on the same day; nothing when the day ends before. */
export function addMinutesToTimeText(time: string, minutes: number): string | undefined {
  const match = /^(\d{2}):(\d{2})$/.exec(time);
  if (!match) return undefined;
  const total = Number(match[1]) * 60 + Number(match[2]) + minutes;
  return total < 1440 ? `${padTwoDigits(Math.floor(total / 60))}:${padTwoDigits(total % 60)}` : undefined;
}
