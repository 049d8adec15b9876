/*
 * Runs the order editor against a small order book kept in memory, and checks what ends up in the
 * book, in the form and among the stored drafts. openLedger builds the service, a phone and a
 * function that opens editors; a test then bends the service by setting fields of the ledger
 * between its steps. The recurring questions are whether a lost answer leads to a second order,
 * whether typed words survive, and whether two phones overwrite each other. Time is faked, so
 * delayed work runs only when a test advances the clock.
 */
import { signal } from '@preact/signals';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ApiError } from '../../net/api-error.ts';
import { testClient } from '../../net/test-client.ts';
import {
  deferred,
  type TestAnswer,
  type TestPhone,
  type TestService,
} from '../../platform/test-dependencies.ts';
import { noteListed } from '../../state/saving/seen-records.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { JsonObject } from '../../values/json.ts';
import { onLedgerChanged, tellLedgerChanged } from '../common/ledger-news.ts';
import { dayFilterOf } from '../events/day-filters.ts';
import { BookingEditorState, type OrderRoute } from './booking-editor-state.ts';
import type { OrderFields } from './order-record.ts';

/** The answer to "可能已经保存过，仍要新建吗？"; `undefined` when the user gives none. */
const user = vi.hoisted(() => ({ asked: [] as unknown[], adds: undefined as boolean | undefined }));
// Vitest moves this call above the imports, so the object it uses has to come from vi.hoisted.
vi.mock('../../ui/layers/dialogs.tsx', () => ({
  // True means that a further order is wanted, false that the one found is the same, and undefined
  // that the question was left open. The questions are emptied before each test but the answer is
  // not, so a test that expects a question sets its answer first.
  showTwoWayDialog: async (question: unknown) => {
    user.asked.push(question);
    return user.adds;
  },
}));

// The mock keeps its calls, so a test that looks at a message takes the last one.
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: vi.fn() }));

// Drafts are stored and failed loads are repeated after a delay. With faked timers a test decides
// whether that delay has passed.
beforeEach(() => {
  vi.useFakeTimers();
  user.asked = [];
});
afterEach(() => void vi.useRealTimers());

/** A service that keeps one order book, and a phone with the editor on it. */
async function openLedger(orders: JsonObject[] = []) {
  // Keyed by the order's id. A Map keeps the order of entry, so the last value is the order that
  // was added last, while a changed order keeps its place.
  const book = new Map(orders.map((order) => [Number(order.booking_id), order]));
  // The service reads these fields anew for each request, so a test can set one between two steps
  // and take it back later. A request that already waits on a promise goes on waiting for that
  // same promise.
  const ledger = {
    book,
    isReachable: true,
    events: [event],
    /** Holds up a save before it arrives. */
    delaySave: undefined as Promise<void> | undefined,
    delayNames: undefined as Promise<void> | undefined,
    /** Holds up the order as it is when it is asked for. */
    delayOrder: undefined as Promise<void> | undefined,
    /** Replaces the reply to a save, which has arrived. */
    answerSave: undefined as ((reply: TestAnswer) => Promise<TestAnswer>) | undefined,
  };
  // The year 2022 stands for the past here. An order without a date becomes the text "undefined"
  // and so counts as current.
  const isOfEarlierYear = ({ date }: JsonObject) => String(date).startsWith('2022');
  // Without an argument it gives the orders that belong to no event; null and a missing field both
  // count as that.
  const ordersOf = (eventId?: number) =>
    [...book.values()].filter(({ event_id }) => (event_id ?? undefined) === eventId);
  // The checks run from the special paths to the general one, and what is left at the end is a
  // save. Whether the service can be reached is asked once, as the request comes in: a save that
  // is already being held up still arrives when the network is cut meanwhile.
  const service: TestService = async ({ method, url, json }) => {
    if (!ledger.isReachable) return { fault: 'socket' };
    const path = url.pathname.replace('/api/bookings/', '');
    // The pattern has to match to the end, so both "orders" and "orders/7/images" give 0. A save
    // takes that 0 for an order that has no id yet.
    const id = Number(/^orders\/(\d+)$/.exec(path)?.[1] ?? 0);
    if (path === 'form-options') return { json: { ok: true, events: ledger.events } };
    // Orders of the earlier year are left out of this list and merely announced by their year.
    // Whoever looks for one of them has to ask for that year as well.
    if (path === 'home') {
      const standalone = ordersOf().filter((order) => !isOfEarlierYear(order));
      const earlier_years = ordersOf().some(isOfEarlierYear) ? [{ year: '2022', count: 1 }] : [];
      return { json: { ok: true, events: ledger.events, standalone, earlier_years } };
    }
    if (path === 'home/2022') return { json: { ok: true, standalone: ordersOf().filter(isOfEarlierYear) } };
    if (path.startsWith('events/')) {
      return { json: { ok: true, event, bookings: ordersOf(Number(path.split('/')[1])) } };
    }
    // The names can be held up by themselves, apart from the saves.
    if (path === 'clients') {
      await ledger.delayNames;
      return { json: { ok: true, clients: [...book.values()].map(({ client_cn }) => client_cn) } };
    }
    if (!path.startsWith('orders')) return { json: { ok: true } };
    if (method === 'GET') {
      // The order is looked up before the wait, so a delayed answer carries the order as it was
      // when it was asked for, whatever has changed since.
      const booking = book.get(id);
      await ledger.delayOrder;
      return { json: { ok: true, booking } };
    }
    if (method === 'DELETE') return { json: { ok: book.delete(id) } };
    // The image is stored and then the network is cut, so the upload is answered well but the load
    // that follows it fails.
    if (path === 'orders/7/images') {
      book.set(7, { ...book.get(7), images: [{ image_id: 3, url: '/api/3' }] });
      ledger.isReachable = false;
      return { json: { ok: true } };
    }
    // The wait comes before the book is changed, so a save held up here has not arrived yet.
    await ledger.delaySave;
    // Fields that are not sent keep their old values. A new order gets 100 plus the size of the
    // book: the first in an empty book is 100, the first beside one other order is 101.
    const booking = {
      ...book.get(id),
      ...(json as JsonObject),
      booking_id: id || 100 + book.size,
      updated_at: `v${book.size}-${id}`,
    };
    book.set(booking.booking_id, booking);
    const reply = { json: { ok: true, booking } };
    // The book has been changed by now. A fault that is returned here therefore stands for an
    // answer that was lost, not for a save that was lost.
    return ledger.answerSave ? ledger.answerSave(reply) : reply;
  };
  const opened: string[] = [];
  const recovered: ApiError[] = [];
  // Each start gets its own client and its own storage, while the order book is shared. That is
  // what lets a test end the app and go on with the same orders.
  const startApp = async () => {
    const { client, phone } = await testClient(service);
    const app = {
      api: client,
      deps: phone.deps,
      session: signal(1),
      openRoute: (path: string) => void opened.push(path),
      // Pushing gives the new length, so this notes the error and answers true in one step.
      handleApiErrorWithRecovery: async (error: ApiError) => recovered.push(error) > 0,
    };
    // Waits for the load, so the form can be read at once if the load succeeded. A route without a
    // bookingId opens a form for a new order.
    const open = async (route: OrderRoute = {}) => {
      const editor = new BookingEditorState(app, route);
      // One that a failed test leaves open would go on loading in all later tests.
      onTestFinished(() => editor.close());
      await editor.load();
      return editor;
    };
    return { app, phone, open };
  };
  const { app, phone, open } = await startApp();
  /** The phone ends the app, which starts again with the drafts that were stored. */
  const restart = async () => {
    // Only the drafts are carried over, from the first phone. What the ended app knew in memory is
    // gone, such as which orders it had seen.
    const next = await startApp();
    for (const key of drafts(phone)) next.phone.storage.values.set(key, phone.storage.values.get(key)!);
    return next;
  };
  return { ledger, app, phone, open, opened, recovered, restart };
}

