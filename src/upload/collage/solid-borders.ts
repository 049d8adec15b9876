import { type PixelRect, type RgbaPixels, roundHalfUp } from '../../images/pixels/pixel-rect.ts';
import type { ReadPixels } from './align-edges.ts';
import { stepOver } from './pixel-lines.ts';

const samples = 500;
/** How far the channels of a sample may lie from the line's own colour, together and each. */
const closeness = 18;
const closeShare = 0.97;
/** Of a side's length, the most that is taken off there. */
const deepestShare = 0.06;

type Colour = readonly [red: number, green: number, blue: number];

const distance = (one: Colour, other: Colour) =>
  Math.abs(one[0] - other[0]) + Math.abs(one[1] - other[1]) + Math.abs(one[2] - other[2]);

/** Of a row or column. `line` holds nothing else. */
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

/** Whether a row or column has one colour, whichever. */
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

/** Where two pictures meet, their colours run into each other for some pixels. */
export const blur = 3;
/** So much a line of the frame may have taken from the picture beside it. */
const tint = 60;

/** Files are kept in squares of that many pixels: one that a photo reaches into is restless as far as its end. */
const restless = 8;

/** How many lines go on one side, of which so many at most may. */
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

/** How many lines stay, from the first to the one behind the last. */
function keptLines(count: number, lineAt: (line: number) => RgbaPixels): readonly [number, number] {
  const deepest = Math.max(2, roundHalfUp(count * deepestShare));
  const first = framedLines(Math.min(deepest, count - 2), lineAt);
  const last = framedLines(Math.min(deepest, count - first - 2), (depth) => lineAt(count - 1 - depth));
  return [first, count - last];
}

/**
 * What is left of a part of a picture without the frame or gutter along its edges, counted from the part's own
 * corner. `read` gives the pixels of a line of the picture: of the many only the outermost are looked at.
 */
export function trimSolidBorders(part: PixelRect, read: ReadPixels): PixelRect {
  const { x, y, w, h } = part;
  // The ends of a line lie in the blur of its neighbours.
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
