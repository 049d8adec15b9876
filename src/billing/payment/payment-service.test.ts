/*
 * Runs the payment service against a simulated shop and checks that a purchase is ordered once,
 * paid once and reported correctly. A test opens one or more windows, taps through the service's
 * methods, and changes the shop's orders, membership or queued faults in between. Requests go from
 * a window's API to the shop, which acts on them before it decides what to reply. Windows that
 * share a storage stand for one phone, and a window with a storage of its own stands for another.
 * Shop and storage are replaced before each test, so order ids start from 1 again.
 */
import { signal } from '@preact/signals';
import { beforeEach, expect, test } from 'vitest';
import { type TestAnswer, type TestService, TestStorage } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { BillingApi } from '../billing-api.ts';
import { BillingDocuments } from '../billing-documents.ts';
import { BillingMessage } from '../billing-message.ts';
import { unknownResult } from './order-desk.ts';
import { type Offer, PaymentService, type PaymentSheets } from './payment-service.ts';

/**
 * `body` is the order request as it was sent, so tests can look up its idempotency key, plan or
 * provider.
 */
interface ShopOrder {
  readonly id: string;
  readonly body: JsonObject;
  status: string;
}

/** A service that sells: it keeps its orders, and may lose or delay answers. */
class Shop {
  readonly orders: ShopOrder[] = [];
  /**
   * Replies that replace the real ones to the next requests of each kind, which are carried out all the same.
   */
  readonly faults: Record<string, TestAnswer[]> = {};
  payUrl = 'https://pay.example/';
  /**
   * Charged for every order, whatever was asked for. It equals the price of both offers below, so
   * a test has to change it to make the prices differ.
   */
  price = 600;
  membership: JsonObject = {};
  contract: JsonObject = {};

  readonly answer: TestService = ({ url, json }) => {
    // The request takes effect before a fault is looked up: with `lost` queued, the order exists
    // in the shop although the phone hears nothing. Each fault serves one request, after which
    // real replies resume.
    const [kind, answer] = this.#carryOut(url.pathname, json as JsonObject);
    return this.faults[kind]?.shift() ?? { json: { ok: true, ...answer } };
  };

  #carryOut(path: string, body: JsonObject): [string, JsonObject] {
    if (path === '/api/app/v1/billing/overview')
      return ['overview', { membership: this.membership, labels: { states: { EXPIRED: '已超时' } } }];
    if (path === '/api/billing/records/orders') {
      // The items carry no id, so the search in the records has to go by kind, provider, amount
      // and time. `created` is in seconds and lies far ahead, so it passes the age check.
      const items = this.orders.map(({ body: { kind, provider }, status }) => ({
        ...{ kind, provider, status, amount: this.price, created: 4e9 },
      }));
      // Newest first, because the search takes the first match. `map` has made a new array, so
      // reversing it leaves `orders` as it was.
      return ['records', { items: items.reverse() }];
    }
    if (path === '/api/app/v1/billing/orders') {
      // A repeated key finds the order already made. This is what lets a retry after a lost reply
      // lead to the same order.
      const known = this.orders.find((one) => one.body.idempotency === body.idempotency);
      const order = known ?? { id: String(this.orders.length + 1), body, status: 'PENDING' };
      if (!known) {
        // A new order cancels those still pending, so an earlier pay page is dead once something
        // else has been ordered, on whichever phone.
        for (const one of this.orders) if (one.status === 'PENDING') one.status = 'CANCELLED';
        this.orders.push(order);
      }
      const { id, status } = order;
      const type = body.provider === 'simulator' ? 'simulator' : 'redirect';
      return [
        'order',
        { order: { id, status, amount: this.price }, pay: { type, url: `${this.payUrl}${id}` } },
      ];
    }
    // The slash after the id keeps order 1 from matching the path of order 10.
    const order = this.orders.find(({ id }) => path.startsWith(`/api/billing/orders/${id}/`));
    if (!order) return ['other', path === '/api/billing/auto-renew' ? this.contract : {}];
    if (path.endsWith('/simulate')) order.status = String(body.state);
    return ['sync', { status: order.status }];
  }

  /** Pays the newest order, which is one for a membership. */
  payMembership(): void {
    this.orders.at(-1)!.status = 'PAID';
    // `expires` follows the number of orders, so a membership paid after a further order differs
    // from the one before.
    this.membership = { is_vip: true, expires: this.orders.length };
  }
}

