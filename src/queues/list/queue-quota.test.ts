/*
 * Checks the quota text, the capped share and the offer of a membership, and that no quota results
 * without billing data.
 */
import { expect, test } from 'vitest';
import { readQueue } from '../reference-queue.ts';
import { readQueueQuota } from './queue-quota.ts';

const billing = (tier: string, vipQueues?: number) => ({
  entitlement: { tier, quotas: { shoot_queues: 3, shoot_queue_items: 60 } },
  catalog: { quotas: { vip: { shoot_queues: vipQueues, shoot_queue_items: 300 } } },
});

test('shared queues take nothing of the allowance, and only who can get more is offered more', () => {
  // The queue with two members does not count, so 4 of 3 are used and the share stops at 1.
  const queues = [{ member_count: 2 }, ...Array.from({ length: 4 }, () => ({}))].map(readQueue);
  expect(readQueueQuota(billing('FREE', 50), queues)).toEqual({
    text: '已用 4 / 3 个队列 · 每个最多 60 张',
    share: 1,
    offer: '会员可建 50 个、每个 300 张',
  });
  expect(readQueueQuota(billing('VIP', 50), [])?.offer).toBe('');
  expect(readQueueQuota(billing('FREE'), [])?.offer).toBe('');
  expect(readQueueQuota({}, queues)).toBeUndefined();
});
