import type { JsonObject } from '../../net/api-error.ts';
import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  isJsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../../net/json.ts';
import { type LedgerEvent, readLedgerEvent } from '../common/ledger-event.ts';
import { type ListedOrder, readListedOrder } from '../common/listed-order.ts';
import { type ListedTodo, readListedTodo } from '../common/listed-todo.ts';

/** The orders that are to be delivered by a day, those of an event together. */
export interface DeliveryDue {
  readonly date: string;
  readonly group: string;
  readonly count: number;
  readonly eventId: number | undefined;
  readonly eventTitle: string;
  readonly orderIds: readonly string[];
  readonly characters: readonly string[];
}

/** Something that the user's card says of a day. */
export interface Appearance {
  readonly id: string;
  readonly date: string;
  readonly endDate: string;
  readonly time: string;
  readonly title: string;
  readonly isLive: boolean;
  readonly venue: string;
  readonly role: string;
}

/** A shoot that is planned without an order. */
export interface PlannedShoot {
  readonly id: number;
  readonly date: string;
  readonly startTime: string;
  readonly endTime: string;
  readonly title: string;
  readonly scene: string;
  readonly characters: readonly string[];
  readonly queueName: string;
  readonly path: string;
}

export interface Holiday {
  /** Else it is worked to make up for a day off. */
  readonly isOff: boolean;
  readonly name: string;
}

/** What the calendar holds, by kind. */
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
/** Each list in the order of the reply. */
export type EntryLists = { readonly [Kind in EntryKind]: readonly EntryOf<Kind>[] };

/** A stretch of the calendar. */
export interface CalendarReply extends EntryLists {
  readonly holidays: ReadonlyMap<string, Holiday>;
}

const readDue = (json: JsonObject): DeliveryDue => ({
  date: textOrEmpty(json.date),
  group: textOrEmpty(json.group),
  count: jsonIntOrNull(json.count) ?? 0,
  eventId: jsonIntOrNull(json.event_id),
  eventTitle: textOrEmpty(json.event_title),
  orderIds: asStringList(json.booking_ids),
  characters: asStringList(json.characters),
});

const readAppearance = (json: JsonObject): Appearance => ({
  id: textOrEmpty(json.id),
  date: textOrEmpty(json.date),
  endDate: textOrEmpty(json.end_date) || textOrEmpty(json.date),
  time: textOrEmpty(json.time),
  title: textOrEmpty(json.title),
  isLive: json.live === true,
  venue: textOrEmpty(json.venue),
  role: textOrEmpty(json.role),
});

const readPlan = (json: JsonObject): PlannedShoot => ({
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

export const readCalendar = (reply: JsonObject): CalendarReply => ({
  bookings: asJsonMapList(reply.bookings).map(readListedOrder),
  dues: asJsonMapList(reply.dues).map(readDue),
  schedule: asJsonMapList(reply.schedule).map(readAppearance),
  events: asJsonMapList(reply.events).map(readLedgerEvent),
  todos: asJsonMapList(reply.todos).map(readListedTodo),
  plans: asJsonMapList(reply.plans).map(readPlan),
  holidays: new Map(
    Object.entries(asJsonMap(reply.holidays)).flatMap(([day, json]) =>
      isJsonObject(json) ? [[day, { isOff: json.kind === 'off', name: textOrEmpty(json.name) }]] : [],
    ),
  ),
});