const lost: TestAnswer = { fault: 'socket' };
/**
 * The code doubles as the message, so a test can recognise the refusal in the text that the user
 * sees.
 */
const refused = (code: string): TestAnswer => ({ status: 409, json: { ok: false, code, message: code } });

/**
 * `tier` has to equal the shop's price, since the search in the records compares it with an
 * order's amount.
 */
const credits: Offer = {
  purchase: { kind: 'AI_TOPUP', provider: 'wechat', terms: '1', tier: 600 },
  label: '60 积分',
  price: 600,
};
/**
 * Having a `plan` makes the order desk compare the buyer's membership before it orders; credits
 * skip that check.
 */
const month: Offer = {
  purchase: { kind: 'VIP', provider: 'wechat', terms: '1', plan: 'month' },
  label: '一个月',
  price: 600,
};

let shop: Shop;
let storage: TestStorage;
/** While this is pending, no wait between two tries ends. */
let pause: Promise<void> | undefined;

/** A window of the app, or the app after a restart: what the phone keeps is the same. */
async function openWindow(secureStorage = storage) {
  const { app, phone: own } = await testApp(shop.answer);
  Object.assign(own.deps, { secureStorage });
  const opened: string[] = [];
  const browser = { opensPages: true };
  const sheet = { isOpen: false, result: 'PAID' as string | undefined, acceptsPrice: true };
  const sheets: PaymentSheets = {
    showWaiting: () => {
      sheet.isOpen = true;
      return () => {
        sheet.isOpen = false;
      };
    },
    chooseTestResult: async () => sheet.result,
    acceptsPrice: async () => sheet.acceptsPrice,
  };
  const api = new BillingApi(app.api);
  const documents = new BillingDocuments(api, () => false);
  const message = new BillingMessage(app.deps.lifecycle);
  const leave = message.addPlace();
  const waits: number[] = [];
  const paying = {
    ...app,
    account: signal({ uid: 7, displayName: '', handle: '' }),
    // `push` gives the new length, so an opened page is recorded and reported as true. A browser
    // that opens nothing records nothing and reports false.
    openExternalUri: async ({ href }: URL) => browser.opensPages && opened.push(href) > 0,
  };
  const payments = new PaymentService({
    ...{ app: paying, api, documents, message, sheets },
    // Notes the length of each wait and ends it at once, unless a test has set `pause`.
    wait: async (ms) => {
      waits.push(ms);
      await pause;
    },
  });
  const paid: boolean[] = [];
  // One entry for each payment that has ended: true if it was paid, false for another end.
  payments.ended.listen((result) => paid.push(result === 'paid'));
  // Plays the return to the app, then waits until the check that this starts is over.
  const comeBack = async () => {
    for (const listener of own.resumed) listener();
    await settled(() => !payments.isChecking.value);
  };
  const { account } = paying;
  const { tokens } = app.api;
  return {
    account,
    browser,
    documents,
    payments,
    opened,
    sheet,
    text: message.text,
    tokens,
    waits,
    paid,
    comeBack,
    own,
    leave,
  };
}

/** Waits until all pending work is done. */
async function settled(isQuiet: () => boolean) {
  // At least three turns pass even if the condition holds at once, as work just begun may not show
  // in it yet. A condition that never comes true keeps this going until the test times out.
  for (let turns = 0; turns < 3 || !isQuiet(); turns++) await new Promise((done) => setTimeout(done));
}

