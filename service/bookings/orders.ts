/*
 * Answers the booking form's requests about orders: the choices the form offers, client names, and
 * reading, adding, changing and deleting orders of the calling user. A request body goes through
 * readOrder, which lays it over the values held so far (emptyOrder for a new order) and builds a
 * full set of fields from the two. Adding and changing happen after that, so a body that is
 * refused there has not touched the ledger. Every route starts from ledgers.of(call.userId), which
 * ties the work to the caller's own ledger.
 */
import { isDeepStrictEqual } from 'node:util';
import {
  coopLabels,
  orderStatus,
  peopleLabels,
  statusLabels,
} from '../../src/bookings/common/ledger-codes.ts';
import { badRequest, get, type Json, post, put, type Route, remove } from '../core/area.ts';
import {
  readCents,
  readClock,
  readCode,
  readDay,
  readFlag,
  readOptional,
  readText,
  readTrimmed,
  readWhole,
  wholeOf,
} from '../core/read-fields.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import { emptyOrder, type Order, type OrderFields } from './ledger-records.ts';
import { mostImages } from './order-images.ts';
import { describePreset } from './presets.ts';

/** Reads an order from a request. A field that is left out keeps its value in `held`. */
export function readOrder(ledger: Ledger, held: OrderFields, body: Json): OrderFields {
  // The body comes last, so its values win over the held ones. A key sent as null wins too, and
  // that differs from leaving the key out. When an order is changed, `held` also carries keys such
  // as images; they go no further, because the fields below are picked one by one.
  const given: Json = { ...held, ...body };
  const text = (key: string, label: string, max: number) => readTrimmed(given, key, label, max);
  const day = (key: string) => readOptional(given, key, () => readDay(given, key));
  const clock = (key: string) => readOptional(given, key, () => readClock(given, key));
  // A day of payment counts only while its flag is on. Turning the flag off sets the day to null,
  // even if the body or the held order still has one.
  const received = (key: 'deposit_received' | 'balance_received') => {
    const flag = readFlag(given, key);
    return { flag, on: flag ? day(`${key}_on`) : null };
  };
  // Read ahead of the other fields because the status depends on it: an order marked as retouched
  // that needs no retouching falls back to shot. This also holds when a request merely turns the
  // flag off, as the status then comes from `held`.
  const needs_retouch = readFlag(given, 'needs_retouch');
  const status = readCode(given, 'status', statusLabels);
  const deposit = received('deposit_received');
  const balance = received('balance_received');
  const fields: OrderFields = {
    event_id: readLink(
      given,
      'event_id',
      held,
      (id) => ledger.events.find(id),
      '这场漫展已经不存在，请重新选择。',
    ),
    date: day('date'),
    start_time: clock('start_time'),
    end_time: clock('end_time'),
    client_cn: text('client_cn', 'CN', 80),
    client_contact: text('client_contact', '联系方式', 160),
    character_tag_id: readLink(
      given,
      'character_tag_id',
      held,
      (id) => ledger.tags.find((tag) => tag.tag_id === id),
      '这个角色 Tag 不存在，可以直接手填角色名。',
    ),
    character_text: text('character_text', '角色', 80),
    costume: text('costume', '服装 / 造型', 80),
    people: readCode(given, 'people', peopleLabels),
    photo_count: readWhole(given, 'photo_count', 0, 999_999, '张数不正确。'),
    coop: readCode(given, 'coop', coopLabels),
    coop_text: text('coop_text', '合作方式', 40),
    needs_retouch,
    price_total: readCents(given, 'price_total'),
    deposit: readCents(given, 'deposit'),
    balance: readCents(given, 'balance'),
    deliver_days: readOptional(given, 'deliver_days', () =>
      readWhole(given, 'deliver_days', 0, 3650, '交片天数要在 0–3650 之间。'),
    ),
    queue_id: readLink(
      given,
      'queue_id',
      held,
      (id) => ledger.queues.find((queue) => queue.queue_id === id),
      '这个例图队列已经不可用，请重新选择。',
    ),
    status: status === orderStatus.retouched && !needs_retouch ? orderStatus.shot : status,
    note: readText(given, 'note', '备注', 1000),
    deposit_received: deposit.flag,
    deposit_received_on: deposit.on,
    balance_received: balance.flag,
    balance_received_on: balance.on,
  };
  // Times are compared as text, which works for two-digit hours: '09:30' sorts before '10:00'.
  // Equal times are refused, and so is 23:00 to 01:00, since an order can't run past midnight.
  // With one of the two left empty there is nothing to compare.
  if (fields.start_time && fields.end_time && fields.end_time <= fields.start_time) {
    throw badRequest('结束时间要晚于开始时间。');
  }
  return fields;
}

