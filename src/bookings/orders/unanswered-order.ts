import type { ApiClient } from '../../net/api-client.ts';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMapList, jsonIntOrNull } from '../../net/json.ts';
import { EventsApi } from '../events/events-api.ts';
import { readOrder, writeOrder } from './order-record.ts';

/**
 * The service certainly does not have the order. No answer, or a failure on its side, leaves that open;
 * an order that has arrived before is only gone when the service says so.
 */
export const isRefused = (error: unknown, hadArrived: boolean): boolean =>
  error instanceof ApiError &&
  (hadArrived ? error.status === 404 : error.status >= 400 && error.status < 500);

/** What the service takes of an order: everything but the way to its character. */
export function bodyOf(record: ReturnType<typeof writeOrder>): JsonObject {
  const { character_path: _, ...body } = record;
  return body;
}

/**
 * A new order whose answer was lost may have arrived all the same. Sending it again would enter it
 * twice, so this looks for it first; gives its id.
 */
export async function findUnansweredOrder(
  client: ApiClient,
  sent: JsonObject,
  today: string,
): Promise<number | undefined> {
  if (sent.booking_id) return jsonIntOrNull(sent.booking_id);
  const api = new EventsApi(client);
  const eventId = jsonIntOrNull(sent.event_id);
  const orders =
    eventId === undefined
      ? asJsonMapList((await api.fetchBookingsHome(today)).standalone)
      : asJsonMapList((await api.fetchEvent(eventId, today)).bookings);
  const wanted = contentOf(sent);
  // The newest: an earlier order may be just the same.
  const found = orders.filter((order) => contentOf(order) === wanted);
  return found.length === 0
    ? undefined
    : Math.max(...found.map((order) => jsonIntOrNull(order.booking_id) ?? 0));
}

const contentOf = (order: JsonObject) => JSON.stringify(bodyOf(writeOrder(readOrder(order))));
