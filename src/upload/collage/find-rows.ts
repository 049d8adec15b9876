import { type RgbaPixels, roundHalfUp } from '../../images/pixels/pixel-rect.ts';
import { type CollageRow, evenBounds } from './collage-layout.ts';
import {
  columnsOf,
  differenceAt,
  type EdgeSample,
  median,
  type PixelLines,
  percentileIndex,
  rowsOf,
  stepOver,
  strongestApart,
} from './pixel-lines.ts';

const samplesPerLine = 320;
const mostCuts = 5;
/** No picture begins so near to the edge. */
const edgeShare = 0.08;
/** A lower band is no row of pictures: a caption, say. */
const lowestRow = 0.12;

/** How much each line differs from the one before it, looked at from `first` to `end`. */
function edgesOf(lines: PixelLines, first: number, end: number): EdgeSample[] {
  const step = stepOver(end - first, samplesPerLine);
  const edges: EdgeSample[] = [];
  for (let position = 1; position < lines.count; position++) {
    let total = 0;
    let count = 0;
    for (let place = first; place < end; place += step, count++)
      total += differenceAt(lines, position, place);
    edges.push({ position, strength: total / (3 * count) });
  }
  return edges;
}

/** Where pictures are divided: at the lines that stand out from all others. */
function pickCuts(edges: readonly EdgeSample[], length: number, shareApart: number): readonly number[] {
  const strengths = edges.map(({ strength }) => strength).sort((one, other) => one - other);
  const strong = strengths[percentileIndex(strengths.length, 0.95)] ?? 0;
  const threshold = Math.max(2.25 * Math.max(0.5, median(strengths)), 1.12 * strong);
  const candidates = edges.filter(
    ({ position, strength }) =>
      strength >= threshold && position > edgeShare * length && position < (1 - edgeShare) * length,
  );
  return strongestApart(candidates, Math.max(12, roundHalfUp(length * shareApart)), mostCuts);
}

/** The rows of a collage of that size, by the pixels of a smaller copy. One without any lines is cut in four. */
export function findRows(pixels: RgbaPixels, width: number, height: number): readonly CollageRow[] {
  const scale = Math.max(pixels.width, pixels.height) / Math.max(width, height);
  const toFull = (position: number, last: number, full: number) =>
    position === last ? full : roundHalfUp(position / scale);
  const [columns, lines] = [columnsOf(pixels), rowsOf(pixels)];
  const cuts = pickCuts(edgesOf(lines, 0, pixels.width), pixels.height, 0.14);
  const bounds = [0, ...cuts, pixels.height];
  const rows = bounds.slice(1).flatMap((bottom, index) => {
    const top = bounds[index]!;
    if (bottom - top < lowestRow * pixels.height) return [];
    const inner = pickCuts(edgesOf(columns, top, bottom), pixels.width, 0.12);
    return {
      top: toFull(top, pixels.height, height),
      bottom: toFull(bottom, pixels.height, height),
      columnBounds: [0, ...inner, pixels.width].map((one) => toFull(one, pixels.width, width)),
    };
  });
  if (rows.length !== 1 || rows[0]!.columnBounds.length !== 2) return rows;
  const [, middle] = evenBounds(height, 2) as [number, number, number];
  const columnBounds = evenBounds(width, 2);
  return [
    { top: 0, bottom: middle, columnBounds },
    { top: middle, bottom: height, columnBounds },
  ];
}
