/*
 * Guards that all screens agree about one ledger. expectAgreement gathers the orders from the home
 * list, the events and the archive, works out each figure anew from them and compares it with what
 * the other screens report. The main test calls it again after each round of changes, so a figure
 * that misses a change shows up right there. The remaining tests cover restarts, separate users
 * and the size of the large ledger.
 */
import { afterEach, expect, test } from 'vitest';
import type { Order } from './ledger-records.ts';
import { newcomer, type OpenLedger, openLedger, today } from './test-ledger.ts';

/**
 * Each test opens its own and assigns it here, because afterEach closes whatever this holds last.
 */
let ledger: OpenLedger;
afterEach(() => ledger.close());

const sum = (numbers: number[]) => numbers.reduce((total, one) => total + one, 0);
/**
 * Has to span all dated orders of the ledgers tested, since the calendar is compared with the full
 * list.
 */
const year = 'start=2026-02-01&end=2027-02-28';

/** Reads every screen and compares what it shows with the orders themselves. */
async function expectAgreement(): Promise<Order[]> {
  const { get } = ledger;
  const home = await get(`home?today=${today}`);
  const { events: archived } = await get('archived');
  expect(home.archived_count).toBe(archived.length);
  // Complete only while no single order lies more than a year back, as the home list leaves those
  // out.
  const orders: Order[] = [...home.standalone];
  for (const { event_id, stats } of [...home.events, ...archived]) {
    const { event, bookings } = await get(`events/${event_id}?today=${today}`);
    // Status 8 is the one that the stats leave out as cancelled.
    const live = bookings.filter((order: Order) => order.status !== 8);
    expect(stats).toEqual({
      count: live.length,
      photos: sum(live.map((order: Order) => order.photo_count)),
      shot: live.filter((order: Order) => order.status > 1).length,
      delivered: live.filter((order: Order) => order.status === 4).length,
    });
    expect(event.stats).toEqual(stats);
    orders.push(...bookings);
  }
  const live = orders.filter((order) => order.status !== 8);

  const money = await get('money');
  // Money received counts even for a cancelled order, while pending below looks at live ones only.
  // A cancelled order with its deposit of 5000 paid and a balance of 15000 open adds 5000 here and
  // nothing there.
  const received = sum(
    orders.map(
      (order) => (order.deposit_received ? order.deposit : 0) + (order.balance_received ? order.balance : 0),
    ),
  );
  const pending = sum(
    live.map(
      (order) => (order.deposit_received ? 0 : order.deposit) + (order.balance_received ? 0 : order.balance),
    ),
  );
  const spent = sum(money.expenses.map((expense: { amount: number }) => expense.amount));
  expect(money.total).toMatchObject({ received, pending, expense: spent, net: received - spent });
  expect(money.total.income).toBe(money.total.received + money.total.pending);
  for (const key of ['income', 'received', 'pending', 'expense', 'net']) {
    // No amount may be missing from the months or fall into two of them.
    expect(sum(money.months.map((month: Record<string, number>) => month[key]))).toBe(money.total[key]);
  }

  const calendar = await get(`calendar?${year}`);
  // Without a comparator the ids sort as text, which is enough because both sides are sorted
  // alike.
  const idsOf = (list: Order[]) => list.map((order) => order.booking_id).sort();
  // The calendar shows cancelled orders too, but the dues below leave them out together with
  // delivered ones.
  expect(idsOf(calendar.bookings)).toEqual(idsOf(orders.filter((order) => order.date !== null)));
  const due = live.filter(
    (order) => order.status !== 4 && order.date !== null && order.deliver_days !== null,
  );
  expect(calendar.dues.flatMap((one: { booking_ids: number[] }) => one.booking_ids).sort()).toEqual(
    idsOf(due),
  );

  // Availability counts live orders from today on, today included.
  const { counts } = await get(`/api/availability?today=${today}`);
  expect(sum(Object.values(counts))).toBe(
    live.filter((order) => order.date !== null && order.date >= today).length,
  );

  const tasks = await get(`/api/app/v1/bookings/tasks?today=${today}`);
  // Status 2 is split by needs_retouch, so an order stands under either retouch or deliver and not
  // under both.
  expect(tasks.counts).toMatchObject({
    shoot: orders.filter((order) => order.status === 1 && order.date !== null && order.date <= today).length,
    retouch: orders.filter((order) => order.status === 2 && order.needs_retouch).length,
    deliver: orders.filter((order) => order.status === 3 || (order.status === 2 && !order.needs_retouch))
      .length,
    balance: live.filter((order) => order.status > 1 && order.balance > 0 && !order.balance_received).length,
  });
  const { clients } = await get('clients?q=');
  // Compared as sets, so the order of the names does not matter; empty names are dropped.
  expect(new Set(clients)).toEqual(new Set(orders.map((order) => order.client_cn).filter(Boolean)));
  return orders;
}