// `openWindow` reads its default storage at each call, so the windows of one test share the
// instance made here.
beforeEach(() => {
  shop = new Shop();
  storage = new TestStorage();
  pause = undefined;
});

test('two quick taps make one order, and the sheet shows before the next tap counts', async () => {
  const { opened, payments, sheet } = await openWindow();
  // Both calls start before either has finished, so the second one arrives while the first is
  // still at work.
  await Promise.all([payments.startCheckout(credits), payments.startCheckout(credits)]);
  expect([shop.orders.length, opened, sheet.isOpen]).toEqual([1, ['https://pay.example/1'], true]);
});

test('an order whose answer was lost is the one that is paid, after a restart too', async () => {
  const before = await openWindow();
  shop.faults.order = [lost];
  // The shop has made order 1 by now. The phone keeps its note, since only a refused order is
  // taken off the list.
  await before.payments.startCheckout(credits);
  expect(before.text.value).toContain('网络');
  const { opened, payments, waits } = await openWindow();
  // The service is still at work on the first request.
  shop.faults.order = [refused('checkout_conflict'), refused('checkout_conflict')];
  await payments.startCheckout(credits);
  expect([shop.orders.length, opened]).toEqual([1, ['https://pay.example/1']]);
  // The repeat is refused twice, with a wait after each refusal, and the third try gets order 1. A
  // first attempt would not wait at all.
  expect(waits).toEqual([2000, 4000]);
});

test('ten minutes after a lost answer the next tap leads to the same order', async () => {
  const { opened, own, payments } = await openWindow();
  shop.faults.order = [lost];
  await payments.startCheckout(credits);
  // Well within the day for which a begun order is kept, so its key is used again.
  own.advance(10 * 60_000);
  await payments.startCheckout(credits);
  expect([shop.orders.length, opened]).toEqual([1, ['https://pay.example/1']]);
});

test.each([
  ['amount', { tier: 1200 }],
  ['way to pay', { provider: 'alipay' }],
])('another %s gets an order of its own, though one stands open', async (_, change) => {
  const { opened, payments } = await openWindow();
  await payments.startCheckout(credits);
  // The first order is asked about and found open, but tier and provider are part of what makes
  // two purchases the same. The second therefore gets a key of its own.
  await payments.startCheckout({ ...credits, purchase: { ...credits.purchase, ...change } });
  expect(shop.orders[1]?.body).toMatchObject(change);
  expect(opened).toEqual(['https://pay.example/1', 'https://pay.example/2']);
});

test('a purchase of another kind never goes by the name of the first', async () => {
  const { payments } = await openWindow();
  shop.faults.order = [lost];
  await payments.startCheckout(credits);
  // The first note has no order id, so there is nothing to ask the service about it, and ordering
  // goes on with a new key.
  await payments.startCheckout(month);
  const keys = shop.orders.map(({ body }) => body.idempotency);
  expect(new Set(keys).size).toBe(2);
});

test('paying again leads to the same page while it stands open, in another window too', async () => {
  const first = await openWindow();
  await first.payments.startCheckout(month);
  const second = await openWindow();
  // The second window finds the note, with its pay address, in the shared storage and opens that
  // address without sending an order.
  await second.payments.startCheckout(month);
  expect([shop.orders.length, second.opened]).toEqual([1, ['https://pay.example/1']]);
  // The contract can't be loaded.
  shop.faults.other = [lost, lost];
  await second.payments.startCheckout(month);
  // The check fails before the note is touched, so the order can still be found by the next tap.
  expect([second.opened.length, second.text.value]).toEqual([1, '暂时无法确认会员状态，请稍后重试。']);
  // A membership has begun since: the open pay page would pay for a second one.
  shop.membership = { is_vip: true, expires: 5 };
  await second.payments.startCheckout(month);
  expect(second.opened).toHaveLength(1);
  expect(second.text.value).toContain('会员状态');
});