/** The id of a linked record, which must exist unless the order has this link already. */
function readLink(
  given: Json,
  key: 'event_id' | 'character_tag_id' | 'queue_id',
  held: OrderFields,
  find: (id: number) => unknown,
  message: string,
): number | null {
  // A link that stays the same is not looked up. Without this, an order whose event or tag has
  // since gone could no longer be saved, even to correct its note.
  return readOptional(given, key, () => {
    const id = wholeOf(given[key]);
    if (id === undefined || (id !== held[key] && !find(id))) throw badRequest(message);
    return id;
  });
}

/**
 * Sets one status on several orders. Ids that the ledger doesn't find are dropped silently. Orders
 * that need no retouching are skipped when the status is retouched, whereas readOrder would turn
 * them to shot; the answer lists them apart, so that the caller can tell which ones kept their
 * status.
 */
function setStatus(ledger: Ledger, ids: unknown, status: number): Json {
  if (!Array.isArray(ids)) throw badRequest('请先选择要修改的单子。');
  const orders = ids.map((id) => ledger.orders.find(id)).filter((order) => order !== undefined);
  const skipped = orders.filter((order) => status === orderStatus.retouched && !order.needs_retouch);
  const updated = orders.filter((order) => !skipped.includes(order));
  for (const order of updated) ledger.orders.change(order, { status });
  return { updated: updated.map(idOfOrder), skipped: skipped.map(idOfOrder) };
}

const idOfOrder = (order: Order) => order.booking_id;

export const orderRoutes = (ledgers: Ledgers): Route[] => [
  get('/api/bookings/form-options', (call) => {
    const { queues, data } = ledgers.of(call.userId);
    // The filter below makes a new array, so sorting by latest start leaves the ledger's own list
    // in its order.
    const { events, presets } = data;
    return {
      events: events
        .filter((event) => event.archived_at === null)
        .sort((a, b) => (a.start_date < b.start_date ? 1 : -1))
        .map(({ event_id, title, start_date, end_date, city }) => ({
          event_id,
          title,
          start_date,
          end_date,
          city,
        })),
      queues,
      presets: presets.map(describePreset),
      limits: { note_images: mostImages },
      quick_durations: [15, 20, 30, 60],
    };
  }),

  get('/api/bookings/clients', (call) => {
    // Without `q` this is the empty text, which every name includes, so the answer is then the
    // first 30 clients.
    const wanted = (call.query.get('q') ?? '').trim().toLowerCase();
    const { orders } = ledgers.of(call.userId).data;
    const names = orders.map((order) => order.client_cn).filter((name) => name !== '');
    // A Set keeps the first of equal names, so reversing first ranks clients by their last order
    // in the list: 小白, 阿狸, 小白, 糯米 becomes 糯米, 小白, 阿狸. The filter has already made a copy, so
    // reversing in place doesn't touch the orders.
    const clients = [...new Set(names.reverse())];
    return { clients: clients.filter((name) => name.toLowerCase().includes(wanted)).slice(0, 30) };
  }),

  post('/api/bookings/orders', (call) => {
    const ledger = ledgers.of(call.userId);
    const fields = readOrder(ledger, emptyOrder, call.body);
    // This relies on emptyOrder coming out of readOrder unchanged. A default that a reader alters
    // would let an empty request through as an order.
    if (isDeepStrictEqual(fields, emptyOrder)) throw badRequest('请至少填写 CN、日期或漫展。');
    const order = ledger.orders.add({ ...fields, images: [], updated_at: ledger.stamp() });
    return { booking: ledger.describeOrder(order) };
  }),

  post('/api/bookings/orders/status', (call) => {
    const status = readCode(call.body, 'status', statusLabels);
    return setStatus(ledgers.of(call.userId), call.body.ids, status);
  }),

  get('/api/bookings/orders/:id', (call) => {
    const ledger = ledgers.of(call.userId);
    return { booking: ledger.describeOrder(ledger.orders.get(call.params.id)) };
  }),

  put('/api/bookings/orders/:id', (call) => {
    const ledger = ledgers.of(call.userId);
    const order = ledger.orders.get(call.params.id);
    ledger.orders.change(order, readOrder(ledger, order, call.body));
    return { booking: ledger.describeOrder(order) };
  }),

  remove('/api/bookings/orders/:id', (call) => {
    const ledger = ledgers.of(call.userId);
    // Looked up before the removal, because the images and the booking_id are still needed
    // afterwards.
    const order = ledger.orders.find(call.params.id);
    ledger.orders.remove(call.params.id);
    for (const image of order?.images ?? []) ledgers.context.store.removeFile(image.file);
    // To-dos outlive the order and just lose their link to it.
    for (const todo of ledger.data.todos) {
      if (todo.booking_id === order?.booking_id) todo.booking_id = null;
    }
    return {};
  }),
];
