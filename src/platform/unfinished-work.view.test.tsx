/*
 * Checks the wake lock and the question before leaving, with a phone whose answers the test holds
 * back and releases one at a time.
 */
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
    // A timeout comes after the waiting promise callbacks, so a release that follows the answer is
    // done by then.
    await new Promise((done) => setTimeout(done));
  };
  const [uploads, saving] = [{}, {}];
  // The first call sends the request; the other three only change the wish while it is open. The
  // late answer finds it unwanted, so the lock is released: 1 request, 0 held.
  for (const isWanted of [true, false, true, false]) work.keepAwake(uploads, isWanted);
  await answer();
  expect([request.mock.calls.length, held.size]).toEqual([1, 0]);
  work.keepAwake(uploads, true);
  work.keepAwake(saving, true);
  await answer();
  work.keepAwake(uploads, false);
  await answer();
  expect(held.size).toBe(1);
  work.keepAwake(saving, false);
  await answer();
  expect(held.size).toBe(0);
});

test('leaving is asked about only while somebody would lose something', async () => {
  const work = createUnfinishedWork();
  // `dispatchEvent` returns `false` once a listener has prevented the default, which needs a
  // cancelable event.
  const isAsked = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  const [uploads, edits] = [{}, {}];
  work.askBeforeLeaving(uploads, '上传');
  work.askBeforeLeaving(edits, '修图');
  work.askBeforeLeaving(uploads, '');
  expect([isAsked(), work.losses]).toEqual([true, ['修图']]);
  // The host is out of reach: the page stays, and with it the question.
  await work.leaveUnasked(async () => isAsked());
  // Within `leaveUnasked` the question was suspended, so `isAsked()` gave `false`, which also
  // reported that the page stays. That brought the question back.
  expect(isAsked()).toBe(true);
  work.askBeforeLeaving(edits, '');
  expect(isAsked()).toBe(false);
});
