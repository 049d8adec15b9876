/*
 * Runs the event page's state against a fake service and checks the day filter, ticking, status
 * changes, archiving and the times of day. The service's answers live in objects that a test
 * alters between loads, as another phone would; the page sees this only when it fetches again.
 * Messages and questions are caught by mocks and kept for the assertions.
 */
import { expect, test, vi } from 'vitest';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { readListedOrder } from '../common/listed-order.ts';
import { BookingEventPageState, timeOfDayBucket } from './event-page-state.ts';

/**
 * Mock factories are lifted above the imports, so what they use must be hoisted as well or it
 * would not exist yet.
 */
const said = vi.hoisted((): string[] => []);
const user = vi.hoisted(() => ({ asked: {} }));
vi.mock('../../ui/layers/dialogs.tsx', () => ({
  // The answer is no each time, so a test can read the question but cannot get past it.
  showConfirmDialog: async (question: object) => {
    user.asked = question;
    return false;
  },
}));
vi.mock('../../ui/layers/messages.tsx', () => ({
  // Empty texts are skipped, so the last entry is the last message with words in it.
  showSnackMessage: (text: string) => void (text && said.push(text)),
}));

const order = (booking_id: number, date: string | null) => ({ booking_id, date });
const twoDays = ['2026-05-02', '2026-05-03'];

/**
 * GET serves the event and the given array as they are at that moment. Other requests are told
 * apart by their body: archived rebuilds the event from its first form, which undoes dates a test
 * has set, while ids are echoed back.
 */
async function openEvent(bookings: JsonObject[]) {
  const event = { event_id: 4, dates: twoDays, archived_at: null as string | null };
  const service = { event, status: 200, skipped: [] as number[] };
  const { app, phone, session } = await testApp(({ method, json }) => {
    if (method === 'GET') return { json: { ok: true, event: service.event, bookings } };
    const { ids, archived } = json as { ids?: number[]; archived?: boolean };
    if (archived !== undefined) service.event = { ...event, archived_at: archived ? '2026-05-01' : null };
    return { status: service.status, json: { ok: true, updated: ids, skipped: service.skipped } };
  });
  // Each call makes a new page on the same app, so whatever survives between two pages is kept
  // outside the page state.
  const open = async () => {
    const page = new BookingEventPageState(app, 4);
    await page.load();
    return page;
  };
  return { service, phone, session, open };
}

const shownIds = (page: BookingEventPageState) => page.shownOrders.value.map(({ id }) => id);

test('the day is remembered for the session, and never hides orders once it is no longer offered', async () => {
  const { open, service, session } = await openEvent([order(1, twoDays[0]!), order(2, null)]);
  const page = await open();
  expect(page.filterOptions.value.map(([value]) => value)).toEqual(['all', ...twoDays, 'none']);
  page.setDayFilter('none');
  expect(shownIds(page)).toEqual([2]);
  const again = await open();
  expect(again.dayFilter.value).toBe('none');

  // With one day left only "all" is offered, so the remembered "none" no longer applies and both
  // orders show.
  service.event = { ...service.event, dates: [twoDays[0]!] };
  await again.load();
  expect([again.filterOptions.value.length, again.dayFilter.value]).toEqual([1, 'all']);
  expect(shownIds(again)).toEqual([1, 2]);
  // With two days and an undated order, "none" is on offer again below, so getting "all" proves
  // that the choice itself was forgotten.
  session.value++;
  service.event = { ...service.event, dates: twoDays };
  expect((await open()).dayFilter.value).toBe('all');
});

test('a chosen day is that of a new order; all days together are told apart', async () => {
  const { open, service } = await openEvent([order(1, twoDays[0]!)]);
  const page = await open();
  expect([page.newOrderRoute.value, page.mixesDays.value]).toEqual(['/mini-apps/bookings/new?event=4', true]);
  page.setDayFilter(twoDays[1]!);
  expect([page.newOrderRoute.value, page.mixesDays.value]).toEqual([
    '/mini-apps/bookings/new?event=4&date=2026-05-03',
    false,
  ]);
  // The chosen second day is gone, so the filter falls back to "all"; the result is false because
  // the one order lies on the one day left.
  service.event = { ...service.event, dates: [twoDays[0]!] };
  await page.load();
  expect(page.mixesDays.value).toBe(false);
});

