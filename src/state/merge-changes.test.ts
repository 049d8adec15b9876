/*
 * Checks that mergeChanges joins edits made here with a record changed elsewhere: lists and sets
 * by member, grouped fields whole from one side.
 */
import { expect, test } from 'vitest';
import { mergeChanges } from './merge-changes.ts';

test('what two phones changed in a list or a set of one record stands side by side', () => {
  const shown = { name: 'a', cities: ['杭州', '上海'], days: new Set([1, 2]), path: ['x', 'y'] };
  const typed = { name: 'a', cities: ['杭州', '上海', '苏州'], days: new Set([2, 1, 3]), path: ['x', 'z'] };
  const now = { name: 'b', cities: ['上海'], days: new Set([2]), path: ['v'] };
  expect(mergeChanges(typed, shown, now, [['path']])).toEqual({
    name: 'b',
    cities: ['上海', '苏州'],
    days: new Set([2, 3]),
    path: ['x', 'z'],
  });
});

test('a city chosen in the place of another stays beside one that was chosen there elsewhere', () => {
  // Both sides deleted 'b' and added a row after 'a'; the one added there goes first.
  const merged = mergeChanges({ cities: ['a', 'x'] }, { cities: ['a', 'b'] }, { cities: ['a', 'y'] });
  expect(merged).toEqual({ cities: ['a', 'y', 'x'] });
});
