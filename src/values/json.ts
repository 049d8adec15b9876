export type JsonObject = { readonly [key: string]: unknown };

/** `photoCount` is `photo_count` for the service. */
type ServiceName<Name extends string> = Name extends `${infer First}${infer Rest}`
  ? `${First extends Lowercase<First> ? First : `_${Lowercase<First>}`}${ServiceName<Rest>}`
  : '';

/** All fields, as the service takes them. */
export type Written<Fields> = JsonObject & {
  readonly [Name in keyof Fields & string as ServiceName<Name>]: unknown;
};

// Replies stay JSON and are read through these: a wrong type gives the stated default, never an error.

/** Reads JSON as text or as UTF-8 bytes; `undefined` when it is invalid. */
export function decodeJson(json: string | Uint8Array): unknown {
  // At the first start nothing is stored yet. An error thrown then makes the browser parse the whole script again.
  if (json === '') return undefined;
  try {
    return JSON.parse(typeof json === 'string' ? json : decodeText(json));
  } catch {
    return undefined;
  }
}

const pieceSize = 64 * 1024;

/** Piece by piece: for a megabyte at once the browser allocates memory, which takes longer than the decoding. */
function decodeText(bytes: Uint8Array): string {
  const decoder = new TextDecoder('utf-8', { fatal: true });
  let text = '';
  for (let start = 0; start < bytes.length; start += pieceSize) {
    text += decoder.decode(bytes.subarray(start, start + pieceSize), { stream: true });
  }
  return text + decoder.decode();
}

export const isJsonObject = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Empty for `null` and `undefined`; numbers and booleans become their text. */
export function textOrEmpty(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (typeof value === 'string') return value;
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

/** A number, or a text in decimal form, cut to a whole one: "30000.00" is 30000. */
export function jsonIntOrNull(value: unknown): number | undefined {
  const number = jsonDoubleOrNull(value);
  return number === undefined ? undefined : Math.trunc(number);
}

/** The record's `id`; 0 when it has none. */
export const jsonIdOf = (record: JsonObject): number => jsonIntOrNull(record.id) ?? 0;

/** A JSON number cut to a whole one; texts do not count. */
export const jsonIntOr = (value: unknown, fallback: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.trunc(value) : fallback;

/** A number, or a text in decimal form. */
export function jsonDoubleOrNull(value: unknown): number | undefined {
  const isDecimal = typeof value === 'string' && /^\s*[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?\s*$/i.test(value);
  const number = isDecimal ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** A JSON number; everything else, "3.5" included, is 0. */
export const jsonToDouble = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : 0;

/** Whether a reply has a value in each of these fields. An empty object is none. */
export const tells = (reply: JsonObject, ...names: string[]): boolean =>
  names.every((name) => {
    const value = reply[name];
    return isJsonObject(value) ? Object.keys(value).length > 0 : value !== undefined && value !== null;
  });

/** True, 1 and "1". */
export const isJsonTruthy = (value: unknown): boolean => value === true || value === 1 || value === '1';

/** Always an object, so that look-ups can be chained. */
export const asJsonMap = (value: unknown): JsonObject => (isJsonObject(value) ? value : {});

/** The objects of a list; other items are skipped. */
export const asJsonMapList = (value: unknown): JsonObject[] =>
  Array.isArray(value) ? value.filter(isJsonObject) : [];

export const asStringList = (value: unknown): string[] =>
  Array.isArray(value) ? value.map((item) => (typeof item === 'string' ? item : String(item))) : [];
