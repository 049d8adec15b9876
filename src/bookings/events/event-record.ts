import { type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';

/** An event as its form holds it, and as the service takes it. */
export interface EventRecord {
  readonly kind: number;
  readonly title: string;
  readonly city: string;
  readonly venue: string;
  readonly start_date: string;
  readonly end_date: string;
  readonly note: string;
}

/** Reads an event of the service or a draft; one without a day begins `today`. */
export function readEventRecord(json: JsonObject, today: string): EventRecord {
  const start = textOrEmpty(json.start_date) || today;
  return {
    kind: jsonIntOrNull(json.kind) ?? 1,
    title: textOrEmpty(json.title).trim(),
    city: textOrEmpty(json.city).trim(),
    venue: textOrEmpty(json.venue).trim(),
    start_date: start,
    end_date: textOrEmpty(json.end_date) || start,
    note: textOrEmpty(json.note),
  };
}
