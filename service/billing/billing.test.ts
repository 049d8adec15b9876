/*
 * Checks the billing routes through a running service, signed in as sample accounts that are each
 * in a different situation: never a member, former, current, renewing or without credits. Each
 * test gets a service of its own, so moved clocks and cancelled contracts do not reach the next
 * one. The sums and dates expected here rest on the sample data, and change with it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { startService } from '../test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
beforeEach(async () => {
  service = await startService();
});
afterEach(() => service.close());

const member = '13800138009';
const free = { shoot_queues: 5, shoot_queue_items: 60 };
const vip = { shoot_queues: 50, shoot_queue_items: 300 };

/**
 * Signs in and returns a function for GET requests that carries the token. Requests that post need
 * the token itself, so they call `signIn` directly.
 */
async function open(account?: string) {
  const { access_token: token } = await service.signIn(account);
  return async (path: string) => (await service.call('GET', path, { token })).json;
}

test.each([
  ['13800138000', '免费会员', '开通'],
  ['13800138010', '会员已到期', '续费'],
])('%s is no member: %s', async (account, title, action) => {
  const get = await open(account);
  expect(await get('/api/billing/account')).toMatchObject({
    vip_bar: { vip: false, title, action },
    entitlement: { tier: 'FREE', tier_code: '0', quotas: free },
    catalog: { quotas: { free, vip } },
  });
});

test('a membership opens what is for members until its last moment', async () => {
  const get = await open(member);
  const account = () => get('/api/billing/account?tz_offset=-480');
  const libraryIsLocked = async () => {
    const { entries } = await get('/api/app/v1/nav');
    // If the entry were missing this would be undefined, which fails `toBe(false)` too.
    return (entries as Json[]).find(({ key }) => key === 'library')?.locked;
  };
  const expires = Date.parse('2027-06-02T10:00:00+08:00') / 1000;
  const entitlement = { tier: 'VIP', tier_code: '1', expires, quotas: vip };
  expect(await account()).toMatchObject({
    vip_bar: { vip: true, title: '高级会员', action: '2027年6月2日到期' },
    entitlement,
  });
  expect(await account()).not.toHaveProperty('vip_renewal');
  expect(await libraryIsLocked()).toBe(false);

  // One minute before the end. Offsets are minutes behind UTC, so at 300 the end, 02:00 UTC on 2
  // June, falls on 21:00 of 1 June, while -480 above made it 10:00 on 2 June. The label has no
  // year this time.
  service.clock.now = new Date((expires - 60) * 1000);
  const later = await open(member);
  expect(await later('/api/billing/account?tz_offset=300')).toMatchObject({
    vip_bar: { vip: true, action: '6月1日到期' },
    vip_renewal: { action: '续费' },
    entitlement,
  });
  // `pass` counts minutes, so the clock now stands exactly at the end: that moment no longer
  // belongs to the membership, though `expires` is still reported.
  service.pass(1);
  expect(await later('/api/billing/account')).toMatchObject({
    vip_bar: { vip: false },
    entitlement: { tier: 'FREE', expires, quotas: free },
  });
});

test('the page about membership says how each came to its end, and what is really used', async () => {
  const overviewOf = async (account: string) => (await open(account))('/api/app/v1/billing/overview');
  expect(await overviewOf('13800138000')).toMatchObject({ membership: { title: '免费会员' } });
  // The library is kept for 30 days after the end, from 2 November to 2 December.
  const former = '11月2日到期，私人图库将于12月2日删除';
  expect(await overviewOf('13800138010')).toMatchObject({
    membership: { title: '会员已到期', subtitle: former },
  });
  const { access_token: token } = await service.signIn('13800138014');
  // Without `confirmed: true` the route refuses with status 400 and the contract would go on.
  await service.call('POST', '/api/billing/auto-renew/cancel', { token, body: { confirmed: true } });
  expect(await overviewOf('13800138014')).toMatchObject({
    membership: { title: '高级会员', subtitle: '自动续费已取消；到期后私人图库保留 30 天' },
  });
  // After a change of price no further month is charged.
  service.pass(20 * 24 * 60);
  const { membership } = (await overviewOf('13800138015')) as { membership: Json };
  expect(membership.subtitle).toMatch(/^11月24日到期，连续包月价格已调整，/);

  const { quotas } = (await overviewOf(member)) as { quotas: Json[] };
  expect(quotas.map(({ key, value, used_from }) => [key, value, used_from])).toEqual([
    ['shoot', '0 / 50 个', undefined],
    ['collab', '1 / 20 个', undefined],
    ['multi', '0 / 5 个', undefined],
    ['library', '5 GB', undefined],
  ]);
});

test('estimates and records read one balance, page by page', async () => {
  const get = await open(member);
  const pages: Json[][] = [];
  // Starts with an empty cursor and follows `next_cursor` until a reply has none.
  for (let cursor: unknown = ''; cursor !== undefined; ) {
    const { items, next_cursor } = await get(`/api/billing/records/ledger?before=${cursor}`);
    pages.push(items as Json[]);
    cursor = next_cursor;
  }
  expect(pages.map((page) => page.length)).toEqual([20, 20, 5]);
  const entries = pages.flat();
  const times = entries.map(({ created }) => Number(created));
  expect(times).toEqual(times.toSorted((a, b) => b - a));
  expect(new Set(entries.map(({ id }) => id)).size).toBe(45);

  // The balance is stored nowhere, so the deltas of all pages must add up to what the estimate
  // reports; a skipped entry with a delta would show here.
  const available = entries.reduce((sum, entry) => sum + Number(entry.available_delta), 0);
  const task = 'task=publish_caption';
  expect(await get(`/api/billing/ai/estimate?${task}`)).toEqual({ ok: true, maximum: 12, available });
  const { sentence, short } = await get(`/api/app/v1/billing/ai/estimate?${task}`);
  expect(sentence).toContain(`当前可用 ${available} 积分`);
  expect(short).toBe(false);
  const { items } = await get('/api/billing/records/tasks');
  expect(items).toHaveLength(20);

  const broke = await open('13800138011');
  expect(await broke('/api/billing/ai/estimate?task=pose_analysis')).toMatchObject({ available: 0 });
  expect((await broke('/api/app/v1/billing/ai/estimate?task=pose_analysis')).short).toBe(true);
});
