/*
 * Drives a `Rotation` by fake timers through playing, stepping, stillness and new lists, reading
 * the index after each stretch of time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Rotation } from './rotation.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('it moves on while somebody looks, and a step of the user starts its time anew', () => {
  let isStill = false;
  const rotation = new Rotation(5000, () => isStill);
  rotation.begin(3);
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return rotation.index.value;
  };
  expect(after(20_000)).toBe(0);
  rotation.play(true);
  expect([after(5000), after(5000), after(5000)]).toEqual([1, 2, 0]);
  after(4000);
  rotation.move(-1);
  // The step back went from 0 to 2 and restarted the 5000 ms, so 4000 more change nothing.
  expect([after(4000), after(1000)]).toEqual([2, 0]);
  isStill = true;
  expect(after(20_000)).toBe(0);
  isStill = false;
  // The timer kept rescheduling itself during stillness, so two turns follow: 0, 1, 2.
  expect(after(10_000)).toBe(2);
  rotation.begin(2);
  // Index 2 doesn't exist among two things.
  expect(after(0)).toBe(0);
  rotation.play(false);
  expect([after(20_000), vi.getTimerCount()]).toEqual([0, 0]);
  rotation.begin(1);
  rotation.play(true);
  expect(vi.getTimerCount()).toBe(0);
});
