import { isDay } from '../../values/days.ts';
import type { CalendarWhere } from './photo-calendar-api.ts';

type Texts = Pick<URLSearchParams, 'get'>;

const forms = ['place', 'city', 'city_name'] as const;

/**
 * The place that a link or a record names: by coordinates, else by a place's id, a city's code or a city's
 * name.
 */
export function readCalendarWhere(texts: Texts): CalendarWhere | undefined {
  const [lat, lon, name] = ['lat', 'lon', 'name'].map((key) => texts.get(key));
  if (lat && lon) return { lat, lon, ...(name && { name }) };
  const form = forms.find((key) => texts.get(key));
  return form && { [form]: texts.get(form)! };
}

/** A day that goes beyond its month, such as 30 February, is one of the next. */
export function readCalendarDate(text: string | null): string | undefined {
  if (!text || !/^\d{4}-\d{2}-\d{2}$/.test(text)) return undefined;
  if (isDay(text)) return text;
  const [year, month, day] = text.split('-').map(Number) as [number, number, number];
  return new Date(Date.UTC(year, month - 1, day)).toISOString().slice(0, 10);
}

const wholeDay = 1440;

/** The minute of the day that a time such as "7:05" names. */
export function readMinute(text: string | null): number | undefined {
  const [, hour, minute] = /^(\d{1,2}):(\d{2})$/.exec(text ?? '') ?? [];
  if (hour === undefined || Number(hour) > 24 || Number(minute) > 59) return undefined;
  return Math.min(Number(hour) * 60 + Number(minute), wholeDay);
}
