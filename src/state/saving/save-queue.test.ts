/*
 * Checks with fake timers which failures `SaveQueue` retries, and what state and waiting value
 * remain.
 */
import { expect, test, vi } from 'vitest';
import { connectionFailed, refusedReply } from '../../net/api-error.ts';
import { SaveQueue } from './save-queue.ts';

test.each([
  ['no answer', connectionFailed(), 2],
  ['too many requests', refusedReply(429, { ok: false }), 2],
  ['a refusal', refusedReply(400, { ok: false }), 1],
])('after %s a value is sent again as long as that can help', async (_, failure, times) => {
  vi.useFakeTimers();
  const save = vi.fn(async () => {}).mockRejectedValueOnce(failure);
  const saves = new SaveQueue<string, string>({ save, isSignedIn: () => true });
  saves.saveSoon('note', 'words');
  // Long enough for the first send after 600 ms and a retry 5,000 ms later. A refused value stays
  // in `waiting` but gets no timer.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(save).toHaveBeenCalledTimes(times);
  expect([saves.state.value, saves.waiting('note')]).toEqual(
    times > 1 ? ['saved', undefined] : ['failed', 'words'],
  );
  vi.useRealTimers();
});
