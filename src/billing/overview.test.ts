/*
 * Feeds hand-made replies to the billing reader and checks what comes out when fields are absent
 * or of the wrong type, then checks the fallback for labels and the formats of times and amounts.
 */
import { expect, test } from 'vitest';
import { formatTimestamp, formatYuan } from './formats.ts';
import { labelOf, readBillingOverview } from './overview.ts';

test('an empty overview sells nothing and makes nobody a member', () => {
  const { compare, credits, membership, pay, topup, vipCheckout } = readBillingOverview({});
  expect(membership).toMatchObject({ isVip: false, expires: undefined, remainingDays: 0, title: '' });
  expect(credits).toMatchObject({ available: 0, frozen: 0 });
  expect([topup.open, vipCheckout.open, topup.tiers, vipCheckout.plans, pay.methods]).toEqual([
    ...[false, false],
    ...[[], [], []],
  ]);
  expect(compare.vip).toMatchObject({ title: '', rows: [] });
});

test('values of the wrong type count for nothing', () => {
  const overview = readBillingOverview({
    membership: { is_vip: 'true', benefits: 'x', expires: '1767225600' },
    credits: { available: '12' },
    quotas: [{ key: 'shoot', used_from: 3, limit: '10' }, 'x'],
    topup: { open: 1, tiers: [{ label: 'a' }, { minor: 1990 }] },
    pay: { methods: [{ provider: 'wechat', usable: 'true' }] },
  });
  // Only a real `true` sets a flag, but a whole number written as text is accepted: '1767225600'
  // becomes 1767225600.
  expect(overview.membership).toMatchObject({ isVip: false, benefits: [], expires: 1767225600 });
  expect(overview.credits.available).toBe(12);
  expect(overview.quotas).toMatchObject([{ key: 'shoot', usedFrom: undefined, limit: 10 }]);
  expect(overview.topup.open).toBe(false);
  // A tier without a price stays in the list, with 0.
  expect(overview.topup.tiers.map(({ minor }) => minor)).toEqual([0, 1990]);
  expect(overview.pay.methods[0]?.usable).toBe(false);
});

test('a code without a word of its own is shown as it is', () => {
  const labels = { PAID: '已支付', OPEN: '' };
  // OPEN has an empty word and 'constructor' is merely inherited by the object, so both fall back
  // to the code.
  expect(['PAID', 'OPEN', 'constructor'].map((code) => labelOf(labels, code))).toEqual([
    ...['已支付', 'OPEN', 'constructor'],
  ]);
});

test('moments and amounts', () => {
  // The arrow keeps the index that `map` passes out of the second parameter, which leaves out the
  // time of day below.
  expect([undefined, 0, -5, 9e15].map((one) => formatTimestamp(one))).toEqual(['—', '—', '—', '—']);
  // This moment is 00:03:09 UTC; the text is eight hours ahead.
  expect(formatTimestamp(1767571389)).toBe('2026/1/5 08:03:09');
  expect(formatTimestamp(1767225600, true)).toBe('2026/1/1');
  expect([1990, 0, -500, 5].map(formatYuan)).toEqual(['¥19.90', '¥0.00', '¥-5.00', '¥0.05']);
});
