import type { PhotoAlert } from './photo-alert.ts';

/** "3/5" for the fifth of March; a text that names no day stays as it is. */
function shortMonthDay(text: string): string {
  const [, month, day] = /^\d{4}-(\d{2})-(\d{2})$/.exec(text) ?? [];
  return month ? `${Number(month)}/${Number(day)}` : text;
}

export const photoAlertDateRange = ({ startsOn, endsOn, peakOn }: PhotoAlert): string =>
  `${shortMonthDay(startsOn)}–${shortMonthDay(endsOn)}${peakOn && ` · 盛期 ${shortMonthDay(peakOn)}`}`;

/** Joins places, the larger before the smaller, and leaves out empty ones. */
export const joinPlaces = (...places: readonly string[]): string =>
  places.filter((place) => place !== '').join(' · ');
