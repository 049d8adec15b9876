import { dayMinutes, formatClockMinutes } from '../../values/hours.ts';
import type { LedgerEvent } from '../common/ledger-event.ts';
import type { ListedOrder } from '../common/listed-order.ts';
import { type CalendarDayEntries, clockMinutes } from './calendar-entries.ts';
import type { Appearance, PlannedShoot } from './calendar-reply.ts';

export const minutePx = 0.8;
export const dayPx = 24 * 60 * minutePx;
const slotMinutes = 30;

type TimedEntry =
  | { readonly kind: 'booking'; readonly entry: ListedOrder }
  | { readonly kind: 'plan'; readonly entry: PlannedShoot }
  | { readonly kind: 'schedule'; readonly entry: Appearance };

/** A timed entry of one day, in minutes of the day. */
export type TimeBlock = TimedEntry & {
  readonly start: number;
  readonly end: number;
  /** Which of the day's columns the block takes; `undefined` for all of them. */
  readonly column?: number;
};

export interface DayBlocks {
  readonly blocks: readonly TimeBlock[];
  readonly columns: number;
}

/** A block of the user's own schedule, which has no end, is drawn this long. */
const scheduleMinutes = 60;

/** An item of several days has its time only on the first one. */
export const isTimedItem = (item: Appearance, day: string): boolean =>
  item.date === day && clockMinutes(item.time) !== undefined;

/** Lays out the timed entries of a day: those at the same time stand side by side. */
export function layOutDay(entries: CalendarDayEntries, day: string): DayBlocks {
  const timed = (entry: TimedEntry, from: string, to: string, length: number): TimeBlock[] => {
    const start = clockMinutes(from);
    if (start === undefined) return [];
    return [{ ...entry, start, end: Math.max(clockMinutes(to) ?? start + length, start + 15) }];
  };
  const orders = [
    ...entries.bookings.flatMap((entry) =>
      timed({ kind: 'booking', entry }, entry.startTime, entry.endTime, 30),
    ),
    ...entries.plans.flatMap((entry) => timed({ kind: 'plan', entry }, entry.startTime, entry.endTime, 60)),
  ];
  const own = entries.schedule
    .filter((item) => isTimedItem(item, day))
    .flatMap((entry) => timed({ kind: 'schedule', entry }, entry.time, '', scheduleMinutes));
  const clashes = (item: TimeBlock) =>
    [...orders, ...own].some((other) => other !== item && other.start < item.end && item.start < other.end);

  const ends: number[] = [];
  const placed = [...orders, ...own.filter(clashes)]
    .sort((a, b) => a.start - b.start)
    .map((block) => {
      const free = ends.findIndex((end) => end <= block.start);
      const column = free < 0 ? ends.length : free;
      ends[column] = block.end;
      return { ...block, column };
    });
  return { blocks: [...own.filter((item) => !clashes(item)), ...placed], columns: Math.max(1, ends.length) };
}

/** The half hour at this offset from the top of a day's column, in pixels. */
export function slotTimeForOffset(offset: number): string {
  const minutes = Math.floor(offset / minutePx / slotMinutes) * slotMinutes;
  return formatClockMinutes(Math.min(Math.max(minutes, 0), dayMinutes - slotMinutes));
}

/** The first scroll position of the hours: shortly before now, else before the first entry. */
export function initialGridOffset(
  days: readonly (readonly [string, CalendarDayEntries])[],
  today: string,
  minute: number,
): number {
  const isNow = days.some(([day]) => day === today);
  const starts = days.flatMap(([, { bookings, plans }]) => [
    ...bookings.map((booking) => clockMinutes(booking.startTime)),
    ...plans.map((plan) => clockMinutes(plan.startTime)),
  ]);
  const first = Math.min(...starts.filter((start) => start !== undefined));
  const from = isNow ? minute - 90 : Number.isFinite(first) ? first - 30 : 8 * 60;
  return Math.max(0, Math.floor(from / 60) * 60 * minutePx - 8);
}

/** Gives each event the same row on all its days, so that its parts form one bar. */
export function eventRows(
  days: readonly (readonly [string, CalendarDayEntries])[],
): ReadonlyMap<LedgerEvent, number> {
  const rows = new Map<LedgerEvent, number>();
  /** For each row, the index of the last day on which it is taken. */
  const taken: number[] = [];
  days.forEach(([, { events }], place) => {
    for (const event of events) {
      if (rows.has(event)) continue;
      const free = taken.findIndex((last) => last < place);
      const row = free < 0 ? taken.length : free;
      rows.set(event, row);
      taken[row] = days.findLastIndex(([, entries]) => entries.events.includes(event));
    }
  });
  return rows;
}