test('every screen tells of the same ledger, whatever is changed', async () => {
  ledger = await openLedger();
  const { post, put, remove, addEvent, addOrder } = ledger;
  await expectAgreement();

  const event_id = await addEvent({ title: '新漫展', start_date: '2026-11-13', end_date: '2026-11-15' });
  // Deposit and balance add up to the total, and the paid deposit against the open balance gives
  // both received and pending something to count.
  const paid = {
    price_total: 20_000,
    deposit: 5000,
    balance: 15_000,
    deposit_received: true,
    photo_count: 4,
  };
  const first = await addOrder({
    event_id,
    date: '2026-11-13',
    client_cn: '新客人',
    deliver_days: 7,
    ...paid,
  });
  const second = await addOrder({
    event_id,
    date: today,
    client_cn: '另一位',
    needs_retouch: false,
    ...paid,
  });
  await addOrder({ date: null, client_cn: '没定日子', ...paid });
  await post('expenses', { event_id, category: 1, amount: 3600, date: '2026-11-13', note: '打车' });
  await expectAgreement();

  const ids = [first.booking_id, second.booking_id];
  // A bulk change reports the orders it left alone instead of failing as a whole.
  expect(await post('orders/status', { ids, status: 3 })).toMatchObject({
    updated: [first.booking_id],
    skipped: [second.booking_id],
  });
  // Cancelling and archiving come before the check so that it meets both at once: a cancelled
  // order inside an archived event.
  await put(`orders/${second.booking_id}`, { status: 8 });
  await post(`events/${event_id}/archive`, { archived: true });
  await expectAgreement();

  await remove(`events/${event_id}`);
  await remove(`orders/${first.booking_id}`);
  const left = await expectAgreement();
  // The order outlives its event and stands alone from now on.
  expect((await ledger.get(`orders/${second.booking_id}`)).booking).toMatchObject({
    event_id: null,
    kind: 'shoot',
  });

  // The word must match in full; its first character alone is refused.
  expect((await post('clear', { confirm: '清' })).status).toBe(400);
  const { cleared } = await post('clear', { confirm: '清空' });
  expect(cleared).toMatchObject({ bookings: left.length });
  expect(await expectAgreement()).toEqual([]);
});

test('data survive a restart, and each user has a ledger of his own', async () => {
  const first = await openLedger();
  const order = await first.addOrder({ client_cn: '留下来的' });
  const { dataFolder } = first.service;
  // The first service has to close before another opens the same folder, and must leave the data
  // there.
  await first.service.close({ keepData: true });

  ledger = await openLedger(undefined, { dataFolder });
  expect((await ledger.get(`orders/${order.booking_id}`)).booking.client_cn).toBe('留下来的');
  const other = await openLedger(newcomer, { dataFolder });
  expect((await other.get(`orders/${order.booking_id}`)).status).toBe(404);
  expect(await other.get('home')).toMatchObject({ events: [], standalone: [], archived_count: 0 });
  // The folder is still in use by the ledger that afterEach closes, so it must not go yet.
  await other.service.close({ keepData: true });
});

test('a large ledger has 2,000 entries in its year', async () => {
  ledger = await openLedger(undefined, { switches: { large_ledger: true } });
  const { bookings, todos } = await ledger.get('calendar?start=2026-05-01&end=2027-05-31');
  const { expenses } = await ledger.get('money');
  // The bound lies below 2,000 because the sample entries in that number need not all fall within
  // these dates.
  expect(bookings.length + todos.length + expenses.length).toBeGreaterThan(1950);
});
