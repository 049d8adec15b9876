/*
 * Tests buying, paying, renewing and refunding through the service's own HTTP interface, as the
 * app and a browser would use it. `open` signs an account in and gives the calls a buyer makes,
 * and `pay` acts at the pay page that an order has led to. Time passes only as far as the tests
 * need, by moving the service's clock. Since a contract or a membership shows up in several
 * replies, many tests compare these with one another after each step.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { startService } from '../test-service.ts';
import { termsVersion } from './catalogue.ts';

let service: Awaited<ReturnType<typeof startService>>;
beforeEach(async () => {
  // A new service for each test, because orders, the moved clock and planted faults all belong to
  // it.
  service = await startService();
});
afterEach(() => service.close());

const demo = '13800138000';
/**
 * Sample accounts that differ only in their last two digits; the tests rely on the contract and
 * membership that each starts with.
 */
const [endingMember, renewing, oldPrice, charging] = [13, 14, 15, 16].map((one) => `138001380${one}`);
/**
 * The tier is named by its price, which is also what the order keeps as its item.
 */
const credits = { kind: 'AI_TOPUP', tier: 600 };
const month = { kind: 'VIP_PURCHASE', plan: 'month' };
const quarter = { kind: 'VIP_PURCHASE', plan: 'quarter' };
const monthly = { kind: 'VIP_PURCHASE', plan: 'month_auto' };

/**
 * Without an account it signs in to the same default one each time, so a test can open it again
 * after moving the clock and find its earlier purchases.
 */
async function open(account?: string) {
  const { access_token: token } = await service.signIn(account);
  const get = async (path: string) => (await service.call('GET', path, { token })).json;
  const post = (path: string, body: Json = {}) => service.call('POST', path, { token, body });
  // The default key makes a repeated call the same purchase; a new purchase needs a key of its
  // own. A refusal does not throw: `code` is then set, while `id` and `url` are empty.
  const order = async (item: Json, idempotency = 'app-0001', provider = 'wechat') => {
    const body = { ...item, idempotency, provider, terms: termsVersion, agreed: true };
    const { json, status } = await post('/api/app/v1/billing/orders', body);
    const { id = '' } = (json.order ?? {}) as { id?: string };
    // The host is cut off because `service.call` is given paths here.
    const url = String((json.pay as Json | undefined)?.url ?? '').replace('https://www.tavlo.test', '');
    return { ...json, status, id, url };
  };
  const statusOf = async (id: string) => (await post(`/api/billing/orders/${id}/sync`)).json.status;
  const overview = () => get('/api/app/v1/billing/overview') as Promise<Json & { membership: Json }>;
  const orders = async () => (await get('/api/billing/records/orders')).items as Json[];
  return { get, post, order, statusOf, overview, orders };
}

/** Somebody at the pay page. */
async function pay(url: string, action = 'pay'): Promise<string> {
  // The answer to the form is ignored. What counts is the page as it reads afterwards, so a
  // refused action shows up in its text.
  const form = new FormData();
  form.set('action', action);
  await service.call('POST', url, { body: form });
  return (await service.call('GET', url)).text;
}

test('the same purchase leads to the same order; a new one closes the page that stands open', async () => {
  const buyer = await open();
  const before = (await buyer.orders()).length;
  const first = await buyer.order(credits);
  expect(await buyer.order(credits)).toEqual(first);
  // The key is that of the first order but the item is another, so neither the old order nor a new
  // one is given.
  expect((await buyer.order(month)).code).toBe('checkout_conflict');

  const second = await buyer.order(month, 'app-0002');
  expect(await pay(first.url)).toContain('已经关闭');
  // The second purchase has closed the first order, and its key does not open it again.
  expect((await buyer.order(credits)).code).toBe('order_state');
  await pay(second.url);
  // Paying twice must change nothing: the list below has to hold just one paid order.
  await pay(second.url);
  expect(await pay(second.url, 'cancel')).toContain('已经付款');
  expect(await buyer.order(month, 'app-0002')).toMatchObject({ order: { status: 'PAID', amount: 3000 } });
  const statuses = (await buyer.orders()).map(({ status }) => status);
  // Newest first, so the orders that the account had at the start are at the end and are cut off.
  // This needs at least one of them, since `slice(0, -0)` would give an empty list.
  expect(statuses.slice(0, -before)).toEqual(['PAID', 'CANCELLED']);
  // Another account gets no status for this order.
  expect(await (await open(endingMember)).statusOf(second.id)).toBeUndefined();
});

