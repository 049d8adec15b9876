import type { ApiClient } from '../../net/api-client.ts';
import type { ListedRecord } from '../../state/saving/first-save.ts';
import { type JsonObject, jsonIntOrNull } from '../../values/json.ts';
import { EventsApi } from '../events/events-api.ts';
import { type BookingOrderRecord, readOrder, writeOrder } from './order-record.ts';

/** What the service takes of an order: everything but `character_path`, which only the app shows. */
export function bodyOf(record: BookingOrderRecord): JsonObject {
  const { character_path: _, ...body } = record;
  return body;
}

/** The orders of the same event as the `sent` one, or those without an event. */
export async function listOrders(
  client: ApiClient,
  sent: JsonObject,
  today: string,
): Promise<ListedRecord[]> {
  const { event_id, date } = readOrder(sent);
  return (await new EventsApi(client).fetchOrderRecords(event_id, date, today)).map(listedOf);
}

/** The orders of the same client that `listOrders` leaves out. */
export async function listOrdersElsewhere(
  client: ApiClient,
  sent: JsonObject,
  today: string,
  signal?: AbortSignal,
): Promise<ListedRecord[]> {
  const { client_cn, event_id, date } = readOrder(sent);
  if (!client_cn) return [];
  const orders = await new EventsApi(client).fetchOtherOrderRecords(event_id, date, today, signal);
  return orders.filter((order) => readOrder(order).client_cn === client_cn).map(listedOf);
}

const listedOf = (order: JsonObject): ListedRecord => ({
  id: jsonIntOrNull(order.booking_id) ?? 0,
  body: bodyOf(writeOrder(readOrder(order))),
});
