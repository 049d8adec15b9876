import { addDays, addMonths, monthStart, weekStartMonday } from '../../values/days.ts';

export type CalendarView = 'list' | 'day' | '3day' | 'week' | 'month';

const views: readonly string[] = ['list', 'day', '3day', 'week', 'month'] satisfies CalendarView[];

export const isCalendarView = (text: unknown): text is CalendarView => views.includes(text as string);

/** The views with hours down the side. */
export const isTimeGrid = (view: CalendarView): boolean => view !== 'list' && view !== 'month';

/** Days from the first to the last, both included. */
export interface DayRange {
  readonly start: string;
  readonly end: string;
}

export const isWithin = (day: string, { start, end }: DayRange): boolean => start <= day && day <= end;

/** The days from the first to the last. */
export function* eachDay({ start, end }: DayRange): Generator<string> {
  for (let day = start; day && day <= end; day = addDays(day, 1)) yield day;
}

/** What a view shows around a day. A month is always loaded as six whole weeks. */
export function visibleRange(view: CalendarView, day: string): DayRange {
  switch (view) {
    case 'day':
      return { start: day, end: day };
    case '3day':
      return { start: day, end: addDays(day, 2) };
    case 'week':
      return { start: weekStartMonday(day), end: addDays(weekStartMonday(day), 6) };
    default: {
      const start = weekStartMonday(monthStart(day));
      return { start, end: addDays(start, 41) };
    }
  }
}

/** The weeks that a month touches, four to six: what its grid draws. */
export function monthWeeks(day: string): DayRange {
  const lastDay = addDays(addMonths(day, 1), -1);
  return { start: weekStartMonday(monthStart(day)), end: addDays(weekStartMonday(lastDay), 6) };
}

/** The same view one period on (+1) or back (-1). */
export function shiftedDay(view: CalendarView, day: string, direction: 1 | -1): string {
  if (view === 'month') return addMonths(day, direction);
  return addDays(day, direction * (view === 'week' ? 7 : view === '3day' ? 3 : 1));
}

const yearMonth = (day: string) => `${Number(day.slice(0, 4))}年${Number(day.slice(5, 7))}月`;

/** "2026年5月", and how a stretch over two months or years is called. */
export function monthRangeLabel({ start, end }: DayRange): string {
  if (start.slice(0, 7) === end.slice(0, 7)) return yearMonth(start);
  if (start.slice(0, 4) !== end.slice(0, 4)) return `${yearMonth(start)}–${yearMonth(end)}`;
  return `${yearMonth(start)}–${Number(end.slice(5, 7))}月`;
}
