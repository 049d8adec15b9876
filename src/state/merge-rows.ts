import { isJsonObject, textOrEmpty } from '../values/json.ts';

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

/** What a changed row is known by, the surest first: its name with its day, its name, or all but its name. */
function marksOf(row: unknown): readonly string[] {
  if (!isJsonObject(row)) return [];
  const { name, title = name, event = title, ...rest } = row;
  const own = textOrEmpty(event).trim();
  return [own && `${own} ${textOrEmpty(rest.date).trim()}`, own, sign(rest)];
}

/** For each row its own sign, then its marks, as far as no other row of the list has the same. */
function signsOf(rows: readonly unknown[]): readonly (readonly string[])[] {
  const marks = rows.map(marksOf);
  const isOnlyOne = (mark: string, kind: number) =>
    marks.filter((others) => others[kind] === mark).length === 1;
  return rows.map((row, place) => [
    sign(row),
    ...marks[place]!.map((mark, kind) => (isOnlyOne(mark, kind) ? mark : '')),
  ]);
}

interface FollowedRows<Row> {
  /** What each old row is now; `undefined` for one that was deleted, or changed beyond recognition. */
  readonly rows: readonly ({ readonly value: Row } | undefined)[];
  /** New rows, by the number of old rows before them. */
  readonly added: readonly (readonly Row[])[];
}

/** Finds the rows of `before` in `next`. A new row in the place of an old one comes right after it. */
export function followRows<Row>(before: readonly Row[], next: readonly Row[]): FollowedRows<Row> {
  const rows: ({ value: Row } | undefined)[] = before.map(() => undefined);
  const added: Row[][] = Array.from({ length: before.length + 1 }, () => []);
  let [old, now] = [0, 0];
  for (const [oldMatch, nowMatch] of [...sameRows(before, next), [before.length, next.length] as const]) {
    for (; now < nowMatch; now++) {
      if (old < oldMatch) old++;
      added[old]!.push(next[now]!);
    }
    if (oldMatch < before.length) rows[oldMatch] = { value: next[nowMatch]! };
    [old, now] = [oldMatch + 1, nowMatch + 1];
  }
  return { rows, added };
}

/** The rows that both lists have, in their order, as pairs of indexes: as many and as sure ones as possible. */
function sameRows(a: readonly unknown[], b: readonly unknown[]): (readonly [number, number])[] {
  const [signsA, signsB] = [signsOf(a), signsOf(b)];
  const likeness = (i: number, j: number) => {
    const kind = signsA[i]!.findIndex((one, at) => one !== '' && one === signsB[j]![at]);
    return kind < 0 ? 0 : 4 - kind;
  };
  const best = Array.from({ length: a.length + 1 }, () => new Array<number>(b.length + 1).fill(0));
  for (let i = a.length - 1; i >= 0; i--) {
    for (let j = b.length - 1; j >= 0; j--) {
      const paired = best[i + 1]![j + 1]! + likeness(i, j);
      best[i]![j] = Math.max(paired, best[i + 1]![j]!, best[i]![j + 1]!);
    }
  }
  const pairs: (readonly [number, number])[] = [];
  for (let i = 0, j = 0; i < a.length && j < b.length; ) {
    const like = likeness(i, j);
    if (like > 0 && best[i]![j] === best[i + 1]![j + 1]! + like) pairs.push([i++, j++]);
    else if (best[i + 1]![j]! >= best[i]![j + 1]!) i++;
    else j++;
  }
  return pairs;
}

/** One phone's day with the other one's hour would be a time that nobody has entered. */
const noTime = { date: undefined, end_date: undefined, time: undefined };

/** For a row that was changed here and elsewhere: the fields that were not changed here come from `theirs`. */
export function mergeRow<Row>(before: Row, mine: Row, theirs: Row): Row {
  if (!isJsonObject(before) || !isJsonObject(mine) || !isJsonObject(theirs)) return mine;
  const isChanged = (key: string) => !isSameValue(mine[key], before[key]);
  const isMoved = Object.keys(noTime).some(isChanged);
  const own = Object.entries(isMoved ? { ...noTime, ...mine } : mine).filter(
    ([key]) => isChanged(key) || (isMoved && key in noTime),
  );
  return madeOf(mine, { ...theirs, ...Object.fromEntries(own) });
}

const origins = new WeakMap<object, object>();

/** The same for a row and for all that was made of it on this phone, however much of it was changed. */
export const originOf = (row: object): object => origins.get(row) ?? row;

/** Notes that the one row has become the other. */
export function madeOf<Row extends object>(row: object, next: Row): Row {
  origins.set(next, originOf(row));
  return next;
}

/**
 * The list as the service has it now (`theirs`), with the user's changes from `before` to `mine`. A row that was
 * deleted there and changed here stays, so that no typed text is lost. Of a row that both have changed, and one of
 * them beyond recognition, both versions stay.
 */
export function mergeRows<Row>(
  before: readonly Row[],
  mine: readonly Row[],
  theirs: readonly Row[],
): readonly Row[] {
  if (isSameValue(before, theirs) || isSameValue(mine, theirs)) return mine;
  const [here, there] = [followRows(before, mine), followRows(before, theirs)];
  // A row that was added on both sides is kept once, wherever it stands. Only blank ones may repeat.
  const elsewhere = there.added.flat().filter((row) => !isSameValue(row, '') && !isSameValue(row, {}));
  const merged: Row[] = [];
  for (let place = 0; place <= before.length; place++) {
    const added = [...there.added[place]!];
    // When the reply to a save was lost, the service already has the row that was added here.
    const own = here.added[place]!.filter((row) => {
      const isIt = (other: Row) => isSameValue(row, other);
      const twin = added.findIndex(isIt);
      if (twin >= 0) added[twin] = row;
      return twin < 0 && !elsewhere.some(isIt);
    });
    merged.push(...added, ...own);
    if (place === before.length) break;
    const [old, row, other] = [before[place]!, here.rows[place], there.rows[place]];
    const isReplaced = here.added[place + 1]!.length > 0;
    if (row && other) merged.push(mergeRow(old, row.value, other.value));
    else if (row && !isSameValue(old, row.value)) merged.push(row.value);
    else if (other && isReplaced && !isSameValue(old, other.value)) merged.push(other.value);
  }
  return merged;
}
