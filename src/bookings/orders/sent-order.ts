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

/** Orders whose save was answered: none of them is one whose answer was lost, however alike. */
const answered = new WeakMap<ApiClient, Set<number>>();

export function noteAnsweredOrder(client: ApiClient, id: number): void {
  answered.set(client, (answered.get(client) ?? new Set()).add(id));
}

/** The id of an order that was sent before, when it has arrived. */
export async function findSentOrder(
  client: ApiClient,
  sent: JsonObject,
  today: string,
): Promise<number | undefined> {
  const api = new EventsApi(client);
  const eventId = jsonIntOrNull(sent.event_id);
  const orders =
    eventId === undefined
      ? asJsonMapList((await api.fetchBookingsHome(today)).standalone)
      : asJsonMapList((await api.fetchEvent(eventId, today)).bookings);
  const wanted = contentOf(sent);
  const ids = orders
    .filter((order) => contentOf(order) === wanted)
    .map((order) => jsonIntOrNull(order.booking_id) ?? 0)
    .filter((id) => !answered.get(client)?.has(id));
  // The newest: an earlier order may be just the same.
  return ids.length === 0 ? undefined : Math.max(...ids);
}

const contentOf = (order: JsonObject) => JSON.stringify(bodyOf(writeOrder(readOrder(order))));