test('an order that is still being made is not made a second time', async () => {
  const buyer = await open();
  // The delay holds the first request at the `wait` in `create`, after its mark is set, so that
  // the second one surely meets the mark.
  service.faults.push({ kind: 'slow', path: '/api/app/v1/billing/orders', ms: 300, times: 1 });
  const answers = await Promise.all([buyer.order(credits), buyer.order(credits)]);
  // Either request may come first. `sort` puts undefined last, which makes the expected order
  // certain.
  expect(answers.map(({ code }) => code).sort()).toEqual(['checkout_conflict', undefined]);
  const made = answers.find(({ id }) => id);
  // The mark is gone by now, so the same key leads to the order that was made.
  expect((await buyer.order(credits)).id).toBe(made?.id);
});

test.each<[string, Json, string]>([
  ['rules of before', { terms: '2020.01' }, 'terms_changed'],
  ['rules not agreed to', { agreed: false }, 'bad_request'],
  ['a method that is closed', { provider: 'unionpay' }, 'bad_request'],
  ['a tier without a price', { tier: 0 }, 'bad_request'],
])('an order with %s is refused', async (_, change, code) => {
  const buyer = await open();
  // Each row replaces one field of a body that would otherwise be accepted, so the refusal is due
  // to that field alone.
  const body = { ...credits, provider: 'wechat', idempotency: 'app-0001', terms: termsVersion, agreed: true };
  const { json } = await buyer.post('/api/app/v1/billing/orders', { ...body, ...change });
  expect(json.code).toBe(code);
});

test('a payment that is told late counts everywhere from that moment on', async () => {
  const buyer = await open(demo);
  const { id, url } = await buyer.order(month);
  // Three replies that each tell whether somebody is a member: the overview, the account and the
  // navigation, where the library is unlocked.
  const state = async () => {
    const { entries } = await buyer.get('/api/app/v1/nav');
    const { vip_bar } = await buyer.get('/api/billing/account');
    const isLibraryOpen = (entries as Json[]).some(({ key, locked }) => key === 'library' && !locked);
    return [(await buyer.overview()).membership.is_vip, (vip_bar as Json).vip, isLibraryOpen];
  };
  expect(await pay(url, 'late')).toContain('正在确认');
  expect(await buyer.statusOf(id)).toBe('PENDING');
  // An order merely left open would be closed by a new one; one whose payment is being confirmed
  // blocks it instead.
  expect((await buyer.order(credits, 'app-0002')).code).toBe('payment_under_way');
  expect(await state()).toEqual([false, false, false]);
  // `pass` counts in minutes, so this is six seconds.
  service.pass(0.1);
  // Asked before the order's status is synced, so the payment has to count without that call.
  expect(await state()).toEqual([true, true, true]);
  expect(await buyer.statusOf(id)).toBe('PAID');
  // A few seconds of the 30 days may be gone, but the rest is rounded up.
  expect((await buyer.overview()).membership.remaining_days).toBe(30);
});

test('nobody pays for an order of half an hour ago', async () => {
  const buyer = await open();
  const { id, url } = await buyer.order(credits);
  service.pass(31);
  expect(await pay(url)).toContain('已经超时');
  expect(await buyer.statusOf(id)).toBe('EXPIRED');
});

