/*
 * Checks typed yuan amounts on their way to whole cents, and cents on their way back to text.
 */
import { expect, test } from 'vitest';
import { formatCentsAsYuan, parseAmountToCents } from './money.ts';

test.each([
  ['', 0],
  [' 12.5 ', 1250],
  ['8', 800],
  ['.5', 50],
  ['1.005', 101],
  ['0.29', 29],
  ['-1', undefined],
  ['0x10', undefined],
  ['1,000', undefined],
  ['¥5', undefined],
  ['３００．５', 30_050],
  ['.', undefined],
  ['99999999999999999', undefined],
])('the amount %j is %j cents', (text, cents) => {
  // The longest amount matches the pattern, but its cents exceed the safe integers, hence
  // `undefined`.
  expect(parseAmountToCents(text)).toBe(cents);
});

test('whole yuan show no decimals', () => {
  // 12300 divides by 100 and shows "123"; 12345 doesn't and gets two decimals.
  expect([0, 5, 12300, 12345, -3550, '700', null].map(formatCentsAsYuan)).toEqual([
    '0',
    '0.05',
    '123',
    '123.45',
    '-35.50',
    '7',
    '0',
  ]);
});
