import { type PixelRect, roundHalfUp } from '../../images/pixels/pixel-rect.ts';

/** One band of a collage, in the pixels of the whole picture. */
export interface CollageRow {
  readonly top: number;
  /** The first line below it. */
  readonly bottom: number;
  /** The left edge of each picture, beginning with 0, and the right edge of the last one. */
  readonly columnBounds: readonly number[];
}

/** How a collage is divided. */
export interface CollageLayout {
  readonly width: number;
  readonly height: number;
  readonly rows: readonly CollageRow[];
  /** Its pictures if they don't form plain rows; otherwise empty. */
  readonly cells: readonly PixelRect[];
}

export const countsOf = (rows: readonly CollageRow[]): number[] =>
  rows.map(({ columnBounds }) => columnBounds.length - 1);

/** Each part gets at least one pixel: a tiny picture may have fewer pixels than parts. */
const spanOf = (start: number, end: number) => ({
  start: Math.max(0, Math.min(start, end - 1)),
  length: Math.max(1, end - start),
});

export function rectsOfRow({ top, bottom, columnBounds }: CollageRow): PixelRect[] {
  const { start: y, length: h } = spanOf(top, bottom);
  return columnBounds.slice(1).map((end, index) => {
    const { start: x, length: w } = spanOf(columnBounds[index]!, end);
    return { x, y, w, h };
  });
}

/** From 0 to the whole length, in equal parts. */
export const evenBounds = (length: number, parts: number): number[] =>
  Array.from({ length: parts + 1 }, (_, index) => roundHalfUp((length * index) / parts));

const mostInRow = 20;
const mostRows = 30;
const mostPieces = 300;

/** Reads how many pictures each row has, with any separators. `undefined` when that makes no sense. */
export function parseRowCounts(text: string): number[] | undefined {
  const plain = text.replaceAll(/[０-９]/g, (digit) => String(digit.charCodeAt(0) - '０'.charCodeAt(0)));
  const counts = (plain.match(/[0-9]+/g) ?? []).map(Number);
  const total = counts.reduce((sum, count) => sum + count, 0);
  const isMeant =
    counts.every((count) => count >= 1 && count <= mostInRow) &&
    counts.length <= mostRows &&
    total >= 2 &&
    total <= mostPieces;
  return isMeant ? counts : undefined;
}

/** The rows that were found, as far as they agree with the counts; equal parts for the rest. */
export function rowsWithCounts(
  { width, height, rows }: CollageLayout,
  counts: readonly number[],
): readonly CollageRow[] {
  if (String(counts) === String(countsOf(rows))) return rows;
  const bounds = evenBounds(height, counts.length);
  return counts.map((count, index) => {
    const found = counts.length === rows.length ? rows[index] : undefined;
    const { top, bottom } = found ?? { top: bounds[index]!, bottom: bounds[index + 1]! };
    return { top, bottom, columnBounds: evenBounds(width, count) };
  });
}