/**
 * The start date is what a new order for this event gets as its date.
 */
const event = { event_id: 12, title: '漫展', start_date: '2026-05-01', city: '上海' };
const character_path = [{ tag_id: 7, name: '芙宁娜' }];
/**
 * Amounts are in cents, so this price shows as 50 in the form. The order has no event and is
 * therefore among the single ones.
 */
const furina = { booking_id: 7, client_cn: '小白', character_path, price_total: 5000, updated_at: 'v1' };
const saves = (phone: TestPhone) =>
  phone.requests.filter(({ method }) => method === 'POST' || method === 'PUT');
const drafts = (phone: TestPhone) =>
  [...phone.storage.values.keys()].filter((key) => key.startsWith('mini_draft'));

// In the first case "9:30" is dropped because the hour has one digit, while the date of the route
// goes before the event's. In the second "1.7." is no date, so the event's first day takes its
// place. Event 13 is not among the options, which leaves the third form empty.
test('a new order starts with the event, day and time of its route, as far as they hold', async () => {
  const { open } = await openLedger();
  const start = async (route: OrderRoute) => {
    const { event_id, date, start_time } = (await open(route)).form.all.value;
    return [event_id, date, start_time];
  };
  expect(await start({ eventId: 12, date: '2026-07-01', start: '9:30' })).toEqual([12, '2026-07-01', '']);
  expect(await start({ eventId: 12, date: '1.7.', start: '09:30' })).toEqual([12, '2026-05-01', '09:30']);
  expect(await start({ eventId: 13 })).toEqual([undefined, '', '']);
});

// Event 12 is missing from the new options. The form must not lose it for that, or the order being
// typed would end up without its event.
test('a new order keeps the event that it began with, and hears of new ones', async () => {
  const { open, ledger } = await openLedger();
  const editor = await open({ eventId: 12 });
  ledger.events = [{ ...event, event_id: 13 }];
  tellLedgerChanged();
  await vi.runAllTimersAsync();
  expect(editor.options.value.events.map(({ id }) => id)).toEqual([13]);
  expect(editor.form.all.value).toMatchObject({ event_id: 12, date: '2026-05-01' });
});

// "30000.00" cents are read and shown as 300, and go back as a number. The word in the deposit is
// no amount but was not typed here, so it may pass; a missing balance shows as empty and goes back
// as 0.
test('an amount that cannot be read goes back as it came, until somebody types one', async () => {
  const priced = { ...furina, price_total: '30000.00', deposit: '面议', balance: null };
  const { open, phone } = await openLedger([priced]);
  const editor = await open({ bookingId: 7 });
  expect(editor.form.all.value).toMatchObject({ price_total: '300', deposit: '面议', balance: '' });
  editor.form.change('note', '棚拍');
  await editor.save();
  expect(saves(phone).map(({ json }) => json)).toMatchObject([
    { note: '棚拍', price_total: 30_000, deposit: '面议', balance: 0 },
  ]);
  editor.form.change('deposit', '一百');
  await editor.save();
  // Still one request: the typed word was refused before anything was sent.
  expect([saves(phone).length, editor.errorText.value]).toEqual([1, '金额只能填数字。']);
});

test('a double tap enters one order, and its event opens', async () => {
  const { open, phone, opened } = await openLedger();
  const editor = await open({ eventId: 12 });
  editor.form.change('client_cn', '小白');
  // Both calls start before either has an answer. The second must find the first under way, or the
  // order would be entered twice.
  await Promise.all([editor.save(), editor.save()]);
  expect(saves(phone)).toHaveLength(1);
  expect(saves(phone)[0]!.json).not.toHaveProperty('character_path');
  expect(opened).toEqual(['/mini-apps/bookings/events/12']);
  // The form is for the saved order now: another save changes it.
  await editor.save();
  expect(saves(phone).map(({ method }) => method)).toEqual(['POST', 'PUT']);
  editor.close();
  await vi.runAllTimersAsync();
  expect(drafts(phone)).toEqual([]);
});

// A filter on another day would hide the order just saved. It moves to the day of the order, or to
// "none" for an order without one; "all" shows the order anyway and stays.
test.each([
  ['2026-05-03', '2026-05-02', '2026-05-02'],
  ['2026-05-03', '', 'none'],
  ['all', '2026-05-02', 'all'],
])('the event that showed %s opens where its new order for "%s" is seen', async (shown, date, next) => {
  const { app, open } = await openLedger();
  const filter = dayFilterOf(app, 12);
  filter.value = shown;
  const editor = await open({ eventId: 12 });
  editor.form.change('date', date);
  await editor.save();
  expect(filter.value).toBe(next);
});

// The save itself opens the calendar page. The second path comes from tapping the action in the
// message, which leads to order 100, the first of an empty book.
test('a new order without a date is saved with a way to it: the calendar does not show it', async () => {
  const { open, opened } = await openLedger();
  const editor = await open();
  editor.form.change('client_cn', '小白');
  await editor.save();
  const [text, options] = vi.mocked(showSnackMessage).mock.calls.at(-1)!;
  expect(text).toContain('正片');
  options!.action!.onTap();
  expect(opened).toEqual(['/mini-apps/bookings', '/mini-apps/bookings/100']);
});

// The order is in the book, but its answer is held back while the form closes, so one draft is
// there for the case that the save fails. The next form has to wait for the outcome before it
// offers anything. The closed form still spreads the news, once, but opens no page, since the user
// has moved on.
test('going back before the reply leaves no draft of an order that is saved', async () => {
  const { open, phone, ledger, opened } = await openLedger();
  const gate = deferred<void>();
  ledger.answerSave = (reply) => gate.promise.then(() => reply);
  const news = vi.fn();
  onLedgerChanged(news);
  const editor = await open();
  editor.form.change('client_cn', '小白');
  const saving = editor.save();
  await vi.advanceTimersByTimeAsync(500);
  editor.close();
  // Written on closing or before it, as the answer is still missing here.
  expect(drafts(phone)).toHaveLength(1);
  // The form for the next client must not offer it as one that was never saved.
  const next = open();
  await vi.advanceTimersByTimeAsync(500);
  gate.resolve();
  await saving;
  expect((await next).offersDraft).toBe(false);
  expect(drafts(phone)).toEqual([]);
  expect(news).toHaveBeenCalledTimes(1);
  expect(opened).toEqual([]);
});

// The save carries the words as they were when it was started. What was added afterwards differs
// from the saved order and so must remain as a draft.
test.each([7, undefined])(
  'what is typed while a save runs is offered next time (order %j)',
  async (bookingId) => {
    const { open, ledger } = await openLedger([furina]);
    const gate = deferred<void>();
    ledger.answerSave = (reply) => gate.promise.then(() => reply);
    const editor = await open({ bookingId });
    editor.form.change('note', '三号馆');
    const saving = editor.save();
    editor.form.change('note', '三号馆门口');
    gate.resolve();
    await saving;
    editor.close();

    // A new order gets 101 beside order 7, so the highest id is the one just saved.
    const again = await open({ bookingId: bookingId ?? Math.max(...ledger.book.keys()) });
    expect(again.form.all.value.note).toBe('三号馆');
    expect(again.offersDraft).toBe(true);
    again.restoreDraft();
    expect(again.form.all.value.note).toBe('三号馆门口');
  },
);

