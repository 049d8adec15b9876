import { asJsonMap, asStringList, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';

/** An event as lists, its page and the calendar show it. Texts are empty where nothing is known. */
export function readLedgerEvent(json: JsonObject) {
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
    /** All its days. */
    dates: asStringList(json.dates),
    /** "upcoming", "ongoing" or "ended". */
    phase: textOrEmpty(json.phase),
    isArchived: (json.archived_at ?? null) !== null,
    /** Counts of its orders and of their photos. */
    figures: {
      count: jsonIntOrNull(stats.count) ?? 0,
      photos: jsonIntOrNull(stats.photos) ?? 0,
      shot: jsonIntOrNull(stats.shot) ?? 0,
      delivered: jsonIntOrNull(stats.delivered) ?? 0,
    },
  };
}
export type LedgerEvent = Readonly<ReturnType<typeof readLedgerEvent>>;
