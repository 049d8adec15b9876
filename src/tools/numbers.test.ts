/*
 * Checks how typed text is read as a number and how a number is cut to short text.
 */
import { expect, test } from 'vitest';
import { formatDecimal, typedNumber } from './numbers.ts';

test.each<[string, number | undefined]>([
  ['−2', -2],
  ['－1．5', -1.5],
  ['–2', -2],
  ['５６００', 5600],
  [' 1。5 ', 1.5],
  ['+1e1', 10],
  ['.5', 0.5],
  ['0', 0],
  ['', undefined],
  ['−', undefined],
  ['0x10', undefined],
  ['1e999', undefined],
  ['5600K', undefined],
])('%j is read as %s', (text, number) => {
  expect(typedNumber(text)).toBe(number);
});

test('numbers are shown with as few decimals as they need, halves up', () => {
  // Halves go up, not away from zero: -2.25 times 10 is -22.5, which becomes -22 and is shown as
  // -2.2.
  const shown = [178.5714, 178, 3.75, -2.25, Number.NaN, Number.POSITIVE_INFINITY];
  expect(shown.map((value) => formatDecimal(1, value))).toEqual(['178.6', '178', '3.8', '-2.2', '—', '—']);
});
