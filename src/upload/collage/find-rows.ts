import { type RgbaPixels, roundHalfUp } from '../../images/pixels/pixel-rect.ts';
import { type CollageRow, evenBounds } from './collage-layout.ts';
import {
  columnsOf,
  type EdgeSample,
  edgeShare,
  type PixelLines,
  rowsOf,
  stepOver,
  strongestApart,
} from './pixel-lines.ts';

const samplesPerLine = 320;
const mostCuts = 5;
/** Cuts this near to the edge of the collage are ignored. */
const edgeMargin = 0.08;
/** A band that is less high is no row of pictures, but a caption, say. */
const lowestRow = 0.12;

/**
 * How much of a line has to be an edge to separate pictures: here and there both may have the same colour.
 */
const divides = 0.7;

/** Finds the lines that separate pictures, testing each from `first` to `end`. */
function findCuts(lines: PixelLines, first: number, end: number, shareApart: number): readonly number[] {
  const step = stepOver(end - first, samplesPerLine);
  const edges: EdgeSample[] = [];
  for (let position = 1; position < lines.count; position++) {
    if (position <= edgeMargin * lines.count || position >= (1 - edgeMargin) * lines.count) continue;
    const strength = edgeShare(lines, position, first, end, step);
    if (strength >= divides) edges.push({ position, strength });
  }
  return strongestApart(edges, Math.max(12, roundHalfUp(lines.count * shareApart)), mostCuts);
}

/** Finds the rows of a collage in a smaller copy of it. One without any edges is cut in four. */
export function findRows(pixels: RgbaPixels, width: number, height: number): readonly CollageRow[] {
  const scale = Math.max(pixels.width, pixels.height) / Math.max(width, height);
  const toFull = (position: number, last: number, full: number) =>
    position === last ? full : roundHalfUp(position / scale);
  const [columns, lines] = [columnsOf(pixels), rowsOf(pixels)];
  const cuts = findCuts(lines, 0, pixels.width, 0.14);
  const bounds = [0, ...cuts, pixels.height];
  const rows = bounds.slice(1).flatMap((bottom, index) => {
    const top = bounds[index]!;
    if (bottom - top < lowestRow * pixels.height) return [];
    const inner = findCuts(columns, top, bottom, 0.12);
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
