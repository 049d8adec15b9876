/*
 * Turns a calendar reply into lists for single days and offers the filter, the merge and the small
 * texts and colours that the views need. A reply is sorted once by `entriesByDay`; a day from that
 * map can then go through `withLayers`, which makes a new object and leaves the sorted one as it
 * was. Two replies are joined with `mergeCalendarReplies`, on the level of replies and not of
 * days. What differs between the kinds of entry sits in the tables `spans` and `identities`, so
 * the loops are written once for all kinds.
 */
import { clampDay } from '../../values/days.ts';
import { parseClockMinutes } from '../../values/hours.ts';
import { hoursOf, isCancelled, type ListedOrder } from '../common/listed-order.ts';
import { dueDay } from '../common/listed-todo.ts';
import { type CalendarLayers, cancelledColour, layerColours } from './calendar-layers.ts';
import type {
  CalendarReply,
  EntryKind,
  EntryLists,
  EntryOf,
  Holiday,
  PlannedShoot,
} from './calendar-reply.ts';
import { type DayRange, eachDay } from './calendar-views.ts';

/**
 * Sorting and counting both run over this list. The compiler does not notice a kind that is
 * missing here; its entries would stand on no day.
 */
const entryKinds = ['bookings', 'dues', 'schedule', 'events', 'todos', 'plans'] as const;

/** What stands on one day. */
export interface CalendarDayEntries extends EntryLists {
  /**
   * Also undefined when the layer of the holidays is switched off.
   */
  readonly holiday: Holiday | undefined;
}

/**
 * The lists are writable while the days are being filled; callers get them under the readonly
 * type.
 */
type OpenLists = { [Kind in EntryKind]: EntryOf<Kind>[] };
type OpenDay = OpenLists & { holiday: Holiday | undefined };

/**
 * A function, because each day needs arrays of its own: with a shared object an entry would appear
 * on every day.
 */
const emptyDay = (): OpenDay => ({
  bookings: [],
  dues: [],
  schedule: [],
  events: [],
  todos: [],
  plans: [],
  holiday: undefined,
});

/**
 * One object stands for all empty days, so nobody may write to it.
 */
export const nothingOnDay: CalendarDayEntries = emptyDay();

/**
 * A holiday does not count: a day with nothing else gives 0.
 */
export const countEntries = (entries: CalendarDayEntries): number =>
  entryKinds.reduce((count, kind) => count + entries[kind].length, 0);

/**
 * A table of this type does not compile until it has a function for every kind.
 */
type ForEachKind<Result> = { readonly [Kind in EntryKind]: (entry: EntryOf<Kind>) => Result };

const onOneDay = ({ date }: { readonly date: string }) => [date, date] as const;

/** The first and the last day of an entry. */
const spans: ForEachKind<readonly [string, string]> = {
  bookings: onOneDay,
  dues: onOneDay,
  schedule: ({ date, endDate }) => [date, endDate],
  events: ({ startDate, endDate }) => [startDate, endDate],
  todos: (todo) => onOneDay({ date: dueDay(todo) }),
  plans: onOneDay,
};

/** Sorts a reply by day, once. What lasts several days stands on each of them within the range. */
export function entriesByDay(reply: CalendarReply, range: DayRange): ReadonlyMap<string, CalendarDayEntries> {
  // Gets a key only for days on which something stands, so readers need a fallback such as
  // `nothingOnDay`.
  const days = new Map<string, OpenDay>();
  const clamp = (day: string) => clampDay(day, range.start, range.end);
  const at = (day: string): OpenDay => {
    const known = days.get(day) ?? emptyDay();
    days.set(day, known);
    return known;
  };
  const sort = <Kind extends EntryKind>(kind: Kind) => {
    const lists: EntryLists = reply;
    const add = (entry: EntryOf<Kind>, { [kind]: list }: OpenLists) => list.push(entry);
    for (const entry of lists[kind]) {
      const [first, last] = spans[kind](entry);
      // A single day is not compared with the range: an entry dated outside it still gets its day
      // in the map.
      if (first === last) {
        add(entry, at(first));
        continue;
      }
      // Clamping keeps the walk short: of an event from 30 April to 2 May, a range from 1 May
      // leaves two days to visit.
      const loaded = { start: clamp(first), end: clamp(last) };
      // An entry that lies wholly before the range is clamped to the range's first day, and this
      // comparison keeps it off that day. Days are compared as text, which works because year,
      // month and day have fixed widths.
      for (const day of eachDay(loaded)) if (first <= day && day <= last) add(entry, at(day));
    }
  };
  entryKinds.forEach(sort);
  // A day that has nothing but a holiday gets its place in the map here.
  for (const [day, holiday] of reply.holidays) at(day).holiday = holiday;
  return days;
}

/** The day with only the layers that are switched on. A plan belongs to the shoots. */
export function withLayers(day: CalendarDayEntries, layers: CalendarLayers): CalendarDayEntries {
  // A layer that is on passes the day's own list along without copying it.
  const only = <Entry>(isOn: boolean, list: readonly Entry[]) => (isOn ? list : []);
  return {
    bookings:
      layers.bookings && layers.events
        ? day.bookings
        : day.bookings.filter(({ isOfEvent }) => (isOfEvent ? layers.events : layers.bookings)),
    dues: only(layers.dues, day.dues),
    schedule: only(layers.schedule, day.schedule),
    events: only(layers.events, day.events),
    todos: only(layers.todos, day.todos),
    plans: only(layers.bookings, day.plans),
    holiday: layers.holidays ? day.holiday : undefined,
  };
}

const idOf = ({ id }: { readonly id: number | string }) => id;

/**
 * Ids need to be unique within one kind only, since each kind is joined separately.
 */
const identities: ForEachKind<number | string> = {
  bookings: idOf,
  // A due is told apart by its day and group together, as in `2026-05-02|x`.
  dues: ({ date, group }) => `${date}|${group}`,
  schedule: idOf,
  events: idOf,
  todos: idOf,
  plans: idOf,
};

/** Joins two stretches of the calendar; of an entry in both, the newer one stands in the older's place. */
export function mergeCalendarReplies(old: CalendarReply, added: CalendarReply): CalendarReply {
  const join = <Kind extends EntryKind>(kind: Kind, ...replies: readonly EntryLists[]) => {
    const entries = replies.flatMap((reply): readonly EntryOf<Kind>[] => reply[kind]);
    // A Map keeps a key where it was first put but takes the last value: old 1, 2 and new 1 give
    // new 1, 2. An old entry that is absent from the newer reply stays.
    return [...new Map(entries.map((entry) => [identities[kind](entry), entry])).values()];
  };
  return {
    bookings: join('bookings', old, added),
    dues: join('dues', old, added),
    schedule: join('schedule', old, added),
    events: join('events', old, added),
    todos: join('todos', old, added),
    plans: join('plans', old, added),
    holidays: new Map([...old.holidays, ...added.holidays]),
  };
}

/** The minute of the day, whatever follows it; nothing for an entry without a clock time. */
export const clockMinutes = (time: string): number | undefined => parseClockMinutes(time.slice(0, 5));

export function bookingColour(booking: ListedOrder): string {
  // Comes first, so that a cancelled order of an event is grey too.
  if (isCancelled(booking)) return cancelledColour;
  return booking.isOfEvent ? layerColours.events : layerColours.bookings;
}

export const planHours = (plan: PlannedShoot): string => (plan.startTime ? hoursOf(plan) : '全天');

export const dueText = ({ count }: { readonly count: number }): string => `交片截止 ${count}`;
