import { type PixelRect, type RgbaPixels, roundHalfUp } from '../../images/pixels/pixel-rect.ts';
import { type CollageRow, rectsOfRow } from './collage-layout.ts';
import { GridGroups } from './grid-groups.ts';
import {
  columnsOf,
  type EdgeSample,
  edgeShare,
  type PixelLines,
  rowsOf,
  stepOver,
  strongestApart,
} from './pixel-lines.ts';
import { narrowestCell, withoutStrips } from './without-strips.ts';

const leastSide = 120;
const mostLines = 9;
const mostCells = 54;
/**
 * The share of a line that has to be an edge: to be tested, to separate pictures, to continue a separator.
 */
const weakestLine = 0.25;
const separates = 0.89;
const goesOn = 0.4;
const samplesPerLine = 260;
const samplesPerStretch = 120;
/** With a smaller share of real edges in the grid it is no collage. */
const leastSeparated = 0.18;

/** Lines that may separate pictures, at least along a part of their length. */
function lineCandidates(lines: PixelLines): EdgeSample[] {
  const step = stepOver(lines.length, samplesPerLine);
  const found: EdgeSample[] = [];
  for (let position = 2; position <= lines.count - 3; position++) {
    const strength = edgeShare(lines, position, 1, lines.length - 1, step);
    if (strength >= weakestLine) found.push({ position, strength });
  }
  return found;
}

function selectLines(candidates: readonly EdgeSample[], length: number, shareApart: number) {
  const isInside = ({ position }: EdgeSample) => position >= 0.055 * length && position <= 0.945 * length;
  const distance = Math.max(4, roundHalfUp(length * shareApart));
  return strongestApart(candidates.filter(isInside), distance, mostLines);
}

/** In ascending order from 0 to the whole length, without lines that are too close to another. */
function finaliseLines(positions: readonly number[], length: number): readonly number[] {
  const gap = Math.max(3, roundHalfUp(length * 0.018));
  const within = positions.map((position) => Math.max(0, Math.min(position, length)));
  const kept = [0];
  for (const position of [...within, length].sort((one, other) => one - other)) {
    if (position - kept.at(-1)! >= gap) kept.push(position);
    else if (position === length) kept[kept.length - 1] = length;
  }
  return kept;
}

/** Whether pictures end along this part of a line. */
function isSeparator(lines: PixelLines, position: number, from: number, to: number, least: number): boolean {
  const step = stepOver(to - from, samplesPerStretch);
  // If the line was found in a copy of another size, the edge may be one pixel beside it.
  return [position - 1, position, position + 1].some(
    (near) => edgeShare(lines, near, from + 1, to - 1, step) >= least,
  );
}

/**
 * Keeps only the lines that separate pictures somewhere, so that what the others cross is tested as one
 * piece. They have to be edges all the way between two crossing lines: a sharp shoreline in a photo isn't.
 */
const dividing = (
  lines: PixelLines,
  positions: readonly number[],
  crossing: PixelLines,
  crossings: readonly number[],
) =>
  positions.filter((position, index) => {
    if (position === 0 || position === lines.count) return true;
    const [before, after] = [positions[index - 1]!, positions[index + 1]!];
    const ends = crossings.filter(
      (one) =>
        one === 0 ||
        one === crossing.count ||
        isSeparator(crossing, one, before, position, goesOn) ||
        isSeparator(crossing, one, position, after, goesOn),
    );
    return ends.slice(1).some((end, place) => isSeparator(lines, position, ends[place]!, end, separates));
  });

/**
 * Finds the pictures of a collage in which one spans several columns or rows, in a smaller copy of it. Gives
 * none for plain rows like those `found` before, which were tested along their whole length.
 */
