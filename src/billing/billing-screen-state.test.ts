/*
 * Checks how the choices on a billing screen follow the overview, the contract and the shared
 * message. The test service reads `overview` and `contract` anew at each request, so a test
 * changes them and loads again to play a change on the server. What counts then is the state's
 * signals and the orders that went out, and `beforeEach` sets all of it up afresh.
 */
import { signal } from '@preact/signals';
import { beforeEach, expect, test } from 'vitest';
import { testApp } from '../test-app.ts';
import type { JsonObject } from '../values/json.ts';
import { type Billing, billingOf } from './billing-of.ts';
import { BillingScreenState, billingTabForPath } from './billing-screen-state.ts';

let overview: Record<string, JsonObject>;
let contract: JsonObject;
let billing: Billing;
let sent: () => JsonObject[];
let accountLoads: number;

beforeEach(async () => {
  overview = {
    pay: { terms_version: '1', methods: [{ provider: 'wechat', usable: true }] },
    topup: { open: true, tiers: [{ minor: 600 }, { minor: 1990 }] },
    vip_checkout: { open: true, kind: 'VIP', plans: [{ id: 'month', minor: 3000 }] },
  };
  contract = {};
  const { app, phone } = await testApp(({ url }) => {
    if (url.pathname.endsWith('/overview')) return { json: { ok: true, ...overview } };
    if (url.pathname.endsWith('/auto-renew')) return { json: contract };
    // Orders are refused here too, which is enough: the tests look at what was sent, not at how a
    // payment ends.
    return { status: 400, json: { ok: false, message: '不卖' } };
  });
  accountLoads = 0;
  // Says there is no membership, and the refresh below only counts its calls, so an overview with
  // a membership differs from it.
  const billingAccount = signal({ vip_bar: { vip: false, title: '' } });
  const refreshBillingAccount = async () => void accountLoads++;
  billing = billingOf({ ...app, billingAccount, refreshBillingAccount });
  // With no screen in front, `show` would send texts to a snack message and `message.text` would
  // stay empty.
  billing.message.addPlace();
  sent = () =>
    phone.requests
      .filter(({ url }) => url.pathname.endsWith('/billing/orders'))
      .map(({ json }) => json as JsonObject);
});

// `constructor` is a name that plain objects inherit: looked up without the `Object.hasOwn` check,
// it would give a function instead of `undefined`.
test.each([
  ['/billing', 'account'],
  ['/billing/membership', 'account'],
  ['/billing/vip', 'vip'],
  ['/billing/history', 'history'],
  ['/billing/auto-renew', undefined],
  ['constructor', undefined],
])('"%s" leads to %s', (path, tab) => expect(billingTabForPath(path)).toBe(tab));

test('a membership that has begun elsewhere reaches the whole app', async () => {
  await billing.documents.load();
  // Both sides agree that there is no membership, so the account isn't loaded again.
  expect(accountLoads).toBe(0);
  overview.membership = { is_vip: true };
  await billing.documents.refresh();
  expect(accountLoads).toBe(1);
});

test('new rules take the tick away, and nothing is bought without it', async () => {
  const state = new BillingScreenState(billing);
  await state.load();
  state.setAgreed(true);
  expect(state.agreed.value).toBe(true);
  // The tick was given for version 1, so `agreed` compares 1 with 2 and turns false.
  overview.pay = { ...overview.pay, terms_version: '2' };
  await state.load();
  expect(state.agreed.value).toBe(false);
  await state.buyCredits();
  expect([billing.message.text.value, sent()]).toEqual(['请先阅读并勾选同意《高级会员与积分服务规则》', []]);
  state.setAgreed(true);
  await state.buyCredits();
  // Nothing was chosen by hand: 600 is the first tier, and wechat the one usable method.
  expect(sent()).toMatchObject([{ terms: '2', tier: 600, provider: 'wechat' }]);
});

test('a choice stays while it is offered, and gives way to the first that is', async () => {
  const state = new BillingScreenState(billing);
  await state.load();
  state.chooseTier(1990);
  await state.load();
  expect(state.chosenTier.value?.minor).toBe(1990);
  // Each list changes in its own way: 1990 is gone, so 4800 takes its place; wechat is no longer
  // marked usable, so alipay does; and with no plans left the choice becomes `undefined`.
  overview.topup = { tiers: [{ minor: 4800 }] };
  overview.pay = { methods: [{ provider: 'wechat' }, { provider: 'alipay', usable: true }] };
  overview.vip_checkout = {};
  await state.load();
  expect([state.chosenTier.value?.minor, state.provider.value, state.planId.value]).toEqual([
    ...[4800, 'alipay', undefined],
  ]);
});

test('a link to the checkout shows the comparison to whoever is charged by a contract', async () => {
  const state = new BillingScreenState(billing, { tab: 'vip', opensCheckout: true });
  await state.load();
  expect(state.isCheckoutOpen.value).toBe(true);
  // The wish for the checkout stays true in the state; the contract alone makes `isCheckoutOpen`
  // false.
  contract = { status: 'ACTIVE' };
  await state.load();
  expect(state.isCheckoutOpen.value).toBe(false);
});

test('a membership that begins elsewhere while the checkout is open is told before it is paid again', async () => {
  const state = new BillingScreenState(billing, { tab: 'vip', opensCheckout: true });
  await state.load();
  state.setAgreed(true);
  overview.membership = { is_vip: true, expires: 5 };
  // The user has come back from where it was paid.
  await billing.documents.refresh();
  // The state still holds the standing from the first load, and hands it over with the purchase.
  // The refresh has brought another, so the payment ends as `changed` and no order goes out.
  await state.buyPlan();
  expect([billing.message.text.value, sent()]).toEqual(['你的会员状态刚有变化，请核对后再付款。', []]);
  // The comparison tells until when it lasts.
  expect(state.isCheckoutOpen.value).toBe(false);
  // Opening the checkout again takes over the present standing, so the same purchase now passes.
  state.openCheckout(true);
  expect(billing.message.text.value).toBe('');
  await state.buyPlan();
  expect(sent()).toMatchObject([{ plan: 'month' }]);
});

test('a message goes with the next tab, and links lead to tabs or out of the pages', async () => {
  const state = new BillingScreenState(billing);
  // Nothing has loaded, so there is no plan to buy, and the call ends without a message or an
  // order.
  await state.buyPlan();
  billing.message.show('完成');
  const opened: string[] = [];
  // The first path is a tab, which also clears the message; the empty one does nothing; the last
  // goes to the app's router.
  for (const path of ['/billing/topup', '', '/library']) state.openLink(path, (to) => void opened.push(to));
  expect([state.tab.value, billing.message.text.value, opened]).toEqual(['topup', '', ['/library']]);
});
