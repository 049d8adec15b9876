/*
 * Checks that the countdown follows whichever clock has moved further.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ResendCountdown } from './resend-countdown.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ['the phone slept, and with it the clock that counts', 40_000, 1000],
  ['the time of day was set back meanwhile', -3_600_000, 40_000],
])('%s: a new code can be asked for when its time has come', (_, byTimeOfDay, counted) => {
  // The fake timers don't move this clock, so each case sets both readings itself. Either way the
  // larger step is 40 s, and 60 - 40 leaves 20.
  const clock = { time: 1_700_000_000_000, count: 0, now: () => clock.time, elapsed: () => clock.count };
  const countdown = new ResendCountdown(clock);
  countdown.start(60);
  clock.time += byTimeOfDay;
  clock.count += counted;
  vi.advanceTimersByTime(1000);
  expect(countdown.secondsLeft.value).toBe(20);
  countdown.stop();
});
