import { isJsonObject } from '../values/json.ts';

// A list is saved as a whole, but changed row by row, and perhaps on two devices. What was changed here is
// carried over to the list that the service has now.

/** Texts as the service keeps them, keys in one order: the same value gives the same text. */
const sign = (value: unknown): string =>
  JSON.stringify(value, (_key, entry: unknown) => {
    if (typeof entry === 'string') return entry.trim();
    return isJsonObject(entry) ? Object.fromEntries(Object.entries(entry).sort()) : entry;
  }) ?? 'null';

/** Alike but for blanks around texts and the order of keys. */
export const isSameValue = (a: unknown, b: unknown): boolean => a === b || sign(a) === sign(b);

interface FollowedRows<Row> {
  /** What became of each row; nothing where it went. */
  readonly rows: readonly ({ readonly value: Row } | undefined)[];
  /** New rows, by the number of old rows before them. */
  readonly added: readonly (readonly Row[])[];
}

/**
 * Which row of `next` is which of `before`: equal ones first, and those between them by their place. Where each row
 * is `itself` alone, one that stands in the place of another is a new one.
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

/** The places of equal rows that stand in the same order in both lists, as many as there are. */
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

/** A row changed in both places keeps the fields that only they have changed. */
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
 * The list as the service has it now (`theirs`), with what the user has made of `before`. A row that is gone
 * there and was changed here stays: words go before order.
 */
export function mergeRows<Row>(
  before: readonly Row[],
  mine: readonly Row[],
  theirs: readonly Row[],
  { keepsBoth = false }: MergeOptions = {},
): readonly Row[] {
  if (isSameValue(before, theirs) || isSameValue(mine, theirs)) return mine;
  const [here, there] = [followRows(before, mine, keepsBoth), followRows(before, theirs, keepsBoth)];
  // Only blank lines are meant to come more than once.
  const elsewhere = keepsBoth ? there.added.flat().filter((row) => !isSameValue(row, '')) : [];
  const merged: Row[] = [];
  for (let place = 0; place <= before.length; place++) {
    const added = there.added[place]!;
    // Both have it when an answer was lost.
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
