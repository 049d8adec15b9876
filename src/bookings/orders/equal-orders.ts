import type { ApiClient } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMapList, jsonIntOrNull } from '../../net/json.ts';
import { EventsApi } from '../events/events-api.ts';
import { readOrder, writeOrder } from './order-record.ts';

/** What the service takes of an order: everything but the way to its character. */
export function bodyOf(record: ReturnType<typeof writeOrder>): JsonObject {
  const { character_path: _, ...body } = record;
  return body;
}

/** The ids of the orders that the service has with just this content. */
export async function findEqualOrders(client: ApiClient, body: JsonObject, today: string): Promise<number[]> {
  const api = new EventsApi(client);
  const eventId = jsonIntOrNull(body.event_id);
  const orders =
    eventId === undefined
      ? asJsonMapList((await api.fetchBookingsHome(today)).standalone)
      : asJsonMapList((await api.fetchEvent(eventId, today)).bookings);
  const wanted = contentOf(body);
  return orders
    .filter((order) => contentOf(order) === wanted)
    .flatMap((order) => jsonIntOrNull(order.booking_id) ?? []);
}

const contentOf = (order: JsonObject) => JSON.stringify(bodyOf(writeOrder(readOrder(order))));
