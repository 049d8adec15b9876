import type { JsonObject } from '../../net/api-error.ts';
import { mergeChanges } from '../../state/merge-changes.ts';

/**
 * The body that saves a record: what the user has `typed` since it was `shown`, and else what the service has
 * `now`. Another phone may have changed that meanwhile. What its record does not tell stays as it was shown.
 */
export function mergeRecord(typed: JsonObject, shown: JsonObject, now: JsonObject): JsonObject {
  const told = Object.keys(typed).filter((key) => key in now);
  return mergeChanges(typed, shown, { ...typed, ...Object.fromEntries(told.map((key) => [key, now[key]])) });
}
