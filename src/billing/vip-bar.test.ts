/*
 * Checks which texts parseVipBarInfo picks for members and others, from the service's own bar or
 * from the entitlement, and how formatDueDate answers for impossible moments.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../values/json.ts';
import { formatDueDate } from './due-date.ts';
import { parseVipBarInfo } from './vip-bar.ts';

/**
 * Milliseconds, whereas expires and the moments given to formatDueDate are seconds. The fixed year
 * decides whether a due date names its year.
 */
const now = Date.parse('2026-05-01T10:00:00+08:00');
const seconds = (day: string) => Date.parse(`${day}T12:00:00+08:00`) / 1000;
const member = { tier_code: 1, expires: seconds('2026-12-03') };

// A member's renewal action wins over the bar's action and the bar's detail is dropped; for others
// the bar's texts stand and the renewal is ignored.
test.each<[string, JsonObject | undefined, [title: string, detail: string, action: string]]>([
  ['nothing known', undefined, ['免费会员', '', '开通']],
  [
    'queues that come free',
    { catalog: { quotas: { free: { shoot_queues: 3 } } } },
    ['免费会员', '· 3 个例图队列', '开通'],
  ],
  ['a member until this year', { entitlement: member }, ['高级会员', '', '有效期至 12月3日']],
  [
    'until another year',
    { entitlement: { ...member, expires: seconds('2027-03-05') } },
    ['高级会员', '', '有效期至 2027年3月5日'],
  ],
  ['a renewal', { entitlement: member, vip_renewal: { action: '续费' } }, ['高级会员', '', '续费']],
  [
    'texts of the service, for a member',
    { vip_bar: { title: 'x', vip: true, detail: 'd', action: 'a' }, vip_renewal: { action: '续费' } },
    ['x', '', '续费'],
  ],
  [
    'the same for others',
    { vip_bar: { title: 'x', vip: false, detail: 'd', action: 'a' }, vip_renewal: { action: '续费' } },
    ['x', 'd', 'a'],
  ],
])('the membership with %s', (_, billing, [title, detail, action]) => {
  expect(parseVipBarInfo(billing, now)).toMatchObject({ title, detail, action });
});

// 1e15 seconds are 1e18 milliseconds, beyond the 8.64e15 that a Date can hold.
test('a moment that is on no calendar has no day', () => {
  expect([0, -5, 1e15].map((moment) => formatDueDate(moment, now))).toEqual(['—', '—', '—']);
});
