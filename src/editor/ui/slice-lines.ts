import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { Edges } from '../pixels/editable-pixels.ts';

export type SliceMode = 'even' | 'xhs' | 'grid9';
export type SliceDirection = 'auto' | 'h' | 'v';

export interface SliceSettings {
  readonly mode: SliceMode;
  readonly count: number;
  readonly direction: SliceDirection;
}

/** The cut lines as shares, in ascending order: `h` are horizontal, `v` vertical. */
export interface SliceLines {
  readonly h: readonly number[];
  readonly v: readonly number[];
}

/** Lines at every multiple of `step`, except at the very end. */
function steps(step: number): readonly number[] {
  const lines = [];
  for (let place = step; place < 0.99; place += step) lines.push(place);
  return lines;
}

export function layOutSliceLines(
  { mode, count, direction }: SliceSettings,
  { width, height }: PictureSize,
): SliceLines {
  if (mode === 'grid9') return { h: [1 / 3, 2 / 3], v: [1 / 3, 2 / 3] };
  if (mode === 'xhs') {
    // Slices of 3:4. A picture of about that shape stays whole.
    if (height / width > 4 / 3 + 0.01) return { h: steps((width * 4) / 3 / height), v: [] };
    if (width / height > 0.76) return { h: [], v: steps((height * 3) / 4 / width) };
    return { h: [], v: [] };
  }
  const lines = Array.from({ length: count - 1 }, (_, index) => (index + 1) / count);
  const isAcross = direction === 'auto' ? width <= height : direction === 'h';
  return isAcross ? { h: lines, v: [] } : { h: [], v: lines };
}

/** The pieces in reading order. */
export function slicePieces({ h, v }: SliceLines): readonly Edges[] {
  const bands = (lines: readonly number[]) =>
    [...lines, 1].map((end, index) => [index > 0 ? lines[index - 1]! : 0, end] as const);
  return bands(h).flatMap(([top, bottom]) =>
    bands(v).map(([left, right]) => [left, top, right, bottom] as const),
  );
}

/** The smallest share that a slice can have. */
const narrowest = 0.02;

/** Moves a line, but not past its neighbours. */
export function moveSliceLine(lines: readonly number[], index: number, place: number): readonly number[] {
  const from = (lines[index - 1] ?? 0) + narrowest;
  const to = (lines[index + 1] ?? 1) - narrowest;
  return lines.with(index, Math.max(from, Math.min(to, place)));
}
