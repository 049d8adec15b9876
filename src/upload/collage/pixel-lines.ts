import type { RgbaPixels } from '../../images/pixels/pixel-rect.ts';

/** The rows of a picture, or its columns, so that the same code can look for edges in both. */
export interface PixelLines {
  readonly bytes: Uint8ClampedArray;
  readonly count: number;
  /** The number of pixels in each line. */
  readonly length: number;
  /** How many pixels apart in `bytes` neighbours are: `across` on the next line, `along` on the same one. */
  readonly across: number;
  readonly along: number;
}

export const rowsOf = ({ bytes, width, height }: RgbaPixels): PixelLines => ({
  bytes,
  count: height,
  length: width,
  across: width,
  along: 1,
});

export const columnsOf = ({ bytes, width, height }: RgbaPixels): PixelLines => ({
  bytes,
  count: width,
  length: height,
  across: 1,
  along: width,
});

/** A place where a picture may end: between the line of that number and the one before it. */
export interface EdgeSample {
  readonly position: number;
  /** The share of the line that is an edge. */
  readonly strength: number;
}

/** How much a pixel of the line differs from its neighbour on the line before: all three channels together. */
export function differenceAt({ bytes, across, along }: PixelLines, position: number, place: number): number {
  const here = (position * across + place * along) * 4;
  const before = here - across * 4;
  return (
    Math.abs(bytes[here]! - bytes[before]!) +
    Math.abs(bytes[here + 1]! - bytes[before + 1]!) +
    Math.abs(bytes[here + 2]! - bytes[before + 2]!)
  );
}

/** Smaller differences are a photo's grain, or come from its compression. */
const leastChange = 10;
/** The blur of an edge ends after this many lines, a thin gutter after twice as many. */
const beside = 3;
/** An edge differs this many times more than the lines beside it. */
const standsOut = 4;
/** Or, in a picture full of detail, by this much more. */
const clearly = 90;

function secondLargest(one: number, two: number, three: number, four: number): number {
  const [first, second] = [Math.max(one, two), Math.max(three, four)];
  return first > second ? Math.max(Math.min(one, two), second) : Math.max(Math.min(three, four), first);
}

/**
 * The share of a line, from `first` to `end`, where the picture changes abruptly. Between two pictures that
 * is nearly all of it; a detailed photo changes just as much on the lines beside.
 */
export function edgeShare(lines: PixelLines, position: number, first: number, end: number, step: number) {
  const near = (distance: number) => Math.max(1, Math.min(lines.count - 1, position + distance));
  const [before, after] = [near(-beside), near(beside)];
  const [longBefore, longAfter] = [near(-2 * beside), near(2 * beside)];
  let sharp = 0;
  let count = 0;
  for (let place = first; place < end; place += step, count++) {
    const change = differenceAt(lines, position, place);
    if (change < leastChange) continue;
    // The second largest, as one of them may be the other edge of a thin gutter.
    const usual = secondLargest(
      differenceAt(lines, before, place),
      differenceAt(lines, after, place),
      differenceAt(lines, longBefore, place),
      differenceAt(lines, longAfter, place),
    );
    if (change > Math.min(standsOut * usual, usual + clearly)) sharp++;
  }
  return count === 0 ? 0 : sharp / count;
}

/** The step with which about `most` pixels of a line are tested. */
export const stepOver = (length: number, most: number): number => Math.max(1, Math.trunc(length / most));

/** The positions of the strongest edges that are at least `distance` apart, in ascending order. */
export function strongestApart(
  samples: readonly EdgeSample[],
  distance: number,
  most: number,
): readonly number[] {
  const taken: number[] = [];
  for (const { position } of samples.toSorted((one, other) => other.strength - one.strength)) {
    if (taken.length === most) break;
    if (taken.every((other) => Math.abs(other - position) >= distance)) taken.push(position);
  }
  return taken.sort((one, other) => one - other);
}