// In each of the three cases the first save reaches the book as order 101 and only its answer is
// missing. The second attempt has to find that order and change it, so the book stays at two
// orders and the photo count lands on 101.
test.each(['at once', 'after the form was left', 'after the app was ended before any answer'])(
  'an order whose answer was lost is not entered twice: tried again %s',
  async (when) => {
    const { open, phone, ledger, restart } = await openLedger([{ ...furina, event_id: 12 }]);
    let editor = await open({ eventId: 12 });
    editor.form.change('client_cn', '甘雨');
    const isEnded = when.includes('ended');
    // For an ended app the answer never comes, rather than failing. The save then cannot be
    // awaited, and advancing by 0 just lets the request arrive.
    ledger.answerSave = async () => (isEnded ? new Promise(() => {}) : { fault: 'socket' });
    // The names are held back too, so that the app ends without having learned anything from the
    // service after its save.
    if (isEnded) ledger.delayNames = new Promise(() => {});
    const saving = editor.save();
    if (isEnded) await vi.advanceTimersByTimeAsync(0);
    else await saving;
    expect([ledger.book.size, editor.errorText.value]).toEqual([
      2,
      isEnded ? '' : expect.stringContaining('网络'),
    ]);
    ledger.answerSave = undefined;
    const app = isEnded ? await restart() : { open, phone };
    if (when !== 'at once') {
      if (!isEnded) editor.close();
      editor = await app.open({ eventId: 12 });
      editor.restoreDraft();
    }
    editor.form.change('photo_count', '4');
    await editor.save();
    expect(ledger.book.size).toBe(2);
    expect(ledger.book.get(101)).toMatchObject({ client_cn: '甘雨', photo_count: 4 });
    expect(drafts(app.phone)).toEqual([]);
  },
);

// The order is dated 2022, so the home list gives only its year. It is found by asking for that
// year; a search that stopped at the home list would enter it again.
test('a single order of an earlier year whose answer was lost is not entered twice', async () => {
  const { open, ledger } = await openLedger();
  const editor = await open({ date: '2022-02-07' });
  editor.form.change('client_cn', '甘雨');
  ledger.answerSave = async () => ({ fault: 'socket' });
  await editor.save();
  ledger.answerSave = undefined;
  editor.form.change('photo_count', '4');
  await editor.save();
  expect([...ledger.book.values()]).toEqual([expect.objectContaining({ client_cn: '甘雨', photo_count: 4 })]);
});

test.each([
  ['is this one', false, 3, { client_cn: '甘雨', costume: '礼服', photo_count: 4 }],
  ['is another one', true, 4, { client_cn: '甘雨', costume: '礼服', photo_count: 0 }],
  ['nobody knows', undefined, 3, { client_cn: '甘雨', costume: '礼服', photo_count: 0 }],
])(
  'an order whose answer was lost and that the other phone has changed: the user says it %s',
  async (_, adds, count, kept) => {
    const { open, ledger } = await openLedger([{ ...furina, event_id: 12 }]);
    const editor = await open({ eventId: 12 });
    editor.form.change('client_cn', '甘雨');
    ledger.answerSave = async () => ({ fault: 'socket' });
    await editor.save();
    ledger.answerSave = undefined;
    ledger.book.set(101, { ...ledger.book.get(101), costume: '礼服' });
    // It has also entered the client for another day.
    ledger.book.set(102, { ...ledger.book.get(101), booking_id: 102, date: '2026-05-02' });
    editor.form.change('photo_count', '4');
    user.adds = adds;
    await editor.save();
    // One question, though the client has two orders: the copy for another day does not match the
    // one being saved.
    expect(user.asked).toEqual([
      expect.objectContaining({ title: '甘雨 · 5.1 周五', message: '可能已经保存过，仍要新建吗？' }),
    ]);
    expect([ledger.book.size, ledger.book.get(101)]).toEqual([count, expect.objectContaining(kept)]);
    expect(editor.errorText.value).toBe(adds === undefined ? '还没有保存。' : '');
  },
);

// With a name, an unchanged order is taken for the lost one without a question. Here nothing but
// the day would identify it, so the title holds just that, and the answer false keeps the book at
// one order.
test('an order without a client is asked about after a lost answer: an equal one may be somebody else’s', async () => {
  const { open, ledger } = await openLedger();
  const editor = await open({ eventId: 12 });
  ledger.answerSave = async () => ({ fault: 'socket' });
  await editor.save();
  ledger.answerSave = undefined;
  user.adds = false;
  await editor.save();
  expect([user.asked, ledger.book.size]).toEqual([[expect.objectContaining({ title: '5.1 周五' })], 1]);
});

test.each([
  ['note', '改过'],
  ['date', '2026-05-03'],
] as const)(
  'an order whose answer was lost and whose %s was changed in the list is asked about, and keeps that',
  async (key, value) => {
    // The lost save has made order 100. It is then changed through the list, so the draft no
    // longer equals it and the user has to confirm. After that only the costume is added, and the
    // value set through the list is kept; order 3 of the same client is not asked about.
    const { open, ledger } = await openLedger();
    const left = await open({ eventId: 12 });
    left.form.change('client_cn', '甘雨');
    ledger.answerSave = async () => ({ fault: 'socket' });
    await left.save();
    left.close();
    ledger.answerSave = undefined;
    // An earlier order of the client, of which this phone has not heard.
    ledger.book.set(3, { booking_id: 3, event_id: 12, client_cn: '甘雨', date: '2026-05-09' });
    // The order is opened from the list and changed, on this phone.
    const listed = await open({ bookingId: 100 });
    listed.form.change(key, value);
    await listed.save();

    const editor = await open({ eventId: 12 });
    editor.restoreDraft();
    editor.form.change('costume', '礼服');
    user.adds = false;
    await editor.save();
    expect(user.asked).toHaveLength(1);
    expect([ledger.book.size, ledger.book.get(100)]).toMatchObject([2, { [key]: value, costume: '礼服' }]);
  },
);

// The save of the first client fails before it reaches the book, and the other client's order then
// arrives in the same event. After a restart the phone no longer remembers which order it had
// saved itself, yet the different name is enough to enter the draft without a question.
test("an order that never arrived is not taken for another client's that was saved since", async () => {
  const { open, ledger, restart } = await openLedger();
  const left = await open({ eventId: 12 });
  left.form.change('client_cn', '甲');
  ledger.isReachable = false;
  await left.save();
  left.close();
  ledger.isReachable = true;
  const next = await open({ eventId: 12 });
  next.form.change('client_cn', '乙');
  await next.save();
  const app = await restart();
  const editor = await app.open({ eventId: 12 });
  editor.restoreDraft();
  await editor.save();
  expect([user.asked, [...ledger.book.values()].map(({ client_cn }) => client_cn)]).toEqual([
    [],
    ['乙', '甲'],
  ]);
});

// The phone has heard of order 7 but not of order 3, which is thus unknown to it, as a lost order
// would be. Its date in March tells it apart from the one in May, so a third order is added and
// the earlier one keeps its fields.
test('an order that never arrived is not taken for an earlier one of the same client', async () => {
  const earlier = { ...furina, booking_id: 3, date: '2026-03-14' };
  const { app, open, ledger } = await openLedger([earlier, { booking_id: 7, client_cn: '阿狸' }]);
  // As the calendar does, which shows another month.
  noteListed(app.api, 'order', [{ id: 7 }]);
  const editor = await open({ date: '2026-05-10' });
  editor.form.change('client_cn', '小白');
  ledger.isReachable = false;
  await editor.save();
  ledger.isReachable = true;
  await editor.save();
  expect([user.asked, ledger.book.get(3), ledger.book.size]).toEqual([[], earlier, 3]);
});

