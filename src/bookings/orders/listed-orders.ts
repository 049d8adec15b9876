import type { ApiClient } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import type { ListedRecord } from '../../state/first-save.ts';
import { EventsApi } from '../events/events-api.ts';
import { readOrder, writeOrder } from './order-record.ts';

/** What the service takes of an order: everything but the way to its character. */
export function bodyOf(record: ReturnType<typeof writeOrder>): JsonObject {
  const { character_path: _, ...body } = record;
  return body;
}

/** Those without an event; the ones of an earlier year only for a day in that year. */
async function fetchSingleOrders(api: EventsApi, date: string, today: string): Promise<JsonObject[]> {
  const { standalone, earlier_years } = await api.fetchBookingsHome(today);
  const year = asJsonMapList(earlier_years).find((one) => one.year === date.slice(0, 4));
  const earlier = year ? await api.fetchEarlierOrders(date.slice(0, 4), today) : [];
  return [...asJsonMapList(standalone), ...earlier];
}

/** The orders of the event for which one is sent, or those without an event. */
export async function listOrders(
  client: ApiClient,
  { event_id, date }: JsonObject,
  today: string,
): Promise<ListedRecord[]> {
  const api = new EventsApi(client);
  const eventId = jsonIntOrNull(event_id);
  const orders =
    eventId === undefined
      ? await fetchSingleOrders(api, textOrEmpty(date), today)
      : asJsonMapList((await api.fetchEvent(eventId, today)).bookings);
  return orders.map((order) => ({
    id: jsonIntOrNull(order.booking_id) ?? 0,
    body: bodyOf(writeOrder(readOrder(order))),
  }));
}
