import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonIntOr,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';
import { readLedgerEvent } from '../common/ledger-event.ts';
import { readPreset } from './price-preset.ts';

/** The events, queues and presets to choose from, and the limits that the service sets. */
export function readFormOptions(reply: JsonObject) {
  const durations = reply.quick_durations;
  return {
    events: asJsonMapList(reply.events).map(readLedgerEvent),
    queues: asJsonMapList(reply.queues).map((queue) => ({
      id: jsonIntOrNull(queue.queue_id),
      name: textOrEmpty(queue.name),
      isShared: queue.shared === true,
    })),
    presets: asJsonMapList(reply.presets).map(readPreset),
    /** How many reference images an order may have. */
    mostImages: jsonIntOr(asJsonMap(reply.limits).note_images, 9),
    /** In minutes. */
    quickDurations: Array.isArray(durations)
      ? durations.map((minutes) => jsonIntOrNull(minutes) ?? 0)
      : [15, 20, 30, 60],
  };
}
export type FormOptions = Readonly<ReturnType<typeof readFormOptions>>;
