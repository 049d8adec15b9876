/*
 * Tests that plans are compared by content, so separately built objects match, while another file
 * object, other marks or `undefined` don't.
 */
import { expect, test } from 'vitest';
import { isSamePlan } from './same-plan.ts';

test('plans are the same with the same files, pieces and marks, whoever has put them together', () => {
  // Equal bytes in two blobs: `files[1]` must still count as a different file.
  const files = [new Blob(['one']), new Blob(['one'])];
  const plan = (file = files[0], marks = [{ rect: [0, 0, 1, 0.5] }]) => ({
    kind: 'mask',
    base: { kind: 'file', file, width: 3 },
    marks,
  });
  expect(isSamePlan(plan(), plan())).toBe(true);
  const others = [plan(files[1]), plan(files[0], []), plan(files[0], [{ rect: [0, 0, 1, 0.6] }]), undefined];
  expect(others.map((other) => isSamePlan(plan(), other))).toEqual([false, false, false, false]);
});
