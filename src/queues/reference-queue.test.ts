/*
 * Checks how reference types are read and grouped, and which queue names are refused.
 */
import { expect, test } from 'vitest';
import { groupItemsByType, queueNameFault, readReferenceType } from './reference-queue.ts';

test('pictures of an unknown type stand among the poses', () => {
  const items = ['composition', 'pose', 'lighting', 'video', undefined].map((type, id) => ({
    id,
    type: readReferenceType(type),
  }));
  // Ids 3 and 4 fall back to pose and so follow 1 in their old order.
  expect(groupItemsByType(items).map(({ id }) => id)).toEqual([1, 3, 4, 0, 2]);
});

// The emoji takes two UTF-16 units, so 20 of them pass only because whole characters are counted.
test.each([
  ['', '队列名称'],
  ['📷'.repeat(20), ''],
  ['📷'.repeat(21), '最多 20 个字符'],
])('the name "%s" is told "%s"', (name, fault) => {
  expect(queueNameFault(name)).toBe(fault);
});
