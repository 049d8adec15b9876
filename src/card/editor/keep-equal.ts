import { isJsonObject } from '../../values/json.ts';

/**
 * The new value, with the old objects in place of all parts that are equal: views can compare with `===`, and
 * redraw only what has changed.
 */
export function keepEqual<T>(before: unknown, next: T): T {
  if (Object.is(before, next)) return next;
  if (Array.isArray(before) && Array.isArray(next)) {
    const kept = next.map((entry, place) => keepEqual(before[place], entry));
    const isSame = before.length === kept.length && kept.every((entry, place) => entry === before[place]);
    return (isSame ? before : kept) as T;
  }
  if (!isJsonObject(before) || !isJsonObject(next)) return next;
  const kept = Object.entries(next).map(([key, value]) => [key, keepEqual(before[key], value)] as const);
  const isSame =
    Object.keys(before).length === kept.length && kept.every(([key, value]) => value === before[key]);
  return (isSame ? before : Object.fromEntries(kept)) as T;
}

/** The same for a list of records that may have moved: each is compared with the one of its own id. */
export function keepEqualRecords(before: unknown, next: unknown, idKey: string): unknown {
  if (!Array.isArray(before) || !Array.isArray(next)) return next;
  const known = new Map(before.filter(isJsonObject).map((record) => [record[idKey], record]));
  return keepEqual(
    before,
    next.map((record: unknown) =>
      isJsonObject(record) ? keepEqual(known.get(record[idKey]), record) : record,
    ),
  );
}
