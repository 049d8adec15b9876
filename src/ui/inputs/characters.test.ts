/*
 * Tests counting, cutting and limiting text by the characters a reader sees, not by UTF-16 units.
 * The family emoji is one character of eight units.
 */
import { expect, test } from 'vitest';
import { countCharacters, firstCharacters, limitEdit } from './characters.ts';

test('counts and cuts whole characters', () => {
  expect(countCharacters('小白👩‍👩‍👧e\u0301')).toBe(4);
  expect(firstCharacters('👩‍👩‍👧小白', 1)).toBe('👩‍👩‍👧');
  expect(firstCharacters('小白', 5)).toBe('小白');
  expect(firstCharacters('小白', 0)).toBe('');
});

test('a long text is counted in pieces, and no character twice', () => {
  const family = '👩‍👩‍👧';
  // 500 emoji are 4000 units; the prefixes move them by 0 to 3, so a fixed cut would hit an emoji
  // at different places.
  for (const before of ['', '小', '小白', '小白a']) {
    const text = before + family.repeat(500);
    expect(countCharacters(text)).toBe(before.length + 500);
    expect(firstCharacters(text, before.length + 499)).toBe(before + family.repeat(499));
  }
  expect(countCharacters(`e${'\u0301'.repeat(3000)}小`)).toBe(2);
});

// The caret counts UTF-16 units: two families and one sign make 17.
test.each([
  ['typing at the end', '一二三', '一二三四', 4, '一二三'],
  ['typing in the middle keeps the end', '一二三', '一新二三', 2, '一二三'],
  ['a paste is taken as far as it fits', '一二', '一XYZ二', 4, '一X二'],
  ['a stored text over the limit is not cut by a touch', '一二三四五', '一二三四', 4, '一二三四'],
  ['nor can it grow', '一二三四五', '一二三四五六', 6, '一二三四五'],
  ['emoji count once', '👩‍👩‍👧👩‍👩‍👧', '👩‍👩‍👧👩‍👩‍👧三', 17, '👩‍👩‍👧👩‍👩‍👧三'],
])('a limit of three: %s', (_, before, after, caret, expected) => {
  expect(limitEdit(before, after, caret, 3)).toBe(expected);
});
