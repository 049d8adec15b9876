/*
 * Covers the records of billing in two parts. The table of cases checks how `describeRecord` words
 * a single record, and the later tests drive `BillingRecordsState` against a simulated service,
 * looking at ranges, paging and errors. Those tests share `openRecords`, which returns after the
 * first page of orders has loaded, and they replace `phone.service` midway to make requests fail
 * or succeed.
 */
import { expect, test } from 'vitest';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { BillingApi } from '../billing-api.ts';
import { readBillingOverview } from '../overview.ts';
import { describeRecord, type RecordKind } from './describe-record.ts';
import { BillingRecordsState } from './records-state.ts';

/**
 * Few codes have a name here, which lets the cases show both outcomes: `VIP_RENEWAL` becomes 续费,
 * while `AI_TOPUP` is shown as the code itself.
 */
const { labels } = readBillingOverview({
  labels: { kinds: { VIP_RENEWAL: '续费' }, providers: { wechat: '微信' } },
});
const created = Date.parse('2026-05-01T10:00:05+08:00') / 1000;
/**
 * How `created` reads with its time. Where a record has no `created`, a dash is expected instead.
 */
const at = '2026/5/1 10:00:05';

// Amounts in CNY, or without a currency, are in cents: 2500 reads ¥25.00. Other currencies keep
// the bare number. One case sends `refunded` as the string '2500', which must count like the
// number.
test.each<[string, RecordKind, JsonObject, JsonObject]>([
  [
    'a renewal',
    'orders',
    {
      id: 7,
      kind: 'VIP_RENEWAL',
      provider: 'wechat',
      amount: 2500,
      currency: 'CNY',
      created,
      status: 'PAID',
    },
    { title: '续费', meta: `${at} · 微信 · 订单 7`, amount: '¥25.00', refund: undefined, look: 'membership' },
  ],
  [
    'a refund without a currency',
    'orders',
    { id: 7, kind: 'AI_TOPUP', amount: 2500, refunded: '2500', created },
    { title: 'AI_TOPUP', amount: '¥25.00', refund: '已退 ¥25.00', look: 'topUpPaidBack' },
  ],
  [
    'another currency',
    'orders',
    { id: 7, amount: 1990, refunded: 300, currency: 'USD' },
    { amount: '1990 USD', refund: '已退 300 USD', meta: '— ·  · 订单 7' },
  ],
  [
    'a membership that was taken back',
    'orders',
    {
      ...{ id: 7, created, membership_start: created, membership_end: created + 86_400 },
      ...{ extended: true, membership_revoked: true },
    },
    { meta: `${at} ·  · 订单 7 · 有效期 2026/5/1 — 2026/5/2（权益已撤销）` },
  ],
  [
    'credits held back',
    'ledger',
    { id: 1, region: '中国', available_delta: -12, frozen_delta: 12, created },
    { amount: '-12', meta: `中国 · ${at} · 冻结变动 12` },
  ],
  ['credits bought', 'ledger', { id: 1, available_delta: 5, created }, { amount: '+5', meta: ` · ${at}` }],
  ['a task under way', 'tasks', { id: 1, maximum: 8, actual: null }, { amount: '待确认', state: '' }],
  ['a task that took nothing', 'tasks', { id: 1, actual: 0 }, { amount: '-0' }],
])('%s', (_, kind, record, shown) => {
  // Compares just the fields a case names, so each row can stay with what it is about.
  expect(describeRecord(record, kind, labels)).toMatchObject(shown);
});

/** Orders of today, of 100 and of 400 days ago on the first page, one of 200 days ago on the second. */
async function openRecords() {
  const { app, phone } = await testApp();
  // Counts back from the phone's clock, which is in milliseconds, while `created` is in seconds.
  const ago = (days: number, id: number) => ({ id, created: phone.now / 1000 - days * 86_400 });
  // Anything but orders fails with a 500. A request with `before` gets the second page, which has
  // no `next_cursor` and so ends the list.
  phone.service = ({ url }) => {
    if (!url.pathname.endsWith('/orders')) return { status: 500, json: { message: '出错了' } };
    if (url.searchParams.has('before')) return { json: { items: [ago(200, 1)] } };
    return { json: { items: [ago(0, 4), ago(100, 3), ago(400, 2)], next_cursor: 2 } };
  };
  const state = new BillingRecordsState(new BillingApi(app.api), app.deps.clock);
  await state.load();
  return { state, phone, ids: () => state.shown.value?.map(({ id }) => id) };
}

test('the range narrows the first page, and leaves no gap once older ones are there', async () => {
  const { ids, phone, state } = await openRecords();
  // Taken after the first load, so the later comparison proves that changing the range sends no
  // request.
  const asked = phone.requests.length;
  // The initial range already leaves out the order of 100 days ago.
  expect(ids()).toEqual([4]);
  state.setRange(365);
  expect(ids()).toEqual([4, 3]);
  state.setRange(0);
  expect(ids()).toEqual([4, 3, 2]);
  expect(phone.requests.length).toBe(asked);
  // By itself this range would leave order 4 alone. With the second page loaded all four are
  // expected, including the one of 400 days ago.
  state.setRange(90);
  await state.loadMore();
  expect(ids()).toEqual([4, 3, 2, 1]);
  expect(state.list.value.hasMore.value).toBe(false);
});

test('a kind that fails says so for itself, and is asked for again with the next choice', async () => {
  const { ids, phone, state } = await openRecords();
  state.selectKind('ledger');
  // `selectKind` is not awaited, so the test polls until the failed request has left its message.
  await expect.poll(() => state.list.value.loadError.value).toBe('出错了');
  state.selectKind('orders');
  // The error stays with the ledger; the orders loaded earlier are still there.
  expect([state.list.value.loadError.value, ids()]).toEqual(['', [4]]);
  // The service must be replaced before the ledger is chosen again, as that choice is what sends
  // the new request.
  phone.service = () => ({ json: { items: [{ id: 9 }] } });
  state.selectKind('ledger');
  await expect.poll(() => state.list.value.items.value?.length).toBe(1);
});

test('another try repeats what failed of that kind, whatever was asked of the others meanwhile', async () => {
  const { ids, phone, state } = await openRecords();
  // Kept so that the working answers can be put back before the retry.
  const { service } = phone;
  phone.service = () => ({ status: 500, json: { message: '出错了' } });
  await state.loadMore();
  state.selectKind('ledger');
  await expect.poll(() => state.list.value.loadError.value).toBe('出错了');
  // Loads once more while the ledger is selected, and fails again. This must not overwrite what is
  // remembered about the orders, whose failed step was `loadMore`.
  await state.load();
  state.selectKind('orders');
  phone.service = service;
  await state.retry();
  // Order 1 comes from the second page, so its presence shows that the retry repeated `loadMore`
  // and did not just reload the first page.
  expect(ids()).toEqual([4, 3, 2, 1]);
});
