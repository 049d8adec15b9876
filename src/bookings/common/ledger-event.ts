import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asStringList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';

/** How far the orders of an event are. */
export interface EventFigures {
  readonly count: number;
  readonly photos: number;
  readonly shot: number;
  readonly delivered: number;
}

/** An event as lists, its page and the calendar show it. Texts are empty where nothing is known. */
export interface LedgerEvent {
  readonly id: number;
  readonly kind: number;
  readonly title: string;
  readonly city: string;
  readonly venue: string;
  readonly note: string;
  readonly startDate: string;
  readonly endDate: string;
  /** All its days. */
  readonly dates: readonly string[];
  /** "upcoming", "ongoing" or "ended". */
  readonly phase: string;
  readonly isArchived: boolean;
  readonly figures: EventFigures;
}

export function readLedgerEvent(json: JsonObject): LedgerEvent {
  const stats = asJsonMap(json.stats);
  return {
    id: jsonIntOrNull(json.event_id) ?? 0,
    kind: jsonIntOrNull(json.kind) ?? 0,
    title: textOrEmpty(json.title),
    city: textOrEmpty(json.city),
    venue: textOrEmpty(json.venue),
    note: textOrEmpty(json.note),
    startDate: textOrEmpty(json.start_date),
    endDate: textOrEmpty(json.end_date),
    dates: asStringList(json.dates),
    phase: textOrEmpty(json.phase),
    isArchived: (json.archived_at ?? null) !== null,
    figures: {
      count: jsonIntOrNull(stats.count) ?? 0,
      photos: jsonIntOrNull(stats.photos) ?? 0,
      shot: jsonIntOrNull(stats.shot) ?? 0,
      delivered: jsonIntOrNull(stats.delivered) ?? 0,
    },
  };
}
