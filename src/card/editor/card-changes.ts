import { isSameValue, mergeRow, mergeRows } from '../../state/merge-rows.ts';
import { asJsonMap, type JsonObject } from '../../values/json.ts';

/** One setting as the user wants it. */
export interface Change {
  readonly value: unknown;
  /** The value that the change replaces. For a list: the list that the user started from. */
  readonly before?: unknown;
  /**
   * Values that were sent without a reply: the service may have one of them. Empty when the network was gone
   * before anything was sent, `undefined` before the first attempt.
   */
  readonly tried?: readonly unknown[];
}

/** Lists are merged with the changes of other phones; any other value replaces theirs. */
export const isList = ({ value }: Change): boolean => Array.isArray(value);

/** By the setting's path, as "config.title", "enabled" or "headline". */
export type Changes = ReadonlyMap<string, Change>;

export const noChanges: Changes = new Map();

const configPrefix = 'config.';

/** The values of a record by path; each setting inside "config" has its own path. */
export function valuesByPath({ config, ...rest }: JsonObject): [path: string, value: unknown][] {
  const settings = Object.entries(asJsonMap(config)).map(
    ([key, value]) => [configPrefix + key, value] as const,
  );
  return [...settings, ...Object.entries(rest)].map(([path, value]) => [path, value]);
}

/** The reverse of `valuesByPath`. */
export function recordOf(values: Iterable<readonly [string, unknown]>): JsonObject {
  const record: Record<string, unknown> = {};
  const config: Record<string, unknown> = {};
  for (const [path, value] of values) {
    if (path.startsWith(configPrefix)) config[path.slice(configPrefix.length)] = value;
    else record[path] = value;
  }
  return Object.keys(config).length > 0 ? { config, ...record } : record;
}

/** Newer values replace older ones, but `before` stays the oldest, and all `tried` values are kept. */
export function layOver(older: Changes, newer: Changes): Changes {
  const merged = new Map(older);
  for (const [path, change] of newer) {
    const before = merged.get(path);
    merged.set(path, {
      value: change.value,
      before: before ? before.before : change.before,
      tried: before?.tried || change.tried ? [...(before?.tried ?? []), ...(change.tried ?? [])] : undefined,
    });
  }
  return merged;
}

/** The result of applying the change to the service's value, `theirs`. */
export function applied(path: string, { value, before, tried }: Change, theirs: unknown): unknown {
  if (!Array.isArray(value) || !Array.isArray(before) || !Array.isArray(theirs)) return value;
  // The service's list is one that this phone sent: nobody else changed it, so the newest replaces it.
  if (tried?.some((sent) => isSameValue(sent, theirs))) return value;
  // Pictures are added and deleted by requests of their own: saving their list only changes their words.
  if (path === 'config.images') return mergeWords(before, value, theirs);
  // The cells of a split picture are its parts, from left to right.
  if (path === 'config.cells') return mergeWords(before, value, [...theirs, ...value.slice(theirs.length)]);
  return mergeRows(before, value, theirs);
}

const idOf = (row: unknown) => asJsonMap(row).id;

/** The rows of `theirs`, with the words that were typed here. Those without an id are known by their place. */
function mergeWords(before: readonly unknown[], mine: readonly unknown[], theirs: readonly unknown[]) {
  return theirs.map((row, place) => {
    const id = idOf(row);
    const ofIt = (list: readonly unknown[]) =>
      id === undefined ? list[place] : list.find((other) => idOf(other) === id);
    return mergeRow(ofIt(before) ?? {}, ofIt(mine) ?? {}, row);
  });
}

/** Whether another phone has changed this value while the change waited for the network. */
export function isOvertaken(change: Change, theirs: unknown): boolean {
  const { value, before, tried } = change;
  if (!tried || isList(change)) return false;
  // The service may send an empty text for a setting that was never set.
  return ![before, value, ...tried].some((known) => isSameValue(known ?? '', theirs ?? ''));
}

/** The service's record with the changes laid over it. */
export function overlaid(record: JsonObject, changes: Changes): JsonObject {
  if (changes.size === 0) return record;
  const values = new Map(valuesByPath(record));
  for (const [path, change] of changes) values.set(path, applied(path, change, values.get(path)));
  return recordOf(values);
}

/** The changes that the service doesn't have yet. */
export function stillNew(changes: Changes, record: JsonObject): Changes {
  const values = new Map(valuesByPath(record));
  return new Map([...changes].filter(([path, { value }]) => !isSameValue(value, values.get(path))));
}

export const changeEach = (changes: Changes, next: (change: Change, path: string) => Change): Changes =>
  new Map([...changes].map(([path, change]) => [path, next(change, path)]));

export const without = (changes: Changes, paths: Changes): Changes =>
  new Map([...changes].filter(([path]) => !paths.has(path)));

/** Finds a row of a list, by its content or its index. */
export type RowTest = (row: unknown, place: number) => boolean;

/** Removes a deleted row from the unsaved lists too, so that captions stay with their pictures. */
export function withoutRow(changes: Changes, path: string, isGone: RowTest): Changes {
  const change = changes.get(path);
  if (!change) return changes;
  const drop = (list: unknown) =>
    Array.isArray(list) ? list.filter((row, place) => !isGone(row, place)) : undefined;
  const { value, before, tried } = change;
  return new Map(changes).set(path, {
    value: drop(value) ?? value,
    before: drop(before),
    tried: tried?.map((list) => drop(list) ?? list),
  });
}

// The format of unsaved changes in the phone's storage.

export function writeChanges(changes: Changes): JsonObject {
  const lists = [...changes].filter(([, change]) => isList(change) && change.before);
  const values = recordOf([...changes].map(([path, { value }]) => [path, value]));
  if (lists.length === 0) return values;
  return {
    ...values,
    lists: Object.fromEntries(lists.map(([path, { before, tried }]) => [path, { before, tried }])),
  };
}

export function readChanges(stored: unknown): Changes {
  const { lists, ...values } = asJsonMap(stored);
  return new Map(
    valuesByPath(values).map(([path, value]) => {
      const { before, tried } = asJsonMap(asJsonMap(lists)[path]);
      const known = { before: Array.isArray(before) ? before : undefined };
      return [path, { value, ...known, tried: Array.isArray(tried) ? tried : undefined }];
    }),
  );
}
