import { type PixelRect, type RgbaPixels, roundHalfUp } from '../../images/pixels/pixel-rect.ts';
import type { ReadPixels } from './align-edges.ts';
import { stepOver } from './pixel-lines.ts';

const samples = 500;
/** How far a sample may be from the line's mean colour, in each channel and in all together. */
const closeness = 18;
const closeShare = 0.97;
/** The largest share of a side that is cut off at either end. */
const deepestShare = 0.06;

type Colour = readonly [red: number, green: number, blue: number];

const distance = (one: Colour, other: Colour) =>
  Math.abs(one[0] - other[0]) + Math.abs(one[1] - other[1]) + Math.abs(one[2] - other[2]);

/** The mean colour of a row or column. */
function meanColour({ width, height, bytes }: RgbaPixels): Colour {
  const step = stepOver(width * height, samples) * 4;
  const count = Math.ceil(bytes.length / step);
  let [red, green, blue] = [0, 0, 0];
  for (let at = 0; at < bytes.length; at += step) {
    red += bytes[at]!;
    green += bytes[at + 1]!;
    blue += bytes[at + 2]!;
  }
  return [red / count, green / count, blue / count];
}

/** Whether a row or column has a single colour. */
export function isSolidLine(line: RgbaPixels): boolean {
  const { width, height, bytes } = line;
  const step = stepOver(width * height, samples) * 4;
  const count = Math.ceil(bytes.length / step);
  if (count < 2) return false;
  const [red, green, blue] = meanColour(line);
  let close = 0;
  for (let at = 0; at < bytes.length; at += step) {
    const reds = Math.abs(bytes[at]! - red);
    const greens = Math.abs(bytes[at + 1]! - green);
    const blues = Math.abs(bytes[at + 2]! - blue);
    if (Math.max(reds, greens, blues) > closeness) return false;
    if (reds + greens + blues <= closeness) close++;
  }
  return close / count >= closeShare;
}

/** The colours of two neighbouring pictures mix along this many pixels. */
export const blur = 3;
/** How far a line may be from the frame's colour because the picture beside it has tinted it. */
const tint = 60;

/**
 * JPEG files are compressed in blocks of 8 pixels: a photo that reaches into a block makes all of it uneven.
 */
const restless = 8;

/** How many lines of frame one side has, up to `most`. */
function framedLines(most: number, lineAt: (depth: number) => RgbaPixels): number {
  const begin = Math.min(restless, most);
  let first = 0;
  while (first < begin && !isSolidLine(lineAt(first))) first++;
  if (first >= begin) return 0;
  const frame = meanColour(lineAt(first));
  const isFrame = (depth: number) => distance(frame, meanColour(lineAt(depth))) <= tint;
  for (let depth = blur; depth < first; depth++) if (!isFrame(depth)) return 0;
  let depth = first + 1;
  for (let next = depth; next < most && next < depth + restless; next++) {
    if (isSolidLine(lineAt(next))) depth = next + 1;
    else if (!isFrame(next)) break;
  }
  const last = Math.min(most, depth + blur);
  while (depth < last && isFrame(depth)) depth++;
  return depth;
}

/** The first line that stays, and the one after the last. */
function keptLines(count: number, lineAt: (line: number) => RgbaPixels): readonly [number, number] {
  const deepest = Math.max(2, roundHalfUp(count * deepestShare));
  const first = framedLines(Math.min(deepest, count - 2), lineAt);
  const last = framedLines(Math.min(deepest, count - first - 2), (depth) => lineAt(count - 1 - depth));
  return [first, count - last];
}

/**
 * Cuts the frame or gutter off a part of a picture; the result is measured from the part's own corner. `read`
 * is called line by line, as only the outermost ones are needed.
 */
export function trimSolidBorders(part: PixelRect, read: ReadPixels): PixelRect {
  const { x, y, w, h } = part;
  // Leave out the ends of a line, which are blurred by the neighbouring edges.
  const [endsX, endsY] = [w, h].map((length) => Math.min(blur, Math.trunc(length * deepestShare))) as [
    number,
    number,
  ];
  const [top, bottom] = keptLines(h, (row) => read({ x: x + endsX, y: y + row, w: w - 2 * endsX, h: 1 }));
  const [left, right] = keptLines(w, (column) =>
    read({ x: x + column, y: y + endsY, w: 1, h: h - 2 * endsY }),
  );
  return { x: left, y: top, w: Math.max(1, right - left), h: Math.max(1, bottom - top) };
}