test('an order that could not be saved and was typed again by hand is asked about when it is restored', async () => {
  const { open, ledger } = await openLedger();
  // Cuts the network for this one save if asked to, and restores it before returning, so the
  // editor it gives can try again.
  const enter = async (client: string, price: string, isReachable = true) => {
    const editor = await open({ eventId: 12 });
    editor.form.change('client_cn', client);
    editor.form.change('price_total', price);
    ledger.isReachable = isReachable;
    await editor.save();
    ledger.isReachable = true;
    return editor;
  };
  // The first order was already there before the second form was opened, so it cannot be the lost
  // one. The repeated save adds a second equal order without asking.
  await enter('甘雨', '200');
  // An equal one that was there before is another one.
  await (await enter('甘雨', '200', false)).save();
  expect([user.asked.length, ledger.book.size]).toEqual([0, 2]);

  // The draft without a price is left behind and the same client is then saved with a price of
  // 300. The restored draft could mean that order, so the user is asked. After a no the book stays
  // at three, and the empty price of the draft does not wipe out the 30000 cents.
  (await enter('胡桃', '', false)).close();
  (await enter('胡桃', '300')).close();
  const restored = await open({ eventId: 12 });
  restored.restoreDraft();
  user.adds = false;
  await restored.save();
  expect([user.asked.length, ledger.book.size]).toEqual([1, 3]);
  expect(ledger.book.get(102)).toMatchObject({ client_cn: '胡桃', price_total: 30000 });
});

// The same client already has an order in this event. Looking for doubles is kept for saves whose
// answer was lost, so an ordinary save costs a single request.
test('nothing is asked before a new order is sent', async () => {
  const { open, phone } = await openLedger([{ ...furina, event_id: 12 }]);
  const editor = await open({ eventId: 12 });
  editor.form.change('client_cn', '小白');
  const before = phone.requests.length;
  await editor.save();
  expect(phone.requests.slice(before).map(({ method }) => method)).toEqual(['POST']);
});

// The order was opened with an empty note, so the form equals its starting point again. Comparing
// with that alone would send no note, and the book would keep the words of the save that did
// arrive.
test('a word that is taken back after a save whose answer was lost is gone from the order', async () => {
  const { open, ledger } = await openLedger([furina]);
  const editor = await open({ bookingId: 7 });
  editor.form.change('note', '三号馆');
  ledger.answerSave = async () => ({ fault: 'socket' });
  await editor.save();
  ledger.answerSave = undefined;
  editor.form.change('note', '');
  await editor.save();
  expect(ledger.book.get(7)).toMatchObject({ note: '' });
});

// Deleting 101 makes it look as if the save had not arrived. The client's order in event 13 is
// then the only one with that name, and must neither be changed nor asked about.
test('an order that never arrived is not taken for one of the same client in another event', async () => {
  const old = { booking_id: 3, event_id: 13, client_cn: '甘雨' };
  const { open, ledger } = await openLedger([old]);
  ledger.events = [event, { ...event, event_id: 13 }];
  const editor = await open({ eventId: 12 });
  editor.form.change('client_cn', '甘雨');
  ledger.answerSave = async () => ({ fault: 'socket' });
  await editor.save();
  ledger.answerSave = undefined;
  ledger.book.delete(101);
  await editor.save();
  expect([user.asked, ledger.book.get(3), ledger.book.size]).toEqual([[], old, 2]);
});

// The order is read again after the failure and now holds the first words. The longer ones still
// differ from it, so they must stay in the form and then survive as a draft.
test('words typed after a lost answer are offered next time, though the order has changed by it', async () => {
  const { open, ledger } = await openLedger([furina]);
  const editor = await open({ bookingId: 7 });
  editor.form.change('note', '三号馆');
  ledger.answerSave = async () => ({ fault: 'socket' });
  await editor.save();
  editor.form.change('note', '三号馆门口');
  await vi.advanceTimersByTimeAsync(1000);
  expect(editor.form.all.value.note).toBe('三号馆门口');
  editor.close();
  const again = await open({ bookingId: 7 });
  expect([again.form.all.value.note, again.offersDraft]).toEqual(['三号馆', true]);
  again.restoreDraft();
  expect(again.form.all.value.note).toBe('三号馆门口');
});

// Both orders are empty and equal. The first was in the book before the second form opened, so it
// is known to be another one, and the repeated save adds the second without a question.
test('an order that never arrived is not taken for an equal one', async () => {
  const { open, ledger } = await openLedger();
  const first = await open({ eventId: 12 });
  await first.save();
  const second = await open({ eventId: 12 });
  ledger.isReachable = false;
  await second.save();
  ledger.isReachable = true;
  await second.save();
  expect(ledger.book.size).toBe(2);
});

// The error is reported once, however often the load is tried in those 20 seconds. When the
// network is back, no tap is needed: the next attempt fills the form.
test('an order that could not load goes on by itself once there is a network', async () => {
  const { open, ledger, recovered } = await openLedger([furina]);
  ledger.isReachable = false;
  const editor = await open({ bookingId: 7 });
  await vi.advanceTimersByTimeAsync(20_000);
  expect([editor.loadError.value, recovered.length]).toEqual([expect.stringContaining('网络'), 1]);
  ledger.isReachable = true;
  await vi.advanceTimersByTimeAsync(5000);
  expect([editor.isReady.value, editor.form.all.value.client_cn]).toEqual([true, '小白']);
});

// The service refuses with 403 until it is put back. Calling follow stands for the return to the
// page, and has to load an order that is not there yet, not just refresh one that is.
test('an order that could not load before the user had agreed to something loads on the way back', async () => {
  const { open, phone } = await openLedger([furina]);
  const { service } = phone;
  phone.service = () => ({
    status: 403,
    json: { ok: false, code: 'consent_required', message: '请先同意。' },
  });
  const editor = await open({ bookingId: 7 });
  expect([editor.loadError.value, editor.isReady.value]).toEqual(['请先同意。', false]);
  phone.service = service;
  await editor.follow();
  expect([editor.isReady.value, editor.form.all.value.client_cn]).toEqual([true, '小白']);
});

// A range or a fraction must not be cut down to its first digits, as 4-6 would then be saved as 4.
// A single number may be typed in full-width digits with spaces around it, so the last text
// becomes 12.
test.each([
  ['photo_count', '4-6'],
  ['photo_count', '６张'],
  ['deliver_days', '7-10'],
  ['deliver_days', '33.3'],
] as const)('%s "%s" is refused, and what is kept stays', async (field, typed) => {
  const { open, phone, ledger } = await openLedger([{ ...furina, photo_count: 4, deliver_days: 7 }]);
  const editor = await open({ bookingId: 7 });
  editor.form.change(field, typed);
  await editor.save();
  expect([editor.errorText.value, editor.isFaulty(field)]).toEqual(['只能填整数。', true]);
  expect(saves(phone)).toHaveLength(0);
  editor.form.change(field, ' １２ ');
  await editor.save();
  expect(ledger.book.get(7)).toMatchObject({ photo_count: 4, deliver_days: 7, [field]: 12 });
});

