/*
 * Compares the bytes with the text of `JSON.stringify`, for awkward values, long lists and buffers
 * used again.
 */
import { expect, test } from 'vitest';
import { jsonBytes } from './json-bytes.ts';

test('writes what JSON.stringify writes, however much there is', () => {
  const data = {
    empty: [{}, []],
    none: { lost: undefined, nothing: null, list: [undefined, null], wrong: Number.NaN },
    texts: { '"引号"': '换\n行 👩‍👩‍👧 \ud800', number: 1.5, flag: false },
    many: Array.from({ length: 3000 }, (_, id) => ({ id, text: '长长的文字'.repeat(5), more: { id } })),
    long: '字'.repeat(100_000),
    beginsEmpty: { lost: undefined, kept: 1 },
  };
  for (const value of [data, {}, data.many]) {
    expect(jsonBytes(value).toString()).toBe(JSON.stringify(value));
  }
});

test('takes the place of earlier bytes, and of nothing that lies beside them in memory', () => {
  const others = Buffer.from('somebody else');
  let bytes: Buffer = Buffer.from('{}');
  // The small first buffer is not reused. Later ones are: 3 entries must not show the rest of
  // 40,000, and 80,000 must outgrow the room.
  for (const length of [1, 40_000, 3, 80_000]) {
    const value = { list: Array.from({ length }, (_, id) => ({ id })) };
    bytes = jsonBytes(value, bytes);
    expect(bytes.toString()).toBe(JSON.stringify(value));
  }
  expect(others.toString()).toBe('somebody else');
});
