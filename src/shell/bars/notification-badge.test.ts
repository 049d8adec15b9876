/*
 * Checks that clearing the badge also makes a refresh still under way lose its effect, while a
 * later refresh counts again.
 */
import { expect, test } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { NotificationBadge } from './notification-badge.ts';

/**
 * One queue share is added to the likes, so `unread(2)` totals 3 and `unread(4)` totals 5.
 */
const unread = (count: number) => ({
  json: { ok: true, stats: { new_received_likes: count, new_received_queue_shares: 1 } },
});

test('a number that the user has seen does not come back with an answer that was on its way', async () => {
  const late = deferred<TestAnswer>();
  // The second answer is held back until `clear` has run.
  const answers = [unread(2), late.promise, unread(4)];
  const { client } = await testClient(() => answers.shift()!);
  const badge = new NotificationBadge(client);
  await badge.refresh();
  expect(badge.unreadCount.value).toBe(3);
  const refreshing = badge.refresh();
  badge.clear();
  late.resolve(unread(2));
  await refreshing;
  expect(badge.unreadCount.value).toBe(0);
  await badge.refresh();
  expect(badge.unreadCount.value).toBe(5);
});