test('a refused save keeps the form, and is sent anew', async () => {
  const { open, phone, ledger, recovered } = await openLedger();
  const editor = await open();
  // The letter o between the digits makes the amount unreadable. Each of the three fields is
  // checked by itself and corrected before the next, so the error belongs to the one just typed.
  for (const amount of ['price_total', 'deposit', 'balance'] as const) {
    editor.form.change(amount, '12o0');
    await editor.save();
    expect([editor.errorText.value, editor.isFaulty(amount)]).toEqual(['金额只能填数字。', true]);
    editor.form.change(amount, '200');
  }
  // An end equal to the start is refused as well, not only an earlier one.
  editor.form.change('start_time', '10:30');
  editor.form.change('end_time', '10:30');
  await editor.save();
  expect(editor.errorText.value).toBe('结束时间要晚于开始时间。');
  expect(saves(phone)).toHaveLength(0);

  editor.form.change('end_time', '');
  // A 400 is shown in the form and nothing more. A 403 is also handed to the recovery of the app,
  // hence the one entry below. Neither has saved the order, so both attempts are a POST.
  ledger.answerSave = async () => ({ status: 400, json: { ok: false, message: '日期不正确。' } });
  await editor.save();
  expect([editor.errorText.value, recovered.length, editor.busy.value]).toEqual(['日期不正确。', 0, false]);
  ledger.answerSave = async () => ({ status: 403, json: { ok: false, message: '请先同意。' } });
  await editor.save();
  expect([editor.errorText.value, recovered.length]).toEqual(['请先同意。', 1]);
  expect(saves(phone).map(({ method }) => method)).toEqual(['POST', 'POST']);
});

test('an order that its answer leaves out is saved, and shows the rest once it can be read', async () => {
  const { open, ledger } = await openLedger([furina]);
  const editor = await open({ bookingId: 7 });
  editor.form.change('client_cn', '小黑');
  // The save succeeds, but its answer has no order and the network is gone when the editor wants
  // to read it. The title then comes from what was typed, without an error, since the save did
  // arrive.
  ledger.answerSave = async () => {
    ledger.isReachable = false;
    return { json: { ok: true } };
  };
  await editor.save();
  expect([editor.errorText.value, editor.title.value]).toEqual(['', '小黑']);
  await vi.advanceTimersByTimeAsync(1000);
  ledger.book.set(7, { ...ledger.book.get(7), images: [{ image_id: 3, url: '/api/3' }] });
  ledger.isReachable = true;
  await vi.advanceTimersByTimeAsync(20_000);
  expect(editor.images.images.value).toHaveLength(1);
});

// The service cuts the network right after it has stored the image. Showing an error here would
// make the user add the same image again.
test('an image counts as added when the order cannot be loaded after it, and shows as soon as it can', async () => {
  const { open, ledger, phone } = await openLedger([furina]);
  const { images } = await open({ bookingId: 7 });
  const picked = { name: 'a.jpg', blob: new Blob(['x']), readBytes: async () => new Uint8Array() };
  Object.assign(phone.deps, { pickImages: async () => [picked] });
  await images.addImage();
  expect(images.errorText.value).toBe('');
  ledger.isReachable = true;
  await vi.advanceTimersByTimeAsync(20_000);
  expect(images.images.value).toHaveLength(1);
});

// The load started first, so its held up answer still lists image 3. Arriving after the deletion,
// it is older than what the form knows and must not replace it.
test('an image that was deleted does not come back with a late answer, nor is one missed that was added', async () => {
  const { open, ledger } = await openLedger([{ ...furina, images: [{ image_id: 3, url: '/api/3' }] }]);
  const editor = await open({ bookingId: 7 });
  const { images } = editor.images;
  const late = deferred<void>();
  ledger.delayOrder = late.promise;
  void editor.follow();
  await vi.advanceTimersByTimeAsync(100);
  ledger.delayOrder = undefined;
  ledger.book.set(7, { ...ledger.book.get(7), images: [] });
  await editor.images.deleteImage(images.value[0]!);
  late.resolve();
  await vi.advanceTimersByTimeAsync(100);
  expect(images.value).toEqual([]);

  // The save breaks off the load that would have brought it.
  ledger.book.set(7, { ...ledger.book.get(7), images: [{ image_id: 4, url: '/api/4' }] });
  // The save's own answer therefore has to bring image 4, or it must be loaded afterwards.
  void editor.follow();
  await editor.save();
  await vi.advanceTimersByTimeAsync(100);
  expect(images.value.map(({ id }) => id)).toEqual([4]);
});

// The answer is a success without an order. An empty form would invite the user to type into an
// order that is not there, so the form stays unready.
test('an order that the service does not tell opens no form', async () => {
  const { open } = await openLedger();
  const missing = await open({ bookingId: 8 });
  expect(missing.isReady.value).toBe(false);
  missing.close();
});

test('a draft is offered until it is discarded, and gives way to newer words', async () => {
  const { open, phone } = await openLedger([furina]);
  const editor = await open({ bookingId: 7 });
  editor.form.change('note', '旧');
  editor.close();

  const second = await open({ bookingId: 7 });
  expect(second.offersDraft).toBe(true);
  // Typing a word and taking it back leaves nothing of its own, so the older draft is not replaced
  // by an empty one and is offered again.
  second.form.change('note', '新');
  second.form.change('note', '');
  second.close();
  expect((await open({ bookingId: 7 })).offersDraft).toBe(true);

  const third = await open({ bookingId: 7 });
  third.discardDraft();
  await vi.runAllTimersAsync();
  expect(drafts(phone)).toEqual([]);
});

// Two clients fail in turn and a third is saved. The drafts come back with the latest first, 丙
// before 甲, one in each new form, and each goes away once it is saved.
test('a client who could not be saved is offered to the next new order, whoever is saved before', async () => {
  const { open, phone, ledger } = await openLedger();
  const fail = async (client: string) => {
    const editor = await open();
    editor.form.change('client_cn', client);
    ledger.isReachable = false;
    await editor.save();
    ledger.isReachable = true;
    editor.close();
  };
  await fail('甲');
  await fail('丙');
  const second = await open();
  second.form.change('client_cn', '乙');
  await second.save();
  // The form is for 乙's saved order now: another client's draft would overwrite it.
  expect([second.bookingId, second.offersDraft]).toEqual([100, false]);
  second.close();
  for (const client of ['丙', '甲']) {
    const next = await open();
    expect(next.draftName).toBe(client);
    next.restoreDraft();
    await next.save();
    next.close();
  }
  expect([...ledger.book.values()].map(({ client_cn }) => client_cn)).toEqual(['乙', '丙', '甲']);
  expect([(await open()).offersDraft, drafts(phone)]).toEqual([false, []]);
});

/** What is left in a new form, and what is saved next by hand. */
test.each<[string, Partial<OrderFields>, Partial<OrderFields>, boolean]>([
  ['gone once it was typed again', { client_cn: '甲' }, { client_cn: '甲', price_total: '300' }, false],
  ['kept for another day', { client_cn: '甲', date: '2026-05-02' }, { client_cn: '甲' }, true],
  ['kept with a word that was not typed again', { client_cn: '甲', note: '带伞' }, { client_cn: '甲' }, true],
  ['none when a price was typed and deleted', { price_total: '' }, { client_cn: '甲' }, false],
])('a draft of a new order is %s', async (_, left, saved, isOffered) => {
  const { open } = await openLedger();
  const write = (editor: BookingEditorState, fields: Partial<OrderFields>) => {
    for (const [key, text] of Object.entries(fields)) editor.form.change(key as 'note', text as string);
  };
  // With 300 typed and deleted, the balance that is calculated from it has changed to 0. That 0
  // was not typed, so by itself it must not make a draft.
  const first = await open({ eventId: 12 });
  write(first, { price_total: '300' });
  write(first, { price_total: '', ...left });
  expect(first.form.all.value.balance).toBe('0');
  first.close();
  const second = await open({ eventId: 12 });
  // The draft goes away only if the order saved by hand covers it. The same client with a price
  // added does so; another day or a note that is missing from the saved order does not, as
  // dropping the draft would lose it.
  expect(second.offersDraft).toBe('client_cn' in left);
  write(second, saved);
  await second.save();
  second.close();
  expect((await open({ eventId: 12 })).offersDraft).toBe(isOffered);
});

