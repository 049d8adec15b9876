import { addDays, addMonths, monthStart, weekStartMonday } from '../../values/days.ts';

export const calendarViews = ['list', 'day', '3day', 'week', 'month'] as const;
export type CalendarView = (typeof calendarViews)[number];

export const isCalendarView = (text: unknown): text is CalendarView =>
  calendarViews.includes(text as CalendarView);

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
    case 'list':
    case 'month': {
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
  switch (view) {
    case 'list':
    case 'day':
      return addDays(day, direction);
    case '3day':
      return addDays(day, direction * 3);
    case 'week':
      return addDays(day, direction * 7);
    case 'month':
      return addMonths(day, direction);
  }
}

const yearMonth = (day: string) => `${Number(day.slice(0, 4))}年${Number(day.slice(5, 7))}月`;

/** "2026年5月", "2026年4月–5月" or "2026年12月–2027年1月". */
export function monthRangeLabel({ start, end }: DayRange): string {
  if (start.slice(0, 7) === end.slice(0, 7)) return yearMonth(start);
  if (start.slice(0, 4) !== end.slice(0, 4)) return `${yearMonth(start)}–${yearMonth(end)}`;
  return `${yearMonth(start)}–${Number(end.slice(5, 7))}月`;
}
