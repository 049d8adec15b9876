import type { RgbaPixels } from '../../images/pixels/pixel-rect.ts';

/** The rows of a picture, or its columns. Places are counted in pixels from the first one. */
export interface PixelLines {
  readonly bytes: Uint8ClampedArray;
  readonly count: number;
  /** Of each line. */
  readonly length: number;
  /** How far it is from a pixel to the same one of the next line, and to the next one of its own. */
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

/** At most some `most` pixels of a line are looked at. */
export const stepOver = (length: number, most: number): number => Math.max(1, Math.trunc(length / most));

/** The strongest of them that lie that far apart, in the order of the picture. */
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

/** 0 for none. */
export function median(values: readonly number[]): number {
  const sorted = values.toSorted((one, other) => one - other);
  const middle = sorted.length / 2;
  const [low = 0, high = low] = [sorted[Math.ceil(middle) - 1], sorted[Math.floor(middle)]];
  return (low + high) / 2;
}

/** Where that share of a list in ascending order ends. */
export const percentileIndex = (count: number, share: number): number =>
  Math.max(0, Math.min(count - 1, Math.round((count - 1) * share)));
