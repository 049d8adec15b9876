import { isJsonObject } from '../../values/json.ts';

/** Every text in a piece of a card, in its order; keys and numbers don't count. */
export function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value];
  if (Array.isArray(value)) return value.flatMap(textsIn);
  return isJsonObject(value) ? Object.values(value).flatMap(textsIn) : [];
}
