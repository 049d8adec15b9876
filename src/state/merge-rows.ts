import { isJsonObject } from '../values/json.ts';

// A list is saved as a whole, but changed row by row, and perhaps on two devices. What was changed here is
// carried over to the list that the service has now.

/** The same text for equal values: trimmed as the service stores them, and with sorted keys. */
const sign = (value: unknown): string =>
  JSON.stringify(value, (_key, entry: unknown) => {
    if (typeof entry === 'string') return entry.trim();
    return isJsonObject(entry) ? Object.fromEntries(Object.entries(entry).sort()) : entry;
  }) ?? 'null';

/** Ignores blanks around texts, and the order of keys. */
export const isSameValue = (a: unknown, b: unknown): boolean => a === b || sign(a) === sign(b);

interface FollowedRows<Row> {
  /** What each old row is now; `undefined` for a deleted one. */
  readonly rows: readonly ({ readonly value: Row } | undefined)[];
  /** New rows, by the number of old rows before them. */
  readonly added: readonly (readonly Row[])[];
}

/**
 * Matches the rows of `next` to those of `before`: equal ones first, and those between them by their place. With
 * `itself`, a row that differs is not the changed old one, but a new one in its place.
 */
export function followRows<Row>(
  before: readonly Row[],
  next: readonly Row[],
  itself = false,
): FollowedRows<Row> {
  const rows: ({ value: Row } | undefined)[] = before.map(() => undefined);
  const added: Row[][] = Array.from({ length: before.length + 1 }, () => []);
  let [old, now] = [0, 0];
  for (const [oldMatch, nowMatch] of [
    ...longestCommon(before, next),
    [before.length, next.length] as const,
  ]) {
    for (; old < oldMatch && now < nowMatch; old++, now++) {
      if (itself) added[old + 1]!.push(next[now]!);
      else rows[old] = { value: next[now]! };
    }
    for (; now < nowMatch; now++) added[old]!.push(next[now]!);
    if (oldMatch < before.length) rows[oldMatch] = { value: next[nowMatch]! };
    [old, now] = [oldMatch + 1, nowMatch + 1];
  }
  return { rows, added };
}

/** The longest common subsequence of both lists, as pairs of indexes. */
function longestCommon(a: readonly unknown[], b: readonly unknown[]): (readonly [number, number])[] {
  const [signsA, signsB] = [a.map(sign), b.map(sign)];
  const lengths = Array.from({ length: a.length + 1 }, () => new Array<number>(b.length + 1).fill(0));
  for (let i = a.length - 1; i >= 0; i--) {
    for (let j = b.length - 1; j >= 0; j--) {
      lengths[i]![j] =
        signsA[i] === signsB[j]
          ? lengths[i + 1]![j + 1]! + 1
          : Math.max(lengths[i + 1]![j]!, lengths[i]![j + 1]!);
    }
  }
  const pairs: (readonly [number, number])[] = [];
  for (let i = 0, j = 0; i < a.length && j < b.length; ) {
    if (signsA[i] === signsB[j]) pairs.push([i++, j++]);
    else if (lengths[i + 1]![j]! >= lengths[i]![j + 1]!) i++;
    else j++;
  }
  return pairs;
}

/** For a row that was changed here and elsewhere: the fields that were not changed here come from `theirs`. */
function mergeRow<Row>(before: Row | undefined, mine: Row, theirs: Row): Row {
  if (!isJsonObject(before) || !isJsonObject(mine) || !isJsonObject(theirs)) {
    return isSameValue(before, mine) ? theirs : mine;
  }
  const changed = Object.entries(mine).filter(([key, value]) => !isSameValue(value, before[key]));
  return { ...theirs, ...Object.fromEntries(changed) };
}

interface MergeOptions {
  /** A row that both have changed stays in both versions. */
  readonly keepsBoth?: boolean;
}

/**
 * The list as the service has it now (`theirs`), with the user's changes from `before` to `mine`. A row that was
 * deleted there and changed here stays, so that no typed text is lost.
 */
export function mergeRows<Row>(
  before: readonly Row[],
  mine: readonly Row[],
  theirs: readonly Row[],
  { keepsBoth = false }: MergeOptions = {},
): readonly Row[] {
  if (isSameValue(before, theirs) || isSameValue(mine, theirs)) return mine;
  const [here, there] = [followRows(before, mine, keepsBoth), followRows(before, theirs, keepsBoth)];
  // A value that was added on both sides is kept once, wherever it stands. Only empty lines may repeat.
  const elsewhere = keepsBoth ? there.added.flat().filter((row) => !isSameValue(row, '')) : [];
  const merged: Row[] = [];
  for (let place = 0; place <= before.length; place++) {
    const added = there.added[place]!;
    // When the reply to a save was lost, the service already has the row that was added here.
    const known = [...added, ...elsewhere];
    const own = here.added[place]!.filter((row) => !known.some((other) => isSameValue(row, other)));
    merged.push(...added, ...own);
    const row = here.rows[place];
    if (place === before.length || !row) continue;
    const other = there.rows[place];
    if (other) merged.push(mergeRow(before[place], row.value, other.value));
    else if (!isSameValue(before[place], row.value)) merged.push(row.value);
  }
  return merged;
}