type Window = Awaited<ReturnType<typeof openWindow>>;

// Each row has a name, what the first phone does before the other one pays, and optionally what it
// does afterwards. Without the last, it taps to pay for the month.
test.each<[string, (first: Window) => Promise<void>, ((first: Window) => Promise<void>)?]>([
  ['has nothing ordered yet', async () => {}],
  ['is at the pay page', ({ payments }) => payments.startCheckout(month), ({ comeBack }) => comeBack()],
  ['has closed the waiting sheet', ({ payments }) => payments.startCheckout(month)],
  [
    'has chosen another way to pay',
    async ({ payments }) => {
      await payments.startCheckout(month);
      await payments.giveUp();
    },
  ],
  [
    'has heard nothing of the order',
    ({ payments }) => {
      shop.faults.order = [lost];
      return payments.startCheckout(month);
    },
  ],
])('a membership paid on another phone is not paid again on one that %s', async (_, begin, goOn) => {
  const [first, second] = [await openWindow(), await openWindow(new TestStorage())];
  // Loads the membership as it is before the purchase. This is what the buyer has seen and what
  // the later state is compared with.
  await first.documents.load();
  await begin(first);
  // Ordering the year cancels the first phone's pending order, if it has one, so that phone finds
  // its order over and the membership changed.
  await second.payments.startCheckout({ ...month, purchase: { ...month.purchase, plan: 'year' } });
  shop.payMembership();
  const before = [shop.orders.length, first.opened.length];
  // Without `goOn` the optional call gives undefined, and the tap follows instead.
  await (goOn?.(first) ?? first.payments.startCheckout(month));
  expect(first.text.value).toBe('你的会员状态刚有变化，请核对后再付款。');
  expect([shop.orders.length, first.opened.length]).toEqual(before);
  // Another tap orders all the same, as the user now knows.
  await first.payments.startCheckout(month);
  // The last order was for a year, so finding 'month' here proves that a new one was made.
  expect(shop.orders.at(-1)?.body.plan).toBe('month');
});

test('a month that has begun to be charged by itself is not ordered besides', async () => {
  const { documents, payments, text } = await openWindow();
  await documents.load();
  // The charge had begun before the cancellation.
  shop.contract = { status: 'CANCELLED', charging: true };
  // The membership itself is unchanged; the contract alone is enough to count as a change and stop
  // the order.
  await payments.startCheckout(month);
  expect([shop.orders, text.value]).toEqual([[], '你的会员状态刚有变化，请核对后再付款。']);
});

test('no membership is ordered while nobody can tell how it stands; credits are', async () => {
  const { payments, text } = await openWindow();
  shop.faults.overview = Array(4).fill(lost);
  await payments.startCheckout(month);
  expect([shop.orders.length, text.value]).toEqual([0, '暂时无法确认会员状态，请稍后重试。']);
  // A purchase without a plan never asks for the membership, so it goes through.
  await payments.startCheckout(credits);
  expect(shop.orders.length).toBe(1);
});

test.each(['its page open', 'something else ordered since', 'its answer lost'])(
  'a window with %s orders nothing anew once another one has told of the payment',
  async (how) => {
    const [first, second] = [await openWindow(), await openWindow()];
    if (how === 'its answer lost') shop.faults.order = [lost];
    await first.payments.startCheckout(credits);
    // The second window repeats the first one's key and learns the order id. The first window
    // still holds its own note without an id.
    if (how === 'its answer lost') await second.payments.startCheckout(credits);
    if (how === 'something else ordered since') await first.payments.startCheckout(month);
    const { length } = shop.orders;
    shop.orders[0]!.status = 'PAID';
    // The second window tells of the payment. From here on the first window has to rely on the
    // orders it remembers itself.
    await second.payments.checkEarlier();
    expect(second.paid).toEqual([true]);
    shop.faults.sync = [lost];
    if (how === 'its page open') await first.payments.confirmPaid();
    // In the cases without `confirmPaid` the lost answer is still queued and would spoil the next
    // check.
    shop.faults.sync = [];
    // An order with a known id is asked about and found paid. The one whose answer was lost is
    // sent again with its old key, and the shop replies that it is paid.
    await first.payments.startCheckout(credits);
    expect([shop.orders.length, first.paid]).toEqual([length, [true]]);
    // Whoever wants the same once more gets it with the next tap.
    await first.payments.startCheckout(credits);
    expect(shop.orders.length).toBe(length + 1);
  },
);

