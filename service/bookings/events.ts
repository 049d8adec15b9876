/*
 * Serves the requests about events and about orders that belong to none, out of the ledger held
 * for the calling user. What a client sends for an event passes through readEvent before the
 * ledger takes it, and events go out through describeEvent, which counts their stats afresh from
 * the orders. Days and times are compared as plain text, which puts them in time order because
 * they are written year or hour first with fixed widths. Nothing derived is stored: phases, years
 * and the split into past and coming are worked out from today on each request.
 */
import { eventKinds, orderStatus } from '../../src/bookings/common/ledger-codes.ts';
import type { EventPhase } from '../../src/bookings/events/event-phases.ts';
import { addDays, addMonths, daysBetween, formatMonthDayWeekday } from '../../src/values/days.ts';
import { badRequest, get, type Json, post, put, type Route, remove } from '../core/area.ts';
import { idOf, readCode, readDay, readFlag, readText, readTrimmed, todayOf } from '../core/read-fields.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import { type BookingEvent, type EventFields, emptyEvent, type Order } from './ledger-records.ts';

/**
 * A cancelled order stays in the ledger, so whoever counts or publishes orders has to leave it out
 * through this test.
 */
export const isLive = (order: Order): boolean => order.status !== orderStatus.cancelled;

/** Sorts by day and time; orders without a date or time come last. */
export function compareOrders(a: Order, b: Order): number {
  // The fillers sort behind real values: an order without a time follows the timed ones of its
  // day, and one without a date follows them all. Equal keys fall back to the booking id, which
  // keeps the result stable.
  const key = (order: Order) => `${order.date ?? '9999'} ${order.start_time ?? '99:99'}`;
  return key(a) < key(b) ? -1 : key(a) > key(b) ? 1 : a.booking_id - b.booking_id;
}

/**
 * Cancelled orders are included; callers filter them where needed. The filter makes a new array,
 * so sorting leaves the ledger's own order alone.
 */
export const ordersOfEvent = (ledger: Ledger, eventId: number): Order[] =>
  ledger.data.orders.filter((order) => order.event_id === eventId).sort(compareOrders);

/**
 * Both ends count, hence the + 1: from 2026-11-13 to 2026-11-15 daysBetween gives 2 and the list
 * has 3 days.
 */
export const daysOfEvent = (event: BookingEvent): string[] =>
  Array.from({ length: daysBetween(event.start_date, event.end_date) + 1 }, (_, index) =>
    addDays(event.start_date, index),
  );

/** Orders without an event: `recent` ones for the home list, `earlier` than a year ago for lists by year. */
function singleOrders({ data }: Ledger, today: string) {
  // Takes year and month from addMonths but the day from today, so 2026-11-14 gives 2025-11-14. On
  // 29 February the result may be a day that does not exist, which still compares correctly as
  // text.
  const yearAgo = addMonths(today, -12).slice(0, 7) + today.slice(7);
  const orders = data.orders.filter((order) => order.event_id === null).sort(compareOrders);
  const isPast = ({ date }: Order) => date !== null && date < today;
  const isEarlier = ({ date }: Order) => date !== null && date < yearAgo;
  // Past orders come out of the ascending list, so reversing puts the newest first; orders without
  // a date are not past and stay with the coming ones.
  const newestFirst = orders.filter(isPast).reverse();
  return {
    recent: [
      ...orders.filter((order) => !isPast(order)),
      ...newestFirst.filter((order) => !isEarlier(order)),
    ],
    earlier: newestFirst.filter(isEarlier),
  };
}

const yearOf = ({ date }: Order): string => date?.slice(0, 4) ?? '';

/**
 * Both the first and the last day count as ongoing.
 */
function phaseOf(event: BookingEvent, today: string): EventPhase {
  if (today < event.start_date) return 'upcoming';
  return today > event.end_date ? 'ended' : 'ongoing';
}

/**
 * Cancelled orders enter none of the figures, the photo sum included.
 */
