/*
 * Checks the reckoning of days as texts: leap days, ends of months and years, weeks that begin on
 * Monday, and the short Chinese forms. The cases compare with literal results and share no state.
 */
import { expect, test } from 'vitest';
import {
  addDays,
  addMonths,
  dayKeyYmd,
  daysBetween,
  formatDayRange,
  formatListedDay,
  isDay,
  weekStartMonday,
} from './days.ts';

test('days are reckoned by the calendar', () => {
  expect(addDays('2024-02-28', 1)).toBe('2024-02-29');
  expect(addDays('2026-12-31', 1)).toBe('2027-01-01');
  // The pattern wants two digits for month and day, so this one is invalid and gives an empty
  // text.
  expect(addDays('2026-3-5', 1)).toBe('');
  expect(daysBetween('2026-10-24', '2026-10-26')).toBe(2);
  // This is a Sunday, weekday 7, so the week starts 1 − 7 = −6 days away.
  expect(weekStartMonday('2026-03-01')).toBe('2026-02-23');
  expect(weekStartMonday('1969-06-01')).toBe('1969-05-26');
  expect([addMonths('2026-01-31', 1), addMonths('2026-01-01', -1)]).toEqual(['2026-02-01', '2025-12-01']);
  // 30 February would roll over to 2 March; turned back into text it differs from the input and is
  // refused.
  expect(['2026-02-30', '2026-13-01', '', '2026-02-03T'].filter(isDay)).toEqual([]);
});

test('a moment early in the day belongs to that day, in every zone', () => {
  expect(dayKeyYmd(new Date(2026, 0, 5, 0, 30))).toBe('2026-01-05');
  expect(dayKeyYmd(new Date(2026, 0, 5, 23, 59))).toBe('2026-01-05');
});

test('a range of one day shows it once', () => {
  expect(formatDayRange('2026-05-01', '')).toBe('5.1 周五');
  expect(formatDayRange('2026-05-01', '2026-05-03')).toBe('5.1 周五 – 5.3 周日');
  expect(formatDayRange('soon', '2026-05-03')).toBe(' – 5.3 周日');
});

test('in a list the days of other years name theirs', () => {
  const now = new Date(2023, 0, 1, 0, 30);
  const days = ['2023-02-06', '2022-02-07', 'soon'].map((day) => formatListedDay(day, now));
  expect(days).toEqual(['2.6 周一', '2022.2.7 周一', '']);
  expect(formatDayRange('2022-12-31', '2023-01-01', now)).toBe('2022.12.31 周六 – 1.1 周日');
});