test('who has chosen another way after paying is told so and pays nothing more', async () => {
  const { opened, paid, payments, sheet, text } = await openWindow();
  await payments.startCheckout(credits);
  await payments.giveUp();
  shop.orders[0]!.status = 'PAID';
  expect(sheet.isOpen).toBe(false);
  // Orders that were given up are asked about too. The first proves paid, which ends the attempt
  // before the new provider is tried.
  await payments.startCheckout({ ...credits, purchase: { ...credits.purchase, provider: 'alipay' } });
  expect([shop.orders.length, opened.length, paid]).toEqual([1, 1, [true]]);
  expect(text.value).toContain('付款成功，权益已到账。');
});

test('an order that gave way to a newer one is not spoken of while that is being paid', async () => {
  const { comeBack, paid, payments, sheet, text } = await openWindow();
  await payments.startCheckout(credits);
  // The sheet is swiped away, and something else bought.
  await payments.startCheckout(month);
  const pending: TestAnswer = { json: { status: 'PENDING' } };
  // The first two status requests get this reply, whichever order they are about, so the payment
  // shows only on a later one.
  shop.faults.sync = [pending, pending];
  shop.orders[1]!.status = 'PAID';
  await comeBack();
  // The shop cancelled order 1 when it made order 2. That end must neither replace the success
  // text nor add an entry to `paid`.
  expect([text.value, sheet.isOpen, paid]).toEqual(['付款成功，权益已到账。', false, [true]]);
  await payments.checkEarlier();
  expect(text.value).toBe('付款成功，权益已到账。');
});

test('a test order that has failed is not told of twice', async () => {
  const { comeBack, payments, sheet, text } = await openWindow();
  sheet.result = 'FAILED';
  await payments.startCheckout({ ...credits, purchase: { ...credits.purchase, provider: 'simulator' } });
  // The checkout may return before the chosen result has been recorded, so the text is waited for.
  await settled(() => text.value !== '');
  await comeBack();
  expect(text.value).toBe('已记录模拟结果。');
});

test('nothing is ordered while the end of an earlier order is not known', async () => {
  const { payments, text } = await openWindow();
  await payments.startCheckout(credits);
  shop.faults.sync = [lost];
  await payments.startCheckout(month);
  // The first order might have been paid, so ordering stops with the warning against paying twice.
  expect([shop.orders.length, text.value]).toEqual([1, unknownResult]);
});

test('whoever comes back hears of a payment that the service learns of late', async () => {
  const { comeBack, paid, payments, sheet, text, waits } = await openWindow();
  await payments.startCheckout(credits);
  // The order is still pending, so the check gives up after three waits and leaves the sheet open.
  await comeBack();
  expect([text.value, waits.length, sheet.isOpen]).toEqual([
    '暂未确认付款结果。如已付款，稍后刷新交易记录即可看到。',
    ...[3, true],
  ]);
  const pending: TestAnswer = { json: { status: 'PENDING' } };
  shop.orders[0]!.status = 'PAID';
  shop.faults.sync = [pending, pending];
  await comeBack();
  expect([text.value, sheet.isOpen, paid]).toEqual(['付款成功，权益已到账。', false, [true]]);
  await comeBack();
  // A payment that has been told of is not reported again on the next return.
  expect(paid).toHaveLength(1);
});