function describeEvent(ledger: Ledger, event: BookingEvent, today: string): Json {
  const orders = ledger.data.orders.filter((order) => order.event_id === event.event_id && isLive(order));
  // Whatever is live and no longer booked counts as shot, so delivered orders are counted in both
  // shot and delivered.
  const shot = orders.filter((order) => order.status !== orderStatus.booked);
  return {
    ...event,
    dates: daysOfEvent(event),
    phase: phaseOf(event, today),
    stats: {
      count: orders.length,
      photos: orders.reduce((sum, order) => sum + order.photo_count, 0),
      shot: shot.length,
      delivered: shot.filter((order) => order.status === orderStatus.delivered).length,
    },
  };
}

/** In days. */
export const longestEvent = 60;

/**
 * Lays the body over the held fields, so a change may send just what differs, and then checks the
 * whole. Only the fields listed in the result get through; an event_id in the body has no effect.
 */
function readEvent(held: EventFields, body: Json): EventFields {
  const given = { ...held, ...body };
  const title = readTrimmed(given, 'title', '标题', 80);
  if (title === '') throw badRequest('请填写标题。');
  const start_date = readDay(given, 'start_date');
  // An empty or null end makes a one-day event.
  const end_date = given.end_date ? readDay(given, 'end_date') : start_date;
  if (end_date < start_date) throw badRequest('结束日期不能早于开始日期。');
  // The difference is one less than the number of days: 59 is an event of 60 days and passes, 60
  // would be 61 days and is refused.
  if (daysBetween(start_date, end_date) >= longestEvent)
    throw badRequest(`一场漫展最长 ${longestEvent} 天。`);
  return {
    title,
    kind: readCode(given, 'kind', eventKinds),
    start_date,
    end_date,
    city: readTrimmed(given, 'city', '城市', 40),
    venue: readTrimmed(given, 'venue', '场馆', 80),
    note: readText(given, 'note', '备注', 1000),
  };
}

/** The day's orders as a text to post; names only where the user wants them shown. */
function sheetText(ledger: Ledger, event: BookingEvent, date: string, mode: string): string {
  // An empty date takes in all days of the event and drops the day from the heading.
  const lines = sheetRows(ledger, event, date, mode).map(({ time, who }) => `${time} ${who}`);
  const head = [event.title, date ? formatMonthDayWeekday(date) : '', event.venue].filter(
    (part) => part !== '',
  );
  return [head.join(' · '), ...(lines.length > 0 ? lines : ['还没有排单。'])].join('\n');
}

/**
 * Names appear only in mode 'cn' and only if the order has one; any other mode, even an unknown
 * one, shows the slot as taken. An order without an end shows its start alone.
 */
export function sheetRows(
  ledger: Ledger,
  event: BookingEvent,
  date: string,
  mode: string,
): { time: string; who: string }[] {
  return ordersOfEvent(ledger, event.event_id)
    .filter((order) => isLive(order) && (date === '' || order.date === date))
    .map((order) => ({
      time: order.start_time
        ? [order.start_time, order.end_time].filter((time) => time !== null).join('–')
        : '时间待定',
      who: mode === 'cn' && order.client_cn !== '' ? order.client_cn : '已约',
    }));
}

