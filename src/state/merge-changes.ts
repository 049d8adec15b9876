const isSame = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b);

/**
 * A record as it is to be saved: the fields that the user has changed since it was `shown`, and what the
 * service has `now` in all others, which may have been changed elsewhere.
 */
export function mergeChanges<T extends object>(typed: T, shown: T, now: T): T {
  const before = new Map<string, unknown>(Object.entries(shown));
  const changed = Object.entries(typed).filter(([key, value]) => !isSame(value, before.get(key)));
  return { ...now, ...Object.fromEntries(changed) };
}
