import { mergeRows } from './merge-rows.ts';

const plain = (value: unknown) => (value instanceof Set ? [...value].sort() : value);
const isSame = (a: unknown, b: unknown) => a === b || JSON.stringify(plain(a)) === JSON.stringify(plain(b));

/** Whether the user has changed any field since the record was `shown`. */
export function hasChanges<T extends object>(typed: T, shown: T): boolean {
  const before = new Map<string, unknown>(Object.entries(shown));
  return Object.entries(typed).some(([key, value]) => !isSame(value, before.get(key)));
}

/** The merged value of a field that the user has changed. Lists and sets keep what was changed in them elsewhere. */
function mergeField(typed: unknown, shown: unknown, now: unknown): unknown {
  if (typed instanceof Set && shown instanceof Set && now instanceof Set) {
    const kept = [...now].filter((member) => typed.has(member) || !shown.has(member));
    return new Set([...kept, ...[...typed].filter((member) => !shown.has(member))]);
  }
  if (!Array.isArray(typed) || !Array.isArray(shown) || !Array.isArray(now)) return typed;
  return mergeRows(shown, typed, now);
}

/**
 * A record as it is to be saved: the fields that the user has changed since it was `shown`, and what the
 * service has `now` in all others, which may have been changed elsewhere. Lists merge row by row. Each group of
 * `together` holds fields that mean something only with one another: they come from one side, as they are.
 */
export function mergeChanges<T extends object>(
  typed: T,
  shown: T,
  now: T,
  together: readonly (readonly (keyof T)[])[] = [],
): T {
  const before = new Map<string, unknown>(Object.entries(shown));
  const there = new Map<string, unknown>(Object.entries(now));
  const joined = new Set<PropertyKey>(together.flat());
  const changed = Object.entries(typed)
    .filter(([key, value]) => !joined.has(key) && !isSame(value, before.get(key)))
    .map(([key, value]) => [key, mergeField(value, before.get(key), there.get(key))]);
  const whole = together.filter((keys) => differ(typed, shown, keys)).map((keys) => pick(typed, keys));
  return Object.assign({ ...now, ...Object.fromEntries(changed) }, ...whole);
}

export const pick = <T extends object, K extends keyof T>(fields: T, keys: readonly K[]): Pick<T, K> =>
  Object.fromEntries(keys.map((key) => [key, fields[key]])) as Pick<T, K>;

const differ = <T extends object>(one: T, other: T, keys: readonly (keyof T)[]): boolean =>
  keys.some((key) => !isSame(one[key], other[key]));

/** Whether both sides have changed what stands in these fields since the record was `shown`, and differently. */
export const isTorn = <T extends object>(typed: T, shown: T, now: T, keys: readonly (keyof T)[]): boolean =>
  differ(typed, shown, keys) && differ(now, shown, keys) && differ(typed, now, keys);