test('a lost answer about a payment never reads as "not paid"', async () => {
  const { payments, text } = await openWindow();
  await payments.startCheckout(credits);
  shop.faults.sync = [lost];
  await payments.confirmPaid();
  expect(text.value).toBe(unknownResult);
  // The queued fault is used up, so this time the shop really answers that the order is pending.
  // Only such an answer may read as not paid yet.
  await payments.confirmPaid();
  expect(text.value).toBe('还没有收到付款结果，请完成付款后稍候。');
});

test('an order that ran out says so once, and the next tap orders anew', async () => {
  const { comeBack, opened, payments, sheet, text } = await openWindow();
  await payments.startCheckout(credits);
  shop.orders[0]!.status = 'EXPIRED';
  await comeBack();
  // The word comes from the state labels in the shop's overview, not from the app.
  expect(text.value).toContain('已超时');
  expect(sheet.isOpen).toBe(false);
  await payments.startCheckout(credits);
  expect([shop.orders.length, opened.length]).toEqual([2, 2]);
});

test('an app that ended while its user paid tells them at the next start', async () => {
  const before = await openWindow();
  await before.payments.startCheckout(credits);
  await before.payments.giveUp();
  before.payments.close();
  shop.orders[0]!.status = 'PAID';
  const { paid, payments, text } = await openWindow();
  await payments.checkEarlier();
  // The text names the purchase by the label that was noted on the phone with the order.
  expect([paid, text.value]).toEqual([[true], '“60 积分”付款成功，权益已到账。']);
});

test('a price that has changed is asked about before anything opens', async () => {
  const { opened, payments, sheet } = await openWindow();
  shop.price = 900;
  sheet.acceptsPrice = false;
  await payments.startCheckout(credits);
  expect(opened).toEqual([]);
  sheet.acceptsPrice = true;
  await payments.startCheckout(credits);
  // The address ends in 2: the order whose price was declined is not taken up again, and the next
  // tap makes a new one.
  expect(opened).toEqual(['https://pay.example/2']);
});

test.each(['http://pay.example/', 'javascript:alert(1)//', ''])('"%s" is no page to pay on', async (url) => {
  const { opened, payments, sheet, text } = await openWindow();
  // The shop appends the order id, so the empty case gives the address '1'. Only https addresses
  // are kept for opening.
  shop.payUrl = url;
  await payments.startCheckout(credits);
  expect([opened, sheet.isOpen]).toEqual([[], false]);
  expect(text.value).toBe('支付渠道暂时无法打开，请稍后在交易记录查看或重试。');
});

// The two flags are what `canOpenPicker` gives and whether the browser opens pages. Either one
// being false keeps the page from opening by itself.
test.each([
  ['long after the tap', false, true],
  ['where the browser opens nothing after a wait', true, false],
])('an answer that comes %s leaves the opening to a button', async (_, canOpenPicker, opensPages) => {
  const { browser, opened, own, payments, sheet, text } = await openWindow();
  Object.assign(own.deps, { canOpenPicker: () => canOpenPicker });
  browser.opensPages = opensPages;
  await payments.startCheckout(credits);
  // The automatic attempt fails silently and leaves the sheet open. Only a failed tap on the
  // button, below, is explained to the user.
  expect([opened, sheet.isOpen, text.value]).toEqual([[], true, '']);
  if (!opensPages) {
    await payments.openPayPage();
    expect(text.value).toBe('没有打开支付页面，请检查是否安装了浏览器后重试。');
  }
  browser.opensPages = true;
  await payments.openPayPage();
  expect([opened, shop.orders.length]).toEqual([['https://pay.example/1'], 1]);
});

test('a closed order that was paid after all is found in the records', async () => {
  const { paid, payments } = await openWindow();
  shop.faults.order = [lost];
  await payments.startCheckout(credits);
  shop.orders[0]!.status = 'PAID';
  // This refusal is not retried. The desk looks in the records instead, finds the order paid and
  // reports that rather than an error.
  shop.faults.order = [refused('order_state')];
  await payments.startCheckout(credits);
  expect([shop.orders.length, paid]).toEqual([1, [true]]);
});

