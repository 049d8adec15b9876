import { roundHalfUp } from '../../images/pixels/pixel-rect.ts';
import type { Rgb } from '../../images/pixels/rgb.ts';

const mostColours = 5;
const mostPasses = 8;
/** The passes end when one moves all centres together by less than this. */
const leastMovement = 0.5;
/** Colours that are closer than this, all channels together, are one. */
const leastDistance = 3;

/** Pixels of similar colour, each as one number: 0xRRGGBB. */
interface Box {
  readonly pixels: Uint32Array;
  /** The channel in which the pixels differ most, as the number of bits to shift right for it. */
  readonly shift: number;
  readonly range: number;
}

const redShift = 16;
const greenShift = 8;
const blueShift = 0;
const shifts = [redShift, greenShift, blueShift];

/** The main colours of a picture, from raw RGBA bytes: the most frequent first, at most five. */
export function extractPalette(bytes: Uint8ClampedArray): Rgb[] {
  const pixels = visiblePixels(bytes);
  if (pixels.length === 0) return [];
  const centres = cutAtMedians(pixels).map(meanOf);
  const counts = settleCentres(pixels, centres);
  const found: { colour: Rgb; count: number }[] = [];
  for (const [index, centre] of centres.entries()) {
    const count = counts[index]!;
    if (count === 0) continue;
    const colour = centre.map(roundHalfUp) as unknown as Rgb;
    const same = found.find((one) => distance(one.colour, colour) < leastDistance);
    if (same) same.count += count;
    else found.push({ colour, count });
  }
  return found.sort((a, b) => b.count - a.count).map(({ colour }) => colour);
}

function visiblePixels(bytes: Uint8ClampedArray): Uint32Array {
  const pixels = new Uint32Array(bytes.length >> 2);
  let count = 0;
  for (let at = 0; at + 3 < bytes.length; at += 4) {
    if (bytes[at + 3]! < 128) continue;
    pixels[count++] =
      (bytes[at]! << redShift) | (bytes[at + 1]! << greenShift) | (bytes[at + 2]! << blueShift);
  }
  return pixels.subarray(0, count);
}

function boxOf(pixels: Uint32Array): Box {
  const ranges = shifts.map((shift) => {
    let least = 255;
    let most = 0;
    for (const pixel of pixels) {
      const value = (pixel >> shift) & 255;
      if (value < least) least = value;
      if (value > most) most = value;
    }
    return most - least;
  });
  const range = Math.max(...ranges);
  return { pixels, range, shift: shifts[ranges.indexOf(range)]! };
}

/** Halves the box that holds most, weighed by how much its pixels differ, until there are enough. */
function cutAtMedians(pixels: Uint32Array): Uint32Array[] {
  const boxes = [boxOf(pixels)];
  while (boxes.length < mostColours) {
    const weights = boxes.map((box) => box.pixels.length * box.range);
    const heaviest = Math.max(...weights);
    if (heaviest === 0) break;
    const place = weights.indexOf(heaviest);
    boxes.splice(place, 1, ...halve(boxes[place]!).map(boxOf));
  }
  return boxes.map((box) => box.pixels);
}

/**
 * Splits a box at its median. Pixels of one value stay together, so that counting them is enough, without
 * sorting.
 */
function halve({ pixels, shift }: Box): [Uint32Array, Uint32Array] {
  const counts = new Uint32Array(256);
  for (const pixel of pixels) counts[(pixel >> shift) & 255]!++;
  let median = 0;
  let upTo = counts[0]!;
  while (upTo <= pixels.length >> 1) upTo += counts[++median]!;
  const isLeast = upTo === counts[median];
  const firstOfSecond = isLeast ? median + 1 : median;
  return [
    pixels.filter((pixel) => ((pixel >> shift) & 255) < firstOfSecond),
    pixels.filter((pixel) => ((pixel >> shift) & 255) >= firstOfSecond),
  ];
}

function meanOf(pixels: Uint32Array): number[] {
  return shifts.map((shift) => {
    let sum = 0;
    for (const pixel of pixels) sum += (pixel >> shift) & 255;
    return sum / pixels.length;
  });
}

/** Moves each centre into the middle of the pixels nearest to it, and tells how many those are. */
function settleCentres(pixels: Uint32Array, centres: number[][]): number[] {
  for (let pass = 1; ; pass++) {
    const sums = centres.map(() => [0, 0, 0, 0] as [number, number, number, number]);
    for (const pixel of pixels) {
      const red = (pixel >> redShift) & 255;
      const green = (pixel >> greenShift) & 255;
      const blue = pixel & 255;
      const sum = sums[nearest(centres, red, green, blue)]!;
      sum[0] += red;
      sum[1] += green;
      sum[2] += blue;
      sum[3]++;
    }
    let movement = 0;
    for (const [index, [red, green, blue, count]] of sums.entries()) {
      if (count === 0) continue;
      const moved = [red / count, green / count, blue / count];
      movement += distance(centres[index]!, moved);
      centres[index] = moved;
    }
    if (movement < leastMovement || pass === mostPasses) return sums.map(([, , , count]) => count);
  }
}

function nearest(centres: readonly number[][], red: number, green: number, blue: number): number {
  let best = 0;
  let least = Number.POSITIVE_INFINITY;
  for (let index = 0; index < centres.length; index++) {
    const centre = centres[index]!;
    const away = (centre[0]! - red) ** 2 + (centre[1]! - green) ** 2 + (centre[2]! - blue) ** 2;
    if (away < least) {
      least = away;
      best = index;
    }
  }
  return best;
}

const distance = (a: readonly number[], b: readonly number[]): number =>
  a.reduce((sum, value, channel) => sum + Math.abs(value - b[channel]!), 0);
