/*
 * Checks that the JSON readers turn odd values into their defaults instead of throwing, and that
 * bytes are decoded whole or not at all.
 */
import { expect, test } from 'vitest';
import { asJsonMapList, decodeJson, jsonDoubleOrNull, jsonIntOrNull, textOrEmpty } from './json.ts';

test.each([
  ['', undefined, undefined],
  [true, undefined, undefined],
  [null, undefined, undefined],
  ['0x10', undefined, undefined],
  ['12abc', undefined, undefined],
  ['Infinity', undefined, undefined],
  ['12', 12, 12],
  ['30000.00', 30_000, 30_000],
  ['-3.5', -3, -3.5],
  ['1e999', undefined, undefined],
  [7.9, 7, 7.9],
])('%j reads as whole number %j and as number %j', (value, whole, real) => {
  // Cutting goes towards zero: "-3.5" gives -3, where rounding down would give -4.
  expect(jsonIntOrNull(value)).toBe(whole);
  expect(jsonDoubleOrNull(value)).toBe(real);
});

test('odd values never fail a reader', () => {
  expect([null, 12, true, 'a'].map(textOrEmpty)).toEqual(['', '12', 'true', 'a']);
  expect(asJsonMapList([{ a: 1 }, 2, null, [3]])).toEqual([{ a: 1 }]);
  expect(asJsonMapList({ a: 1 })).toEqual([]);
});

test('a long reply is read whole, and a broken one not at all', () => {
  // Longer than one piece of the decoder, with a character that the end of the piece cuts in two.
  const long = `a${'约拍'.repeat(40_000)}`;
  // The quote and the "a" take two bytes and each Chinese character three, so the first piece of
  // 65,536 bytes ends two bytes into a character.
  const bytes = new TextEncoder().encode(JSON.stringify(long));
  expect(decodeJson(bytes)).toBe(long);
  // 0xe4 begins a character that never ends, which the decoder's last call reports by throwing.
  expect(decodeJson(new Uint8Array([...new TextEncoder().encode('"约"'), 0xe4]))).toBeUndefined();
});