test('a purchase of just before is not taken for one that the service is still at work on', async () => {
  const { comeBack, own, paid, payments, text } = await openWindow();
  await payments.startCheckout(credits);
  shop.orders[0]!.status = 'PAID';
  await comeBack();
  // One lost answer for the new order, then a conflict for each of the four tries of its repeat:
  // three followed by waits and a last one.
  shop.faults.order = [lost, ...Array(4).fill(refused('checkout_conflict'))];
  await payments.startCheckout(credits);
  // The records list only the first purchase.
  const created = own.deps.clock.now() / 1000 - 60;
  // Kind, provider, amount and time all fit the new purchase. What rules this order out is its id,
  // remembered since its answer arrived.
  const before = { id: 1, kind: 'AI_TOPUP', provider: 'wechat', status: 'PAID', amount: 600, created };
  shop.faults.records = [{ json: { items: [before] } }];
  await payments.startCheckout(credits);
  expect([paid, text.value]).toEqual([[true], 'checkout_conflict']);
});

test('who has gone elsewhere while the order was made is not led to pay', async () => {
  const { leave, opened, payments, sheet } = await openWindow();
  // Gives up the place that `openWindow` took for messages. Without it, neither the page nor the
  // sheet may appear.
  leave();
  await payments.startCheckout(credits);
  expect([opened, sheet.isOpen]).toEqual([[], false]);
});

test('who signs out while ordering leaves nothing to the next user of the phone', async () => {
  const { account, payments, tokens, waits } = await openWindow();
  shop.faults.order = [lost];
  await payments.startCheckout(credits);
  // The service is still at work on it.
  shop.faults.order = [refused('checkout_conflict')];
  let goOn = () => {};
  // The executor runs at once, so `goOn` is the real resolver before anything can wait on the
  // promise.
  pause = new Promise((resolve) => {
    goOn = resolve;
  });
  const ordering = payments.startCheckout(credits);
  // The repeat has met its conflict and now hangs in its first wait, so the change of user falls
  // between two tries.
  await settled(() => waits.length === 1);
  await tokens.startSession({ ...(await tokens.read())!, accessToken: 'other' });
  payments.close();
  account.value = { uid: 8, displayName: '', handle: '' };
  // With the old order gone, a late retry would add a new one and show up here. Otherwise the shop
  // would just find the known key.
  shop.orders.length = 0;
  goOn();
  await ordering;
  // The note stays under the first user's key, and nothing is written under that of user 8.
  expect([shop.orders, [...storage.values.keys()]]).toEqual([[], ['payment_7']]);
});

test('a tap while a payment is being told of orders nothing', async () => {
  const { comeBack, paid, payments } = await openWindow();
  await payments.startCheckout(credits);
  shop.orders[0]!.status = 'PAID';
  await Promise.all([comeBack(), payments.startCheckout(credits)]);
  // Only the first entry is checked; what matters is that the tap made no second order.
  expect([shop.orders.length, paid[0]]).toEqual([1, true]);
});

test('a test order ends as it was chosen to', async () => {
  const { paid, payments, sheet, text } = await openWindow();
  const offer = { ...credits, purchase: { ...credits.purchase, provider: 'simulator' } };
  sheet.result = 'FAILED';
  await payments.startCheckout(offer);
  // A failed order counts as ended too, so `paid` gets an entry of false.
  await settled(() => paid.length === 1);
  expect(text.value).toBe('已记录模拟结果。');
  sheet.result = 'PAID';
  await payments.startCheckout(offer);
  await settled(() => paid.length === 2);
  // The first order keeps its status, since a new order cancels only pending ones.
  expect([text.value, shop.orders.map(({ status }) => status)]).toEqual([
    '付款成功，权益已到账。',
    ['FAILED', 'PAID'],
  ]);
});
