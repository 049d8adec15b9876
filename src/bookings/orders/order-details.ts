import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { type LedgerEvent, readLedgerEvent } from '../common/ledger-event.ts';

export interface OrderImage {
  readonly id: number | undefined;
  /** The path under which the picture stands, and is deleted. */
  readonly url: string;
}

/** What the service says of an order beside the fields of its form. */
export interface OrderDetails {
  /** A new order has none. */
  readonly id: number | undefined;
  /** The event to which it belongs, archived or not. */
  readonly event: LedgerEvent | undefined;
  /** The queue that it is joined to, if nobody can open that any more. */
  readonly lostQueueId: number | undefined;
  readonly images: readonly OrderImage[];
}

export function readOrderDetails(order: JsonObject): OrderDetails {
  const event = readLedgerEvent(asJsonMap(order.event));
  const queue = asJsonMap(order.queue);
  return {
    id: jsonIntOrNull(order.booking_id),
    event: event.id ? event : undefined,
    lostQueueId: queue.available === true ? undefined : jsonIntOrNull(queue.queue_id),
    images: asJsonMapList(order.images).map((image) => ({
      id: jsonIntOrNull(image.image_id),
      url: textOrEmpty(image.url),
    })),
  };
}
