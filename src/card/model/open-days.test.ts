/*
 * Checks the weekday names over a month: 1 December 2026 is a Tuesday, so two empty places before
 * it make Sunday the first column.
 */
import { expect, test } from 'vitest';
import { weekdaysOver } from './open-days.ts';

test.each([
  ['2026年11月', 0, '日一二三四五六'],
  ['2026年12月', 2, '日一二三四五六'],
  ['2026年12月', 1, '一二三四五六日'],
  ['2026-12', 8, '一二三四五六日'],
  ['12月', 2, ''],
  ['2026年13月', 2, ''],
  [undefined, 0, ''],
])('over the columns of "%s" with %d places before it stands "%s"', (label, lead, names) => {
  expect(weekdaysOver({ label, lead }).join('')).toBe(names);
});