export function findCells(
  pixels: RgbaPixels,
  width: number,
  height: number,
  found: readonly CollageRow[],
): readonly PixelRect[] {
  if (pixels.width < leastSide || pixels.height < leastSide) return [];
  const scale = Math.max(pixels.width, pixels.height) / Math.max(width, height);
  const seeds = (positions: readonly number[], length: number) =>
    positions.filter((one) => one > 0 && one < length / scale).map((one) => roundHalfUp(one * scale));
  const [columns, rows] = [columnsOf(pixels), rowsOf(pixels)];
  const xCandidates = finaliseLines(
    [
      ...seeds(
        found.flatMap(({ columnBounds }) => columnBounds),
        pixels.width,
      ),
      ...selectLines(lineCandidates(columns), pixels.width, 0.045),
    ],
    pixels.width,
  );
  const yCandidates = finaliseLines(
    [
      ...seeds(
        found.flatMap(({ top, bottom }) => [top, bottom]),
        pixels.height,
      ),
      ...selectLines(lineCandidates(rows), pixels.height, 0.055),
    ],
    pixels.height,
  );
  const yLines = dividing(rows, yCandidates, columns, xCandidates);
  const xLines = dividing(columns, xCandidates, rows, yLines);
  const cells = joinCells(columns, rows, xLines, yLines).map(({ left, top, right, bottom }): PixelRect => {
    const [x, y] = [xLines[left]!, yLines[top]!];
    return { x, y, w: xLines[right]! - x, h: yLines[bottom]! - y };
  });
  const toFull = (position: number, last: number, full: number) =>
    position === last ? full : roundHalfUp(position / scale);
  const pictures = withoutStrips(pixels, cells).map((cell): PixelRect => {
    const [x, end] = [cell.x, cell.x + cell.w].map((one) => toFull(one, pixels.width, width));
    const [y, below] = [cell.y, cell.y + cell.h].map((one) => toFull(one, pixels.height, height));
    return { x: x!, y: y!, w: end! - x!, h: below! - y! };
  });
  return standInRows(pictures) && !areAsFound(pictures, found, width) ? [] : pictures;
}

/** Whether any two cells are in the same row, or one is wholly above the other. */
const standInRows = (cells: readonly PixelRect[]): boolean =>
  cells.every((one) =>
    cells.every(
      (other) =>
        (one.y === other.y && one.h === other.h) || one.y + one.h <= other.y || other.y + other.h <= one.y,
    ),
  );

/** Whether the rows have the same pictures. Their edges may differ by a gutter, which rows still include. */
function areAsFound(cells: readonly PixelRect[], found: readonly CollageRow[], width: number): boolean {
  const pieces = found.flatMap(rectsOfRow);
  const isNear = ({ x }: PixelRect, index: number) => Math.abs(x - cells[index]!.x) < narrowestCell * width;
  return pieces.length === cells.length && pieces.every(isNear);
}

/**
 * Joins the cells of the grid where no edge separates them. None unless the result is a few whole rectangles.
 */
function joinCells(
  columns: PixelLines,
  rows: PixelLines,
  xLines: readonly number[],
  yLines: readonly number[],
) {
  const [across, down] = [xLines.length - 1, yLines.length - 1];
  const isGrid =
    Math.min(across, down) >= 2 && Math.max(across, down) <= mostLines && across * down <= mostCells;
  if (!isGrid) return [];
  const grid = new GridGroups(across, down);
  let separators = 0;
  const test = (lines: PixelLines, position: number, from: number, to: number, join: () => void) => {
    if (isSeparator(lines, position, from, to, goesOn)) separators++;
    else join();
  };
  for (let row = 0; row < down; row++)
    for (let column = 1; column < across; column++)
      test(columns, xLines[column]!, yLines[row]!, yLines[row + 1]!, () =>
        grid.join([column - 1, row], [column, row]),
      );
  for (let row = 1; row < down; row++)
    for (let column = 0; column < across; column++)
      test(rows, yLines[row]!, xLines[column]!, xLines[column + 1]!, () =>
        grid.join([column, row - 1], [column, row]),
      );
  const stretches = down * (across - 1) + (down - 1) * across;
  if (separators / stretches < leastSeparated) return [];
  const groups = grid.rectangles;
  const isCollage = groups.length >= 3 && groups.length <= 36 && groups.length < across * down;
  return isCollage ? groups : [];
}
