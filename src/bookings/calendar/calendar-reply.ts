import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  isJsonObject,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';
import { type LedgerEvent, readLedgerEvent } from '../common/ledger-event.ts';
import { type ListedOrder, readListedOrder } from '../common/listed-order.ts';
import { type ListedTodo, readListedTodo } from '../common/listed-todo.ts';

/** The orders whose pictures are due on a day; those of an event are one entry. */
const readDue = (json: JsonObject) => ({
  date: textOrEmpty(json.date),
  group: textOrEmpty(json.group),
  count: jsonIntOrNull(json.count) ?? 0,
  eventId: jsonIntOrNull(json.event_id),
  eventTitle: textOrEmpty(json.event_title),
  orderIds: asStringList(json.booking_ids),
  characters: asStringList(json.characters),
});
export type DeliveryDue = ReturnType<typeof readDue>;

/** An appearance that the user has announced on their card. */
const readAppearance = (json: JsonObject) => ({
  id: textOrEmpty(json.id),
  date: textOrEmpty(json.date),
  endDate: textOrEmpty(json.end_date) || textOrEmpty(json.date),
  time: textOrEmpty(json.time),
  title: textOrEmpty(json.title),
  isLive: json.live === true,
  venue: textOrEmpty(json.venue),
  role: textOrEmpty(json.role),
});
export type Appearance = ReturnType<typeof readAppearance>;

/** A shoot that is planned without an order. */
const readPlan = (json: JsonObject) => ({
  id: jsonIntOrNull(json.plan_id) ?? 0,
  date: textOrEmpty(json.date),
  startTime: textOrEmpty(json.start),
  endTime: textOrEmpty(json.end),
  title: textOrEmpty(json.title),
  scene: textOrEmpty(json.scene),
  characters: asStringList(json.characters),
  queueName: textOrEmpty(json.queue_name),
  path: textOrEmpty(json.url),
});
export type PlannedShoot = ReturnType<typeof readPlan>;

/** Either a day off, or a working weekend day that makes up for one. */
const readHoliday = (json: JsonObject) => ({ isOff: json.kind === 'off', name: textOrEmpty(json.name) });
export type Holiday = ReturnType<typeof readHoliday>;

/** The entries of the calendar, by their key in the reply. */
interface EntryKinds {
  readonly bookings: ListedOrder;
  readonly dues: DeliveryDue;
  readonly schedule: Appearance;
  readonly events: LedgerEvent;
  readonly todos: ListedTodo;
  readonly plans: PlannedShoot;
}

export type EntryKind = keyof EntryKinds;
export type EntryOf<Kind extends EntryKind> = EntryKinds[Kind];
export type EntryLists = { readonly [Kind in EntryKind]: readonly EntryOf<Kind>[] };

/** The entries and holidays of some days. */
export interface CalendarReply extends EntryLists {
  readonly holidays: ReadonlyMap<string, Holiday>;
}

export const readCalendar = (reply: JsonObject): CalendarReply => ({
  bookings: asJsonMapList(reply.bookings).map(readListedOrder),
  dues: asJsonMapList(reply.dues).map(readDue),
  schedule: asJsonMapList(reply.schedule).map(readAppearance),
  events: asJsonMapList(reply.events).map(readLedgerEvent),
  todos: asJsonMapList(reply.todos).map(readListedTodo),
  plans: asJsonMapList(reply.plans).map(readPlan),
  holidays: new Map(
    Object.entries(asJsonMap(reply.holidays)).flatMap(([day, json]) =>
      isJsonObject(json) ? [[day, readHoliday(json)]] : [],
    ),
  ),
});