export const eventRoutes = (ledgers: Ledgers): Route[] => [
  get('/api/bookings/home', (call) => {
    const ledger = ledgers.of(call.userId);
    const today = todayOf(call, ledgers.context.now());
    const events = ledger.data.events.filter((event) => event.archived_at === null);
    const ended = events.filter((event) => event.end_date < today);
    const current = events.filter((event) => event.end_date >= today);
    const { recent, earlier } = singleOrders(ledger, today);
    // The earlier orders come newest first and a Set keeps the order of insertion, so the years
    // run from newest to oldest.
    const years = [...new Set(earlier.map(yearOf))];
    // Current and coming events run from the earliest start, ended ones follow with the latest
    // first.
    return {
      events: [...current.sort(byStart), ...ended.sort(byStart).reverse()].map((event) =>
        describeEvent(ledger, event, today),
      ),
      standalone: recent.map((order) => ledger.describeOrder(order)),
      earlier_years: years.map((year) => ({
        year,
        count: earlier.filter((order) => yearOf(order) === year).length,
      })),
      archived_count: ledger.data.events.length - events.length,
    };
  }),

  get('/api/bookings/home/:year', (call) => {
    const ledger = ledgers.of(call.userId);
    // Uses the same split as the home list, so the orders of a year match the count shown there
    // for the same day.
    const { earlier } = singleOrders(ledger, todayOf(call, ledgers.context.now()));
    const orders = earlier.filter((order) => yearOf(order) === call.params.year);
    return { standalone: orders.map((order) => ledger.describeOrder(order)) };
  }),

  get('/api/bookings/archived', (call) => {
    const ledger = ledgers.of(call.userId);
    const today = todayOf(call, ledgers.context.now());
    const archived = ledger.data.events.filter((event) => event.archived_at !== null);
    return {
      events: archived
        .sort(byStart)
        .reverse()
        .map((event) => describeEvent(ledger, event, today)),
    };
  }),

  post('/api/bookings/events', (call) => {
    const ledger = ledgers.of(call.userId);
    const today = todayOf(call, ledgers.context.now());
    // Today stands in as the start when the body names none.
    const fields = readEvent({ ...emptyEvent, start_date: today }, call.body);
    const event = ledger.events.add({ ...fields, archived_at: null, updated_at: ledger.stamp() });
    return { event: describeEvent(ledger, event, today) };
  }),

  get('/api/bookings/events/:id', (call) => {
    const ledger = ledgers.of(call.userId);
    const event = ledger.events.get(call.params.id);
    return {
      event: describeEvent(ledger, event, todayOf(call, ledgers.context.now())),
      bookings: ordersOfEvent(ledger, event.event_id).map((order) => ledger.describeOrder(order)),
    };
  }),

  put('/api/bookings/events/:id', (call) => {
    const ledger = ledgers.of(call.userId);
    const event = ledger.events.get(call.params.id);
    ledger.events.change(event, readEvent(event, call.body));
    return { event: describeEvent(ledger, event, todayOf(call, ledgers.context.now())) };
  }),

  remove('/api/bookings/events/:id', (call) => {
    const ledger = ledgers.of(call.userId);
    const id = idOf(call);
    ledger.events.remove(id);
    // The orders outlive their event: they lose the link and turn up among the single orders.
    for (const order of ledger.data.orders) {
      if (order.event_id === id) ledger.orders.change(order, { event_id: null });
    }
    // Expenses are kept as well, so deleting an event does not change the money totals.
    for (const expense of ledger.data.expenses) if (expense.event_id === id) expense.event_id = null;
    for (const key of Object.keys(ledger.data.scheduleDrafts)) {
      // The space ends the id in the key; without it, removing event 1 would also drop the drafts
      // of event 12.
      if (key.startsWith(`${id} `)) delete ledger.data.scheduleDrafts[key];
    }
    return {};
  }),

  post('/api/bookings/events/:id/archive', (call) => {
    const ledger = ledgers.of(call.userId);
    const event = ledger.events.get(call.params.id);
    // Archiving twice keeps the first time stamp, and a false flag brings the event back.
    event.archived_at = readFlag(call.body, 'archived') ? (event.archived_at ?? ledger.stamp()) : null;
    return {};
  }),

  get('/api/bookings/events/:id/sheet', (call) => {
    const ledger = ledgers.of(call.userId);
    const event = ledger.events.get(call.params.id);
    // Without a mode the sheet shows no names.
    return { text: sheetText(ledger, event, call.query.get('date') ?? '', call.query.get('mode') ?? 'busy') };
  }),
];

/**
 * Declared after the routes that use it, which works because their handlers run once the module
 * has loaded.
 */
const byStart = (a: BookingEvent, b: BookingEvent) =>
  a.start_date < b.start_date ? -1 : a.start_date > b.start_date ? 1 : a.event_id - b.event_id;
