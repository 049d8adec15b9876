import { asJsonMap, asJsonMapList, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import { readLedgerEvent } from '../common/ledger-event.ts';

const readImage = (json: JsonObject) => ({
  id: jsonIntOrNull(json.image_id),
  /** The path for loading the picture, and for deleting it. */
  url: textOrEmpty(json.url),
});
export type OrderImage = Readonly<ReturnType<typeof readImage>>;

/** What the service says of an order beside the fields of its form. */
export function readOrderDetails(order: JsonObject) {
  const event = readLedgerEvent(asJsonMap(order.event));
  const queue = asJsonMap(order.queue);
  return {
    /** A new order has none. */
    id: jsonIntOrNull(order.booking_id),
    /** The event to which it belongs, archived or not. */
    event: event.id ? event : undefined,
    /** The order's queue, if it was deleted or is no longer shared. */
    lostQueueId: queue.available === true ? undefined : jsonIntOrNull(queue.queue_id),
    images: asJsonMapList(order.images).map(readImage),
  };
}
export type OrderDetails = Readonly<ReturnType<typeof readOrderDetails>>;