// The draft holds a tick and a note. Saving a costume leaves both on offer. Once the tick was set
// and saved by hand, restoring brings only the note that is still missing, and the day of the
// payment stays at 2026-05-02. Saving that uses up the draft.
test('a payment that could not be saved is offered until it is, not once more when it is ticked anew', async () => {
  const { open, phone, ledger } = await openLedger([{ ...furina, balance: 5000 }]);
  const left = await open({ bookingId: 7 });
  left.form.change('balance_received', true);
  left.form.change('note', '三号馆');
  left.close();
  const editor = await open({ bookingId: 7 });
  editor.form.change('costume', '礼服');
  await editor.save();
  expect([editor.offersDraft, editor.draftName]).toEqual([true, '小白']);
  editor.form.change('balance_received', true);
  editor.form.change('balance_received_on', '2026-05-02');
  await editor.save();
  const paid = { costume: '礼服', balance_received: true, balance_received_on: '2026-05-02' };
  editor.close();
  const again = await open({ bookingId: 7 });
  again.restoreDraft();
  await again.save();
  expect(ledger.book.get(7)).toMatchObject({ ...paid, note: '三号馆' });
  again.close();
  await vi.runAllTimersAsync();
  expect(drafts(phone)).toEqual([]);
});

// Neither window is closed, so what is stored comes from the delay of 500 ms. Saving in one window
// must not clear the words of the other, which the next form then offers by themselves.
test.each([7, undefined])('two windows keep their words apart (order %j)', async (bookingId) => {
  const { open } = await openLedger([furina]);
  const [one, other] = [await open({ bookingId }), await open({ bookingId })];
  one.form.change('note', '带伞');
  other.form.change('costume', '礼服');
  await vi.advanceTimersByTimeAsync(500);
  await other.save();
  // The app is ended: nothing more is written.
  const next = await open({ bookingId });
  next.restoreDraft();
  expect([next.form.all.value.note, next.offersDraft]).toEqual(['带伞', false]);
});

// The second window has seen the first words only. The longer ones are stored before it discards,
// so it may drop what it was offered but not what has been written since.
test('words that another window still types are not discarded with what it had typed before', async () => {
  const { open } = await openLedger();
  const typing = await open();
  typing.form.change('note', '带伞');
  await vi.advanceTimersByTimeAsync(500);
  const other = await open();
  typing.form.change('note', '带两把伞');
  await vi.advanceTimersByTimeAsync(500);
  other.discardDraft();
  // The app is ended: nothing more is written.
  const next = await open();
  next.restoreDraft();
  expect(next.form.all.value.note).toBe('带两把伞');
});

// Restoring moves the words into the new form, which then cannot store them. The old copy may
// therefore be removed only after the new one has been written, or ending the app here would lose
// them.
test('words that are restored on a full phone stay where they were', async () => {
  const { open, phone } = await openLedger();
  const left = await open();
  left.form.change('note', '带伞');
  left.close();
  await vi.advanceTimersByTimeAsync(500);
  const full = vi.spyOn(phone.storage, 'write').mockRejectedValue(new Error('The disk is full.'));
  (await open()).restoreDraft();
  await vi.advanceTimersByTimeAsync(500);
  full.mockRestore();
  // The app is ended: nothing more is written.
  expect((await open()).offersDraft).toBe(true);
});

// While writing fails, the words exist in the form alone. The flag goes back to false after a
// write that works, and also after a save on a phone that is still full, since the service has the
// words then.
test('words that a full phone does not store count as unsaved, until they are stored or saved', async () => {
  const { open, phone } = await openLedger();
  const editor = await open();
  const isAskedAfter = async (note: string) => {
    editor.form.change('note', note);
    await vi.advanceTimersByTimeAsync(500);
    return editor.isUnsaved;
  };
  const full = vi.spyOn(phone.storage, 'write').mockRejectedValue(new Error('The disk is full.'));
  expect(await isAskedAfter('带伞')).toBe(true);
  full.mockRestore();
  expect(await isAskedAfter('带两把伞')).toBe(false);
  vi.spyOn(phone.storage, 'write').mockRejectedValue(new Error('The disk is full.'));
  expect(await isAskedAfter('带三把伞')).toBe(true);
  await editor.save();
  expect(editor.isUnsaved).toBe(false);
});

// Restoring puts 甲 into a form whose own save, for 乙, is still unanswered. The next save must add
// 甲 as a second order and not change that of 乙.
test('a draft that replaces an order whose answer was lost does not go over it', async () => {
  const { open, ledger } = await openLedger();
  const left = await open();
  left.form.change('client_cn', '甲');
  left.close();
  const editor = await open();
  editor.form.change('client_cn', '乙');
  ledger.answerSave = async () => ({ fault: 'socket' });
  await editor.save();
  ledger.answerSave = undefined;
  editor.restoreDraft();
  await editor.save();
  expect([...ledger.book.values()].map(({ client_cn }) => client_cn)).toEqual(['乙', '甲']);
  // 乙's save is still unanswered: saving its draft does not add the order again.
  const next = await open();
  expect(next.draftName).toBe('乙');
  next.restoreDraft();
  await next.save();
  expect(ledger.book.size).toBe(2);
});

// The draft is restored while the save is out. The form must not take the words in at that moment,
// as they were not part of what was sent: the note stays empty and the draft is still on offer
// afterwards.
test.each([7, undefined])(
  'a draft that is tapped while an order goes out does not pass for saved with it (order %j)',
  async (bookingId) => {
    const { open, ledger } = await openLedger([furina]);
    const left = await open({ bookingId });
    left.form.change('note', '带伞');
    left.close();
    const editor = await open({ bookingId });
    editor.form.change('client_cn', '乙');
    const saving = editor.save();
    editor.restoreDraft();
    await saving;
    const { client_cn, note } = editor.form.all.value;
    expect([client_cn, note, [...ledger.book.values()].at(-1)]).toMatchObject([
      '乙',
      '',
      { client_cn: '乙' },
    ]);
    expect((await open({ bookingId })).offersDraft).toBe(true);
  },
);

// The deposit is typed as 150 while the price rises from 300 to 400 elsewhere. Restoring keeps the
// new price and status and calculates the balance anew: 400 less 150 is 250. When the book holds
// the same note and deposit, the draft has nothing left to add and is deleted.
test('a draft outlives what changes elsewhere, brings back only what was typed, and ends once that is there', async () => {
  const { open, phone, ledger } = await openLedger([{ ...furina, price_total: 30_000, deposit: 10_000 }]);
  const editor = await open({ bookingId: 7 });
  editor.form.change('note', '三号馆');
  editor.form.change('deposit', '150');
  editor.close();
  const changed = { ...furina, price_total: 40_000, deposit: 10_000, balance: 30_000, status: 2 };
  ledger.book.set(7, { ...changed, updated_at: 'v2' });
  const second = await open({ bookingId: 7 });
  expect([second.offersDraft, second.form.all.value.note]).toEqual([true, '']);
  second.restoreDraft();
  const restored = { note: '三号馆', status: 2, price_total: '400', deposit: '150', balance: '250' };
  expect(second.form.all.value).toMatchObject(restored);
  second.close();
  ledger.book.set(7, { ...changed, note: '三号馆', deposit: 15_000, balance: 25_000, updated_at: 'v3' });
  expect((await open({ bookingId: 7 })).offersDraft).toBe(false);
  await vi.runAllTimersAsync();
  expect(drafts(phone)).toEqual([]);
});

