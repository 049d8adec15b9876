import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, jsonIntOr, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { type LedgerEvent, readLedgerEvent } from '../common/ledger-event.ts';
import { type PricePreset, readPreset } from './price-preset.ts';

export interface QueueOption {
  readonly id: number | undefined;
  readonly name: string;
  readonly isShared: boolean;
}

/** What an order can be joined to, and the limits that the service sets. */
export interface FormOptions {
  readonly events: readonly LedgerEvent[];
  readonly queues: readonly QueueOption[];
  readonly presets: readonly PricePreset[];
  /** How many reference images an order may have. */
  readonly mostImages: number;
  /** In minutes. */
  readonly quickDurations: readonly number[];
}

export function readFormOptions(reply: JsonObject): FormOptions {
  const durations = reply.quick_durations;
  return {
    events: asJsonMapList(reply.events).map(readLedgerEvent),
    queues: asJsonMapList(reply.queues).map((queue) => ({
      id: jsonIntOrNull(queue.queue_id),
      name: textOrEmpty(queue.name),
      isShared: queue.shared === true,
    })),
    presets: asJsonMapList(reply.presets).map(readPreset),
    mostImages: jsonIntOr(asJsonMap(reply.limits).note_images, 9),
    quickDurations: Array.isArray(durations)
      ? durations.map((minutes) => jsonIntOrNull(minutes) ?? 0)
      : [15, 20, 30, 60],
  };
}
