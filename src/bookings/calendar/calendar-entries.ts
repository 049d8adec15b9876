import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { isConventionEntry } from '../frame/entry-routes.ts';
import { type CalendarLayers, cancelledColour, layerColours } from './calendar-layers.ts';
import { clampedDay, type DayRange, eachDay } from './calendar-views.ts';

const listKeys = ['bookings', 'dues', 'schedule', 'events', 'todos', 'plans'] as const;
type ListKey = (typeof listKeys)[number];

/** What stands on one day, each list in the order of the reply. */
export type CalendarDayEntries = Readonly<Record<ListKey, readonly JsonObject[]>> & {
  readonly holiday: JsonObject | undefined;
};

export const nothingOnDay: CalendarDayEntries = {
  bookings: [],
  dues: [],
  schedule: [],
  events: [],
  todos: [],
  plans: [],
  holiday: undefined,
};

export const countEntries = (entries: CalendarDayEntries): number =>
  listKeys.reduce((count, key) => count + entries[key].length, 0);

/** Sorts a reply by day, once. What lasts several days stands on each of them within the range. */
export function entriesByDay(reply: JsonObject, range: DayRange): ReadonlyMap<string, CalendarDayEntries> {
  type OpenDay = Record<ListKey, JsonObject[]> & { holiday: JsonObject | undefined };
  const days = new Map<string, OpenDay>();
  const at = (day: string): OpenDay => {
    const known = days.get(day);
    if (known) return known;
    const fresh = {
      bookings: [],
      dues: [],
      schedule: [],
      events: [],
      todos: [],
      plans: [],
      holiday: undefined,
    };
    days.set(day, fresh);
    return fresh;
  };
  for (const key of listKeys) {
    for (const entry of asJsonMapList(reply[key])) {
      const [first, last] = entrySpan(key, entry);
      if (first === last) {
        at(first)[key].push(entry);
        continue;
      }
      const loaded = { start: clampedDay(first, range), end: clampedDay(last, range) };
      for (const day of eachDay(loaded)) if (first <= day && day <= last) at(day)[key].push(entry);
    }
  }
  for (const [day, holiday] of Object.entries(asJsonMap(reply.holidays))) {
    if (typeof holiday === 'object' && holiday !== null) at(day).holiday = asJsonMap(holiday);
  }
  return days;
}

/** The first and the last day of an entry. */
function entrySpan(key: ListKey, entry: JsonObject): readonly [string, string] {
  if (key === 'events') return [textOrEmpty(entry.start_date), textOrEmpty(entry.end_date)];
  const day = textOrEmpty(entry.date);
  return [day, (key === 'schedule' && textOrEmpty(entry.end_date)) || day];
}

/** The day with only the layers that are switched on. A plan belongs to the shoots. */
export function withLayers(day: CalendarDayEntries, layers: CalendarLayers): CalendarDayEntries {
  const only = (isOn: boolean, list: readonly JsonObject[]) => (isOn ? list : []);
  return {
    bookings:
      layers.bookings && layers.events
        ? day.bookings
        : day.bookings.filter((booking) => (isConventionEntry(booking) ? layers.events : layers.bookings)),
    dues: only(layers.dues, day.dues),
    schedule: only(layers.schedule, day.schedule),
    events: only(layers.events, day.events),
    todos: only(layers.todos, day.todos),
    plans: only(layers.bookings, day.plans),
    holiday: layers.holidays ? day.holiday : undefined,
  };
}

const identity: Readonly<Record<ListKey, (entry: JsonObject) => unknown>> = {
  bookings: (entry) => entry.booking_id,
  dues: (entry) => `${textOrEmpty(entry.date)}|${textOrEmpty(entry.group)}`,
  schedule: (entry) => entry.id,
  events: (entry) => entry.event_id,
  todos: (entry) => entry.todo_id,
  plans: (entry) => entry.plan_id,
};

/** Joins two stretches of the calendar; of an entry in both, the newer one stands in the older's place. */
export function mergeCalendarReplies(old: JsonObject | undefined, added: JsonObject): JsonObject {
  if (!old) return added;
  const merged = listKeys.map((key) => {
    const entries = new Map<string, JsonObject>();
    for (const entry of [...asJsonMapList(old[key]), ...asJsonMapList(added[key])]) {
      entries.set(String(identity[key](entry)), entry);
    }
    return [key, [...entries.values()]];
  });
  const holidays = { ...asJsonMap(old.holidays), ...asJsonMap(added.holidays) };
  return { ...Object.fromEntries(merged), holidays };
}

/** The minute of the day; nothing for an entry without a clock time. */
export function clockMinutes(value: unknown): number | undefined {
  const match = /^(\d{2}):(\d{2})/.exec(textOrEmpty(value));
  return match ? Number(match[1]) * 60 + Number(match[2]) : undefined;
}

export const isCancelled = (booking: JsonObject): boolean => jsonIntOrNull(booking.status) === 8;

export function bookingColour(booking: JsonObject): string {
  if (isCancelled(booking)) return cancelledColour;
  return isConventionEntry(booking) ? layerColours.events : layerColours.bookings;
}

export const joinParts = (...parts: readonly string[]): string => parts.filter(Boolean).join(' · ');

export const bookingClientLabel = (booking: JsonObject): string =>
  joinParts(textOrEmpty(booking.client_cn) || '（未填 CN）', textOrEmpty(booking.character_text));

function timeRangeText(start: unknown, end: unknown, untimed: string): string {
  const [from, to] = [textOrEmpty(start), textOrEmpty(end)];
  if (!from) return untimed;
  return to ? `${from}–${to}` : from;
}

export const bookingTimeRangeText = (booking: JsonObject): string =>
  timeRangeText(booking.start_time, booking.end_time, '未定时间');

export const planTimeRangeText = (plan: JsonObject): string => timeRangeText(plan.start, plan.end, '全天');
