/*
 * Tests holding, settling and giving back credits directly on `Credits`, without a store or a
 * service. Balances are read as a pair, available and frozen, summed from the ledger, so each
 * expectation checks the entries that were written.
 */
import { expect, test } from 'vitest';
import { type AiTask, Credits } from './credits.ts';

const user = 7;

/** Credits of a user who has bought some, with what the ledger says of them. */
function openCredits(bought: number) {
  const data = { lastId: 0, ledger: [], tasks: [] };
  const credits = new Credits(data, () => new Date('2026-11-14T10:00:00+08:00'));
  credits.topUp(user, bought);
  // Credits of another user, which would show in the sums if users were mixed up.
  credits.topUp(user + 1, 1000);
  const sum = (key: 'available_delta' | 'frozen_delta') =>
    credits.ledgerOf(user).reduce((total, one) => total + one[key], 0);
  return { credits, balance: () => [sum('available_delta'), sum('frozen_delta')] };
}

test('a task that is asked for twice at the same moment is charged once', async () => {
  const { credits, balance } = openCredits(20);
  const analyze = async () => {
    const task = credits.hold(user, 'pose_analysis', 'app-1');
    // Lets the second call hold the task before the first settles it. Its own `settle` then finds
    // the task finished and does nothing, so the 6 are taken once.
    await Promise.resolve();
    credits.settle(task, 6);
    return task.id;
  };
  const [first, second] = await Promise.all([analyze(), analyze()]);
  expect(second).toBe(first);
  expect(await analyze()).toBe(first);
  expect(balance()).toEqual([14, 0]);
  expect(credits.tasksOf(user)).toMatchObject([{ state: 'SUCCEEDED', maximum: 8, actual: 6 }]);
});

test('a task that fails for one request and succeeds for another with its key is charged', () => {
  const { credits, balance } = openCredits(20);
  const [first, again] = [0, 1].map(() => credits.hold(user, 'pose_analysis', 'app-1')) as [AiTask, AiTask];
  credits.giveBack(first);
  // One of the two requests still works on the task, so the 8 stay frozen.
  expect(balance()).toEqual([12, 8]);
  credits.settle(again, 6);
  expect(balance()).toEqual([14, 0]);

  const both = [0, 1].map(() => credits.hold(user, 'pose_analysis', 'app-2'));
  for (const task of both) credits.giveBack(task);
  expect(balance()).toEqual([14, 0]);
});

test('the balance is the sum of the ledger at every step', () => {
  const { credits, balance } = openCredits(20);
  const first = credits.hold(user, 'pose_analysis', 'a');
  const second = credits.hold(user, 'publish_caption', 'a');
  expect(balance()).toEqual([0, 20]);
  expect(credits.available(user)).toBe(0);
  expect(() => credits.hold(user, 'pose_analysis', 'b')).toThrow('积分不足：需要 8，当前可用 0。');
  expect(balance()).toEqual([0, 20]);

  // The 99 are cut to the 8 held, and the 12 of the second task come back. The last two calls meet
  // finished tasks and change nothing.
  credits.settle(first, 99);
  credits.giveBack(second);
  credits.giveBack(first);
  credits.settle(second, 12);
  expect(balance()).toEqual([12, 0]);

  const again = credits.hold(user, 'publish_caption', 'a');
  expect(again.id).not.toBe(second.id);
  expect(balance()).toEqual([0, 12]);
  credits.giveBackLost();
  expect(balance()).toEqual([12, 0]);
});
