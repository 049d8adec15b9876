import { type PixelRect, type RgbaPixels, roundHalfUp } from '../../images/pixels/pixel-rect.ts';
import type { ReadPixels } from './align-edges.ts';
import { stepOver } from './pixel-lines.ts';

const samples = 500;
/** How far the channels of a sample may lie from the line's own colour, together and each. */
const closeness = 18;
const closeShare = 0.97;
/** Of a side's length, the most that is taken off there. */
const deepestShare = 0.06;

/** Whether a row or column has one colour, whichever. `line` holds nothing else. */
export function isSolidLine({ width, height, bytes }: RgbaPixels): boolean {
  const end = width * height * 4;
  const step = stepOver(width * height, samples) * 4;
  const count = Math.ceil(end / step);
  if (count < 2) return false;
  let [red, green, blue] = [0, 0, 0];
  for (let at = 0; at < end; at += step) {
    red += bytes[at]!;
    green += bytes[at + 1]!;
    blue += bytes[at + 2]!;
  }
  [red, green, blue] = [red / count, green / count, blue / count];
  let close = 0;
  for (let at = 0; at < end; at += step) {
    const reds = Math.abs(bytes[at]! - red);
    const greens = Math.abs(bytes[at + 1]! - green);
    const blues = Math.abs(bytes[at + 2]! - blue);
    if (Math.max(reds, greens, blues) > closeness) return false;
    if (reds + greens + blues <= closeness) close++;
  }
  return close / count >= closeShare;
}

/** Where two pictures meet, their colours run into each other for some pixels. */
const blur = 3;

/** How many lines stay, from the first to the one behind the last. */
function keptLines(count: number, isSolid: (line: number) => boolean): readonly [number, number] {
  const deepest = Math.max(2, roundHalfUp(count * deepestShare));
  /** How many go on one side, of which so many lines at most may go. */
  const solidFrom = (lineAt: (depth: number) => number, most: number) => {
    let depth = 0;
    while (depth < Math.min(blur, most) && !isSolid(lineAt(depth))) depth++;
    if (depth === Math.min(blur, most)) return 0;
    while (depth < most && isSolid(lineAt(depth))) depth++;
    return depth;
  };
  const first = solidFrom((depth) => depth, Math.min(deepest, count - 2));
  const last = solidFrom((depth) => count - 1 - depth, Math.min(deepest, count - first - 2));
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
  const [top, bottom] = keptLines(h, (row) =>
    isSolidLine(read({ x: x + endsX, y: y + row, w: w - 2 * endsX, h: 1 })),
  );
  const [left, right] = keptLines(w, (column) =>
    isSolidLine(read({ x: x + column, y: y + endsY, w: 1, h: h - 2 * endsY })),
  );
  return { x: left, y: top, w: Math.max(1, right - left), h: Math.max(1, bottom - top) };
}