// The second form saves a status, and the first takes it in while its note and its balance of 20
// stay as typed. Its own words are not offered to it as a draft while it is open, only to the next
// form after it was closed.
test('a change made elsewhere arrives around what is being typed', async () => {
  const { open, ledger } = await openLedger([furina]);
  const editor = await open({ bookingId: 7 });
  const other = await open({ bookingId: 7 });
  editor.form.change('note', '三号馆');
  editor.form.change('balance', '20');
  other.form.change('status', 4);
  await other.save();
  await vi.runAllTimersAsync();
  const shown = { status: 4, note: '三号馆', balance: '20', character_path };
  expect(editor.form.all.value).toMatchObject(shown);
  expect(editor.offersDraft).toBe(false);
  editor.close();
  expect((await open({ bookingId: 7 })).offersDraft).toBe(true);
  expect(ledger.book.get(7)).not.toMatchObject({ note: '三号馆' });
});

// Price and deposit were not touched here, so the other phone's values stay in the book. The
// costume was changed on both sides, and there the one typed in this form wins.
test('saving leaves alone what another phone has changed since the order was opened', async () => {
  const { open, ledger } = await openLedger([furina]);
  const editor = await open({ bookingId: 7 });
  ledger.book.set(7, {
    ...furina,
    price_total: 8000,
    deposit_received: true,
    costume: '礼服',
    updated_at: 'v2',
  });
  editor.form.change('note', '带反光板');
  editor.form.change('costume', '常服');
  await editor.save();
  const saved = { price_total: 8000, deposit_received: true, costume: '常服', note: '带反光板' };
  expect(ledger.book.get(7)).toMatchObject(saved);
  expect(editor.form.all.value).toMatchObject({ price_total: '80', note: '带反光板' });
  // The first save has loaded the price of 80. As nobody typed it here, the next save does not send it back.
  ledger.book.set(7, { ...ledger.book.get(7), price_total: 9000 });
  editor.form.change('note', '带伞');
  await editor.save();
  expect(ledger.book.get(7)).toMatchObject({ price_total: 9000, note: '带伞' });
});

/** Price 300, deposit 100 when the form opened; the other phone has made the price 400 since. */
test.each<[string, Partial<Record<'deposit' | 'balance' | 'note', string>>, JsonObject, number]>([
  ['follows both', { deposit: '150' }, {}, 25_000],
  ['stays as it was typed', { deposit: '150', balance: '180' }, {}, 18_000],
  ['stays as it was agreed', { note: '三号馆' }, { balance: 28_000 }, 28_000],
])('the balance of an order that two phones change %s', async (_, typed, agreed, balance) => {
  // With the new price of 400, a typed deposit of 150 gives a balance of 250. A balance typed as
  // 180 is kept, and so are the 280 that the other phone has set by hand.
  const money = { price_total: 30_000, deposit: 10_000, balance: 20_000 };
  const { open, ledger } = await openLedger([{ ...furina, ...money }]);
  const [saving, following] = [await open({ bookingId: 7 }), await open({ bookingId: 7 })];
  ledger.book.set(7, { ...furina, ...money, price_total: 40_000, balance: 30_000, ...agreed });
  for (const [key, text] of Object.entries(typed)) {
    for (const { form } of [saving, following]) form.change(key as 'note', text);
  }
  tellLedgerChanged(saving);
  await vi.runAllTimersAsync();
  expect(following.form.all.value.balance).toBe(String(balance / 100));
  // A balance that was calculated still follows the price.
  following.form.change('price_total', '500');
  const isTyped = 'balance' in typed;
  // At a price of 500 the balance is 350 after a deposit of 150, and 400 after the unchanged 100.
  // The typed 180 does not move.
  expect(following.form.all.value.balance).toBe(isTyped ? '180' : 'deposit' in typed ? '350' : '400');
  await saving.save();
  expect(ledger.book.get(7)).toMatchObject({ price_total: 40_000, balance });
});

/**
 * The balance is the price less the deposit: 300 less 100 is 200.
 */
const money = { price_total: 30_000, deposit: 10_000, balance: 20_000 };
const morning = { date: '2026-05-01', start_time: '10:00', end_time: '10:30' };
/**
 * Only the price has risen; with the deposit still at 100 the balance becomes 300.
 */
const dearer = { price_total: 40_000, balance: 30_000 };

/** What is typed here, what the other phone has saved meanwhile, and what the form shows of both. */
const tornPayments: [string, Partial<OrderFields>, JsonObject, Partial<OrderFields>][] = [
  ['尾款', { balance_received: true }, dearer, { balance: '300', balance_received: false }],
  ['尾款', { price_total: '400' }, { balance_received: true }, { balance: '200', balance_received: true }],
  [
    '定金',
    { deposit_received: true },
    { deposit: 15_000, balance: 15_000 },
    { deposit: '150', deposit_received: false, balance: '150' },
  ],
  [
    '定金',
    { deposit: '150' },
    { deposit_received: true },
    { deposit: '100', deposit_received: true, balance: '200' },
  ],
  [
    '时间',
    { start_time: '10:10' },
    { start_time: '14:00', end_time: '14:30' },
    { start_time: '14:00', end_time: '14:30' },
  ],
];

// A tick made beside a balance of 200 must not count for the 300 that another phone has set since.
// The form therefore shows the other phone's values for the part in conflict, drops what was typed
// there and names the part. This has to hold for saving, for following a change and for restoring
// a draft alike.
test.each(['saved', 'shown again', 'brought back'])(
  'a tick and an amount, or a start and an end, are never joined from two phones unseen: %s',
  async (way) => {
    for (const [part, typed, theirs, shown] of tornPayments) {
      const { open, ledger } = await openLedger([{ ...furina, ...money, ...morning }]);
      let editor = await open({ bookingId: 7 });
      // The note belongs to none of the parts in conflict, so it has to outlast each of them.
      for (const [key, value] of Object.entries({ note: '三号馆', ...typed })) {
        editor.form.change(key as 'note', value as string);
      }
      const changed = { ...furina, ...money, ...morning, ...theirs, updated_at: 'v2' };
      ledger.book.set(7, changed);
      if (way === 'saved') await editor.save();
      if (way === 'shown again') await editor.follow();
      if (way === 'brought back') {
        editor.close();
        editor = await open({ bookingId: 7 });
        editor.restoreDraft();
      }
      expect(editor.errorText.value).toBe(`${part}刚在别处改过，还没有保存，请核对。`);
      expect(editor.form.all.value).toMatchObject({ note: '三号馆', ...shown });
      // Compares the object itself: a save would have put a new one into the book, even with equal
      // fields.
      expect(ledger.book.get(7)).toBe(changed);
      // The user has seen the change: the next save goes through.
      editor.form.change('balance_received', true);
      await editor.save();
      expect(editor.errorText.value).toBe('');
      expect(ledger.book.get(7)).toMatchObject({ note: '三号馆', balance_received: true });
      editor.close();
    }
  },
);

// The tick in the draft was made when the balance was 200. This phone itself has raised the price
// since, which makes it 300, so the tick is dropped with a message. The newer note is not replaced
// by the older one either.
test('a tick on offer is not joined unseen with an amount that was saved since, whatever else was', async () => {
  const { open, ledger } = await openLedger([{ ...furina, ...money }]);
  const first = await open({ bookingId: 7 });
  first.form.change('balance_received', true);
  first.form.change('note', '三号馆');
  first.close();
  const next = await open({ bookingId: 7 });
  next.form.change('price_total', '400');
  next.form.change('note', '四号馆');
  await next.save();
  next.restoreDraft();
  expect(next.errorText.value).toBe('尾款刚在别处改过，还没有保存，请核对。');
  const seen = { note: '四号馆', balance: '300', balance_received: false };
  expect([next.form.all.value, ledger.book.get(7)]).toMatchObject([seen, { balance_received: false }]);
});