test('ticked orders take a status together; a failure leaves them ticked', async () => {
  const { open, service, phone } = await openEvent([order(1, null), order(2, null)]);
  const page = await open();
  page.toggleBulkMode();
  page.setOrderSelected(readListedOrder(order(1, null)), true);
  page.setOrderSelected(readListedOrder(order(2, null)), true);
  page.setOrderSelected(readListedOrder(order(1, null)), false);
  // This status is for changes only. GET still answers, so it is the change itself that fails.
  service.status = 500;
  await page.setStatusForSelection(3);
  expect([page.bulkMode.value, [...page.selectedIds.value]]).toEqual([true, [2]]);
  service.status = 200;
  await page.setStatusForSelection(3);
  expect([page.bulkMode.value, page.selectedIds.value.size]).toEqual([false, 0]);
  expect(phone.requests.findLast(({ method }) => method === 'POST')?.json).toEqual({ ids: [2], status: 3 });
});

test('an order whose status the other phone has changed since it was ticked keeps it', async () => {
  const bookings = [1, 2, 3, 4].map((booking_id) => ({ booking_id, status: 1 }));
  const { open, phone } = await openEvent(bookings);
  const page = await open();
  page.toggleBulkMode();
  for (const one of bookings) page.setOrderSelected(readListedOrder(one), true);
  // The other phone cancels one order, sets one to shot, and deletes one.
  bookings[1]!.status = 8;
  bookings[2]!.status = 2;
  bookings.pop();
  // Loading does not touch the ticks: all four still carry status 1 from when they were ticked.
  await page.load();
  await page.setStatusForSelection(2);
  // Order 1 still has status 1 and order 3 already has the wanted 2, so both are sent. Order 2 now
  // has 8 and order 4 is gone, which makes the 2 left out of 4.
  expect(phone.requests.findLast(({ method }) => method === 'POST')?.json).toEqual({
    ids: [1, 3],
    status: 2,
  });
  expect(said.at(-1)).toBe('已改 2 单；2 单状态刚有变化，没有改');
});

test('orders are cancelled after a question that counts those out of sight too', async () => {
  const dated = twoDays.map((date, index) => ({ booking_id: index + 1, status: 1, date }));
  const { open, phone } = await openEvent(dated);
  const page = await open();
  page.toggleBulkMode();
  for (const one of dated) page.setOrderSelected(readListedOrder(one), true);
  // Order 2 is now hidden but stays ticked, hence 2 orders in the question and 1 out of sight.
  page.setDayFilter(twoDays[0]!);
  await page.setStatusForSelection(8);
  expect(user.asked).toMatchObject({
    message: '把选中的 2 单改为“取消”？其中 1 单不在当前显示的日期里。',
    confirmLabel: '取消 2 单',
  });
  expect(phone.requests.some(({ method }) => method === 'POST')).toBe(false);
});

test('archiving follows what the event is now', async () => {
  const { open, phone } = await openEvent([]);
  const page = await open();
  await page.toggleArchive();
  // The toggle sends the opposite of the loaded state, so the second one must see the archived
  // event first.
  await page.load();
  await page.toggleArchive();
  const sent = phone.requests.filter(({ method }) => method === 'POST').map(({ json }) => json);
  expect(sent).toEqual([{ archived: true }, { archived: false }]);
});

test('orders fall into times of the day', () => {
  // The first two characters are read as the hour. "xx" and "9:" are no numbers and count as 0, so
  // they fall in the morning; texts shorter than two characters have no time.
  const starts = ['09:30', '11:59', '12:00', '17:59', '18:00', 'xx:00', '9:30', '9', '', null];
  expect(starts.map((start_time) => timeOfDayBucket(readListedOrder({ start_time })))).toEqual([
    ...['am', 'am', 'pm', 'pm', 'eve', 'am', 'am', 'none', 'none', 'none'],
  ]);
});