test('a contract renews the membership month by month until it is cancelled', async () => {
  const buyer = await open();
  await pay((await buyer.order(monthly)).url);
  // Signs in anew at each call, as the clock moves by weeks between them.
  const contract = async () => (await open()).get('/api/billing/auto-renew');
  const { period_end: charge } = await contract();
  expect((await buyer.order(month, 'app-0002')).code).toBe('auto_renew_running');

  // The reply has named the moment at which the charge begins.
  service.clock.now = new Date((Number(charge) - 60) * 1000);
  // One minute before the named moment nothing is being charged yet. The hour that follows leads
  // to 59 minutes after it.
  expect(await contract()).toMatchObject({ charging: false });
  service.pass(60);
  const later = await open();
  expect(await contract()).toMatchObject({ status: 'ACTIVE', charging: true, can_refund: false });
  // The charge has begun before the cancellation.
  await later.post('/api/billing/auto-renew/cancel', { confirmed: true });
  // Sent twice on purpose: a repeated cancellation must leave the same state.
  await later.post('/api/billing/auto-renew/cancel', { confirmed: true });
  // Cancelling does not stop a charge that has begun, so this month is still paid for and added.
  expect(await contract()).toMatchObject({ status: 'CANCELLED', charging: true });
  service.pass(24 * 60);
  expect(await contract()).toMatchObject({ status: 'ENDED', charging: false });
  const after = await open();
  // `period_end` is in seconds, and so is this sum. It is 31 days and not 30: a month of 30 days,
  // added to an end that lies one day after the charge begins, gives this moment.
  const month2 = Number(charge) + 31 * 24 * 3600;
  expect((await after.overview()).membership).toMatchObject({ is_vip: true, expires: month2 });
  const renewals = (await after.orders()).filter(({ kind }) => kind === 'VIP_RENEWAL');
  // An array must match in length too, so this also proves that there was no second renewal.
  expect(renewals).toMatchObject([{ status: 'PAID', amount: 2500, extended: true }]);

  // The clock now stands a day and 59 minutes past the charge; 31 more days lead beyond the new
  // end.
  service.pass(31 * 24 * 60);
  expect((await (await open()).overview()).membership.is_vip).toBe(false);
});

test('a month that was paid in a way that signs nothing is not called a renewing one', async () => {
  const buyer = await open();
  // The plan is the renewing one, but this provider signs no contract. `planText` therefore names
  // the days instead of the plan.
  await pay((await buyer.order(monthly, 'app-0001', 'alipay')).url);
  expect((await buyer.overview()).membership).toMatchObject({ plan_label: '单次 30 天', auto_renew: false });
});

test('who has a contract at a former price is told that the membership ends, but buys none beside it', async () => {
  // Brings the end within the seven days in which `renewal_due` can be set.
  service.pass(5 * 24 * 60);
  const member = await open(oldPrice);
  const { membership } = await member.overview();
  expect(membership).toMatchObject({ renewal_due: true, auto_renew: true, action: '管理会员' });
  expect(membership.renewal_due_text).toContain('请先取消自动续费');
  expect(await member.get('/api/billing/account')).toHaveProperty('vip_renewal');
  expect((await member.order(month)).code).toBe('auto_renew_running');
});

test('who asks for the deletion of the account is charged for no further month', async () => {
  const buyer = await open();
  await pay((await buyer.order(monthly)).url);
  // Day 20 of 30, and the 14 days below lead to day 34. A contract still running would have been
  // charged in between.
  service.pass(20 * 24 * 60);
  const path = '/api/app/v1/settings/deletion';
  await (await open()).post(path, { password: 'tavlo-demo-2026', confirm: true });
  service.pass(14 * 24 * 60);
  const after = await open();
  // Taking back the deletion keeps the account but does not revive the contract, as the subtitle
  // shows.
  await after.post(`${path}/cancel`);
  expect((await after.orders()).filter(({ kind }) => kind === 'VIP_RENEWAL')).toEqual([]);
  expect((await after.overview()).membership.subtitle).toContain('自动续费已取消');
});

test('a refund ends contract and membership at once, and goes out once', async () => {
  const member = await open(renewing);
  const refund = () => member.post('/api/billing/auto-renew/refund', { confirmed: true });
  expect(await member.get('/api/billing/auto-renew')).toMatchObject({ status: 'ACTIVE', can_refund: true });
  expect((await refund()).json).toMatchObject({ status: 'ENDED', can_refund: false });
  // The second attempt is refused, and the list below holds one refunded order, so the money has
  // not gone out twice.
  expect((await refund()).json.code).toBe('not_refundable');
  const { membership } = await member.overview();
  expect(membership).toMatchObject({ is_vip: false, auto_renew: false });
  const refunded = (await member.orders()).filter((one) => one.refunded);
  expect(refunded).toMatchObject([{ refunded: 2500, membership_revoked: true, status: 'REFUNDED' }]);
});