// The draft holds a start of 10:10 and a deposit of 150. The time is refused because of the other
// phone's change, and the deposit is left out because 200 was saved after it was typed: 300 less
// 200 gives the balance of 100.
test('a time on offer that contradicts the other phone brings back no amount that was saved since', async () => {
  const { open, ledger } = await openLedger([{ ...furina, ...money, ...morning }]);
  const first = await open({ bookingId: 7 });
  first.form.change('start_time', '10:10');
  first.form.change('deposit', '150');
  first.close();
  const moved = { start_time: '14:00', end_time: '14:30' };
  ledger.book.set(7, { ...ledger.book.get(7), ...moved });
  const next = await open({ bookingId: 7 });
  next.form.change('deposit', '200');
  await next.save();
  next.restoreDraft();
  expect(next.errorText.value).toBe('时间刚在别处改过，还没有保存，请核对。');
  expect(next.form.all.value).toMatchObject({ ...moved, deposit: '200', balance: '100' });
});

// The text and the tag belong together. Sending just the typed text would leave the tag that the
// other phone chose, and the order would name one character and point to another.
test('a character chosen from the tags on one phone and typed on the other comes whole from the later save', async () => {
  const chosen = { character_text: '芙宁娜', character_tag_id: 7, character_path };
  const { open, ledger } = await openLedger([{ ...furina, character_path: [] }]);
  const editor = await open({ bookingId: 7 });
  editor.form.change('character_text', '白素贞');
  ledger.book.set(7, { ...furina, ...chosen });
  await editor.save();
  expect(ledger.book.get(7)).toMatchObject({ character_text: '白素贞', character_tag_id: null });
});

// The lost save has stored 300 with a deposit of 100, and the other phone has marked the balance
// of 200 as received. Raising the price to 400 would turn that into 300 received, so the form
// shows the stored state first. After the user has typed 300, the same order is changed and none
// is added.
test('a new order whose answer was lost is saved once its payment, changed elsewhere, was looked at', async () => {
  const { open, ledger } = await openLedger();
  const editor = await open();
  for (const [key, text] of [
    ['client_cn', '小白'],
    ['price_total', '300'],
    ['deposit', '100'],
  ] as const) {
    editor.form.change(key, text);
  }
  ledger.answerSave = async () => ({ fault: 'socket' });
  await editor.save();
  ledger.answerSave = undefined;
  const [id, order] = [...ledger.book][0]!;
  ledger.book.set(id, { ...order, balance_received: true });
  editor.form.change('price_total', '400');
  await editor.save();
  expect(editor.errorText.value).toBe('尾款刚在别处改过，还没有保存，请核对。');
  expect(editor.form.all.value).toMatchObject({ balance: '200', balance_received: true });
  editor.form.change('balance', '300');
  await editor.save();
  expect([editor.errorText.value, ...ledger.book.values()]).toEqual([
    '',
    expect.objectContaining({ price_total: 40_000, balance: 30_000, balance_received: true }),
  ]);
});

// The tick in the book comes from this phone's own save, whose answer was lost. It must not be
// taken for a change made elsewhere, or correcting the balance to 250 would be refused.
test('an amount is corrected beside its tick, also after a save whose answer was lost', async () => {
  const { open, ledger } = await openLedger([{ ...furina, ...money }]);
  const editor = await open({ bookingId: 7 });
  editor.form.change('balance_received', true);
  const answer = deferred<TestAnswer>();
  ledger.answerSave = () => answer.promise;
  const saving = editor.save();
  // Lets the save reach the book before the network is cut. With the network gone, the editor
  // cannot read the order again after the failure.
  await vi.advanceTimersByTimeAsync(0);
  ledger.isReachable = false;
  answer.resolve({ fault: 'socket' });
  await saving;
  ledger.isReachable = true;
  ledger.answerSave = undefined;
  editor.form.change('balance', '250');
  await editor.save();
  expect([editor.errorText.value, ledger.book.get(7)]).toEqual([
    '',
    expect.objectContaining({ balance: 25_000, balance_received: true }),
  ]);
});

// The save has not reached the book when the second form is opened. That form has to wait for it,
// as a load that went ahead would show the old status.
test('an order opened again while its save is under way holds what was saved', async () => {
  const { ledger, open } = await openLedger([furina]);
  const arrival = deferred<void>();
  const first = await open({ bookingId: 7 });
  first.form.change('status', 2);
  ledger.delaySave = arrival.promise;
  const saving = first.save();
  first.close();
  const second = open({ bookingId: 7 });
  await vi.advanceTimersByTimeAsync(100);
  arrival.resolve();
  await saving;
  expect((await second).form.all.value.status).toBe(2);
});

// While the first order is out it may still succeed, so the next form does not offer it. After its
// answer is lost it is offered there, and the name already typed in that form stays.
test('the next client can be typed while an order goes out, and is offered it once that has failed', async () => {
  const { ledger, open } = await openLedger();
  const arrival = deferred<void>();
  ledger.delaySave = arrival.promise;
  const first = await open();
  first.form.change('client_cn', '甲');
  const saving = first.save();
  first.close();
  const next = await open();
  next.form.change('client_cn', '乙');
  await vi.advanceTimersByTimeAsync(500);
  expect(next.offersDraft).toBe(false);
  ledger.answerSave = async () => ({ fault: 'socket' });
  arrival.resolve();
  await saving;
  await vi.advanceTimersByTimeAsync(500);
  expect([next.draftName, next.form.all.value.client_cn]).toEqual(['甲', '乙']);
});

// The first save stays unanswered and does not reach the book. Its order may still arrive, so a
// later form must not offer it, even after another order has been saved in between.
test('an order that still goes out is not offered once more after a later one was saved', async () => {
  const { ledger, open } = await openLedger();
  ledger.delaySave = new Promise(() => {});
  const first = await open();
  first.form.change('client_cn', '甲');
  void first.save();
  first.close();
  const second = await open();
  ledger.delaySave = undefined;
  second.form.change('client_cn', '乙');
  await second.save();
  second.close();
  expect([ledger.book.size, (await open()).offersDraft]).toEqual([1, false]);
});

// The typed note would be stored again on closing if the editor did not know that its order is
// gone. The page that opens is that of the event which the order belonged to.
test('deleting drops the draft and returns to the event', async () => {
  const { open, phone, opened, ledger } = await openLedger([{ ...furina, event_id: 12 }]);
  const editor = await open({ bookingId: 7 });
  editor.form.change('note', '三号馆');
  await editor.deleteOrder();
  editor.close();
  await vi.runAllTimersAsync();
  expect([ledger.book.size, drafts(phone), opened]).toEqual([0, [], ['/mini-apps/bookings/events/12']]);
});

// Without a start there is nothing to add to, so the first call changes nothing. From 23:40, 30
// minutes would end at 00:10, which is earlier than the start as a time of day, so the end stays
// empty; 15 minutes give 23:55.
test('a quick duration needs a start and ends before midnight', async () => {
  const { open } = await openLedger();
  const editor = await open();
  editor.chooseDuration(30);
  editor.form.change('start_time', '23:40');
  editor.chooseDuration(30);
  expect(editor.form.all.value.end_time).toBe('');
  editor.chooseDuration(15);
  expect(editor.form.all.value.end_time).toBe('23:55');
});
