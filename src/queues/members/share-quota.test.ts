/*
 * Checks `shareQuotaState` and `shareQuotaLine` with one table of replies, which pass through
 * `readQueueMembers` first.
 */
import { expect, test } from 'vitest';
import { readQueueMembers } from './queue-members.ts';
import { shareQuotaLine, shareQuotaState } from './share-quota.ts';

/**
 * Pairs have room and groups have none, so the verdict shows which of the two was consulted. Three
 * people are reached with two members, because the owner counts too.
 */
const quota = { multi_members: 3, collab: { used: 0, limit: 1 }, multi: { used: 5, limit: 5 } };
const pair = '双人共享队列 0 / 1';

test.each([
  ['nobody yet, not paying', false, 0, quota, false, false, pair],
  [
    'nobody yet, pairs used up',
    true,
    0,
    { ...quota, collab: { used: 1, limit: 1 } },
    true,
    false,
    '双人共享队列 1 / 1',
  ],
  ['one partner, not paying', false, 1, quota, true, true, pair],
  ['one partner, groups used up', true, 1, quota, true, false, pair],
  ['one partner, a group is left', true, 1, { ...quota, multi: { used: 4, limit: 5 } }, false, false, pair],
  ['a full group', true, 2, quota, true, false, '成员 3 / 3 · 多人共享队列 5 / 5'],
  [
    'a group with room',
    true,
    2,
    { ...quota, multi_members: 4 },
    false,
    false,
    '成员 3 / 4 · 多人共享队列 5 / 5',
  ],
  ['no quota told', true, 2, undefined, true, false, '成员 3 /  · 多人共享队列  / '],
])('%s', (_case, is_vip, count, quota, blocked, needsVip, line) => {
  // The text 'none' is no user and must not count: with `count` 2 the line says 3, the owner and
  // two members.
  const payload = readQueueMembers({ is_vip, members: [...Array(count).fill({}), 'none'], quota });
  expect(shareQuotaState(payload)).toMatchObject({ blocked, needsVip });
  expect(shareQuotaLine(payload)).toBe(line);
});