test.each([
  ['bought after it', [monthly, 'refund', quarter], '三个月'],
  ['bought before it', [quarter, monthly, 'refund'], '三个月'],
])('a membership that was %s is not told as refunded with a contract', async (_, steps, plan_label) => {
  const buyer = await open();
  // An object is a purchase and a string a refund. The index gives each purchase its own key; with
  // a shared one the second would be refused.
  for (const [index, step] of steps.entries()) {
    if (typeof step === 'string') await buyer.post('/api/billing/auto-renew/refund', { confirmed: true });
    else await pay((await buyer.order(step, `app-000${index}`)).url);
  }
  const { membership } = await buyer.overview();
  expect(membership).toMatchObject({ is_vip: true, plan_label, subtitle: '会员权益正在生效' });
  const contract = await buyer.get('/api/billing/auto-renew');
  // The refund takes back only the month bought with the contract. The quarter goes on, so no text
  // about the ended contract may reach the membership's subtitle.
  expect(contract).toMatchObject({ status: 'ENDED', termination_text: '' });
});

test('the sample accounts are what their records say', async () => {
  expect((await (await open(endingMember)).overview()).membership).toMatchObject({
    ...{ is_vip: true, remaining_days: 5, renewal_due: true, plan_label: '一个月' },
  });
  expect(await (await open(charging)).get('/api/billing/auto-renew')).toMatchObject({ charging: true });
  expect(await (await open(oldPrice)).get('/api/billing/auto-renew')).toMatchObject({
    ...{ price_changed: true, contract_amount: 1990, amount: 2500 },
  });
  for (const account of [demo, '13800138009', '13800138010', '13800138011', renewing]) {
    const { get, orders, overview } = await open(account);
    const { labels, credits: shown } = await overview();
    const { kinds, states, tones } = labels as Record<string, Json>;
    const pages: Json[] = [];
    // Starts with an empty cursor and ends when a reply names no next one. All pages are needed,
    // as the sum below is only right over the whole ledger.
    for (let before: unknown = ''; before !== undefined; ) {
      const { items, next_cursor } = await get(`/api/billing/records/ledger?before=${before}`);
      pages.push(...(items as Json[]));
      before = next_cursor;
    }
    const sum = pages.reduce((total, one) => total + Number(one.available_delta), 0);
    // The balance shown must equal the sum of all changes in the ledger, so sample data that
    // alters one without the other fails here.
    expect((shown as Json).available).toBe(sum);
    const bought = await orders();
    const tasks = (await get('/api/billing/records/tasks')).items as Json[];
    for (const { kind } of [...bought, ...pages]) expect(kinds).toHaveProperty(String(kind));
    // Orders and tasks share one table of states, so a new state of either needs both a label and
    // a tone.
    for (const state of [...bought.map(({ status }) => status), ...tasks.map((one) => one.state)]) {
      expect(states).toHaveProperty(String(state));
      expect(tones).toHaveProperty(String(state));
    }
  }
});

test('the web page says the same, and ends a contract', async () => {
  const member = await open(oldPrice);
  const { code } = (await member.post('/api/app/v1/auth/web-session')).json;
  const entry = await service.call('GET', `/app/session?code=${code}`);
  // Only the name and value before the first semicolon go back to the service; the rest are the
  // cookie's attributes.
  const headers = { cookie: String(entry.headers.get('set-cookie')).split(';')[0] ?? '' };
  const page = async () => (await service.call('GET', '/billing/auto-renew', { headers })).text;
  // The former price of the contract, 1990 in minor units, not the present 2500.
  expect(await page()).toContain('¥19.90');
  const body = new FormData();
  body.set('action', 'cancel');
  await service.call('POST', '/billing/auto-renew', { headers, body });
  expect(await page()).toContain('自动续费已取消');
  // Cancelled on the web page, but read back through the app's session: both must see the same
  // contract.
  expect(await member.get('/api/billing/auto-renew')).toMatchObject({ status: 'CANCELLED' });
});
