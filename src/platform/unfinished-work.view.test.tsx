import { expect, test, vi } from 'vitest';
import { createUnfinishedWork } from './unfinished-work.ts';

test('the screen stays on exactly while that is wanted, however late the phone answers', async () => {
  const held = new Set<object>();
  const answers: (() => void)[] = [];
  const request = vi.spyOn(navigator.wakeLock, 'request').mockImplementation(
    () =>
      new Promise((resolve) => {
        const lock = { released: false, release: async () => void held.delete(lock) };
        answers.push(() => {
          held.add(lock);
          resolve(lock as unknown as WakeLockSentinel);
        });
      }),
  );
  const work = createUnfinishedWork();
  const answer = async () => {
    answers.shift()?.();
    await new Promise((done) => setTimeout(done));
  };
  for (const isWanted of [true, false, true, false]) work.keepAwake(isWanted);
  await answer();
  expect([request.mock.calls.length, held.size]).toEqual([1, 0]);
  work.keepAwake(true);
  await answer();
  expect(held.size).toBe(1);
  work.keepAwake(false);
  await answer();
  expect(held.size).toBe(0);
});

test('leaving is asked about only while something is unfinished', () => {
  const { askBeforeLeaving } = createUnfinishedWork();
  const leave = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  askBeforeLeaving(true);
  askBeforeLeaving(true);
  expect(leave()).toBe(false);
  askBeforeLeaving(false);
  expect(leave()).toBe(true);
});
