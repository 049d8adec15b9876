/*
 * Checks `describeOffer` through the real readers: each row gives a membership and a contract
 * reply as the service would send them, and states the status text and the button expected.
 * Because the replies pass through `readBillingOverview` and `readAutoRenewContract`, a change in
 * how those read a field can fail these rows too.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../values/json.ts';
import { readAutoRenewContract } from '../auto-renew-contract.ts';
import { readBillingOverview } from '../overview.ts';
import { describeOffer } from './membership-offer.ts';

/**
 * In seconds, while `Date.parse` gives milliseconds.
 */
const may5 = Date.parse('2026-05-05T12:00:00+08:00') / 1000;
const member = { is_vip: true, expires: may5, plan_label: '一年' };
/**
 * With `auto_renew` set, an undefined contract means one that could not be loaded, which rules out
 * buying. `member` lacks the flag and may renew.
 */
const renewing = { is_vip: true, expires: may5, auto_renew: true };
const guest = {};
/**
 * The two amounts differ on purpose: the expected ¥19.90 shows that the contract's own 1990 cents
 * win over the 2500 of `amount`.
 */
const active = { status: 'ACTIVE', period_end: may5, contract_amount: 1990, amount: 2500 };
const cancelled = { status: 'CANCELLED', cancelled_text: '已取消' };
const syncing = '已取消（正在同步到微信）';
const charging = '本期扣款处理中，结果确认前会员不会中断';

/** `buys`: which of the two buttons is there. */
test.each<[string, JsonObject, JsonObject | undefined, statusText: string, buys: '' | 'open' | 'renew']>([
  ['nobody yet', guest, {}, '', 'open'],
  ['a member', member, {}, '一年 · 有效期至 2026/5/5', 'renew'],
  ['a member of unknown end', { is_vip: true }, {}, '有效期至 —', 'renew'],
  [
    'a month paid without signing',
    member,
    { unsigned_paid: {}, days: 30 },
    '单次 30 天（自动续费没有开通） · 有效期至 2026/5/5',
    'renew',
  ],
  ['a contract', renewing, active, '下次扣费 2026/5/5 · ¥19.90', ''],
  ['a contract without a price', renewing, { status: 'ACTIVE' }, '下次扣费 2026/5/5', ''],
  [
    'a contract at a price that is no more',
    renewing,
    { ...active, price_changed: true },
    '有效期至 2026/5/5',
    '',
  ],
  [
    'the same while it is charged',
    renewing,
    { ...active, price_changed: true, charging: true },
    charging,
    '',
  ],
  ['a charge under way', renewing, { ...active, charging: true }, charging, ''],
  ['a first charge under way', guest, { status: 'PENDING', charging: true }, charging, ''],
  ['a contract that is not known', renewing, undefined, '有效期至 2026/5/5', ''],
  ['a cancelled contract', member, cancelled, `一年 · 有效期至 2026/5/5 · ${syncing}`, 'renew'],
  ['the same of a former member', guest, cancelled, syncing, 'open'],
  [
    'a cancellation after the charge',
    guest,
    { ...cancelled, charging: true },
    `${syncing} · ${charging}`,
    '',
  ],
  [
    'an ended contract',
    member,
    { status: 'ENDED', termination_text: '已退款' },
    '一年 · 有效期至 2026/5/5 · 已退款，到期后不再扣费',
    'renew',
  ],
])('%s', (_, membership, reply, statusText, buys) => {
  // The renew button has a text for members alone, since `canRenew` depends on that text not being
  // empty.
  const isVip = membership.is_vip === true;
  const overview = readBillingOverview({
    membership,
    compare: { vip: { renew_button: isVip ? '续费' : '' } },
    vip_checkout: { plans: [{ id: 'year' }] },
  });
  // An undefined reply stays undefined, unlike `{}`, which is read as an answer without an active
  // contract.
  const offer = describeOffer(overview, reply && readAutoRenewContract(reply));
  expect(offer.statusText).toBe(statusText);
  // Both flags are compared, so a row also fails when the other button appears.
  expect([offer.canOpen, offer.canRenew]).toEqual([buys === 'open', buys === 'renew']);
});
