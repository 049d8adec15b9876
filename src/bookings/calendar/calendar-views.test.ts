/*
 * Checks the date arithmetic behind the calendar views with fixed days, so the results do not
 * depend on when the tests run.
 */
import { expect, test } from 'vitest';
import { monthRangeLabel, monthWeeks, shiftedDay, visibleRange } from './calendar-views.ts';

// The last row: 1 November 2026 is a Sunday, so its week begins on 26 October, and 41 days later
// is 6 December.
test.each([
  ['day', '2026-05-03', '2026-05-03', '2026-05-03'],
  ['3day', '2026-12-30', '2026-12-30', '2027-01-01'],
  ['week', '2026-05-03', '2026-04-27', '2026-05-03'],
  ['month', '2027-02-14', '2027-02-01', '2027-03-14'],
  ['month', '2026-11-20', '2026-10-26', '2026-12-06'],
] as const)('%s around %s shows %s to %s', (view, day, start, end) => {
  expect(visibleRange(view, day)).toEqual({ start, end });
});

// February 2027 begins on a Monday and has 28 days, hence four weeks; August 2026 touches six.
test('the month grid draws only the weeks of its month', () => {
  const weeks = (month: string) => monthWeeks(month);
  expect(weeks('2027-02-10')).toEqual({ start: '2027-02-01', end: '2027-02-28' });
  expect(weeks('2026-08-31')).toEqual({ start: '2026-07-27', end: '2026-09-06' });
});

// A month step lands on the first of the month, so the 31st cannot spill over a shorter February.
test('a month on from its last day skips none', () => {
  expect(shiftedDay('month', '2026-01-31', 1)).toBe('2026-02-01');
  expect(shiftedDay('month', '2026-01-31', -1)).toBe('2025-12-01');
  expect([shiftedDay('week', '2026-03-30', 1), shiftedDay('3day', '2026-03-30', -1)]).toEqual([
    '2026-04-06',
    '2026-03-27',
  ]);
});

test('a stretch is called after its months', () => {
  const label = (start: string, end: string) => monthRangeLabel({ start, end });
  expect(label('2025-06-02', '2025-06-08')).toBe('2025年6月');
  expect(label('2025-04-28', '2025-05-04')).toBe('2025年4月–5月');
  expect(label('2025-12-29', '2026-01-04')).toBe('2025年12月–2026年1月');
});
