/*
 * Draws artificial collages and runs the layout search on them without a decoder. The rectangles
 * from `partsInRows` can serve as `parts` of `drawCollage`, whose pixels `layoutOf` passes on,
 * both scaled down and read at full size. The same input gives the same pixels, as the noise
 * depends on the seed alone.
 */
import { copyRgbaRegion, type PixelRect, type RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { findLayout } from './find-layout.ts';

type Colour = readonly [red: number, green: number, blue: number];

export interface TestCollage {
  readonly width: number;
  readonly height: number;
  readonly parts: readonly PixelRect[];
  /** The colour between and around them. */
  readonly ground?: Colour;
  /** How much detail the pictures have; 0 for plain colours. */
  readonly texture?: number;
  readonly seed?: number;
}

/** Pseudo-random numbers from 0 to 1, the same in each run. */
function numbersFrom(seed: number): () => number {
  // Adding 1 lets a seed of 0 work: a state of 0 would stay 0 for ever.
  let state = seed + 1;
  return () => {
    // The product stays below 2 ** 53 for ordinary seeds, so the remainder is exact.
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}

/** For tests: pictures with soft shapes and a grain, put together on a plain ground. */
export function drawCollage(collage: TestCollage): RgbaPixels {
  const { width, height, parts, ground = [255, 255, 255], texture = 0, seed = 1 } = collage;
  const bytes = new Uint8ClampedArray(width * height * 4);
  for (let at = 0; at < bytes.length; at += 4) bytes.set([...ground, 255], at);
  const next = numbersFrom(seed);
  for (const { x, y, w, h } of parts) {
    // From 30 to 220, which leaves some room for lighter and darker detail.
    const colour = [next(), next(), next()].map((one) => 30 + one * 190);
    const waves = Array.from({ length: 4 }, () => [next() * 0.06, next() * 0.06, next() * 7] as const);
    for (let row = y; row < y + h; row++)
      for (let column = x; column < x + w; column++) {
        const shape = () =>
          waves.reduce((sum, [a, b, c]) => sum + Math.sin(column * a + row * b + c), 0) * 12;
        // Four waves give at most 48 either way and the grain 12, so a texture of 1 shifts a pixel
        // by up to 60. A texture of 0 draws no numbers here, so later parts get other colours than
        // with texture.
        const light = texture && texture * (shape() + (next() - 0.5) * 24);
        for (const [channel, value] of colour.entries())
          bytes[(column + row * width) * 4 + channel] = value + light;
      }
  }
  return { width, height, bytes };
}

export const readerOf = (pixels: RgbaPixels) => (part: PixelRect) => copyRgbaRegion(pixels, part);

/** Scales by picking single pixels. */
function scaled({ width, height, bytes }: RgbaPixels, w: number, h: number): RgbaPixels {
  const copy = new Uint8ClampedArray(w * h * 4);
  for (let y = 0; y < h; y++)
    for (let x = 0; x < w; x++) {
      // Picks the pixel under the middle of the target pixel: from 2400 to 720 wide, x = 1 gives
      // 1.5 * 2400 / 720 = 5.
      const at = (Math.floor(((x + 0.5) * width) / w) + Math.floor(((y + 0.5) * height) / h) * width) * 4;
      copy.set(bytes.subarray(at, at + 4), (x + y * w) * 4);
    }
  return { width: w, height: h, bytes: copy };
}

export const layoutOf = (pixels: RgbaPixels) =>
  findLayout(pixels.width, pixels.height, (w, h) => scaled(pixels, w, h), readerOf(pixels));

/** Pictures in rows, with `counts[n]` in row n, `gutter` pixels between them and `frame` around them. */
export function partsInRows(
  width: number,
  height: number,
  counts: readonly number[],
  gutter: number,
  frame = 0,
): PixelRect[] {
  const rowHeight = (height - 2 * frame - gutter * (counts.length - 1)) / counts.length;
  return counts.flatMap((count, row) => {
    const partWidth = (width - 2 * frame - gutter * (count - 1)) / count;
    // Both ends are rounded before the gutter is taken off, so a whole gutter keeps its exact
    // width. With a height of 1000, two rows and a gutter of 10, the rows start at 0 and 505 and
    // are 495 high.
    const [y, below] = [row, row + 1].map((one) => Math.round(frame + one * (rowHeight + gutter)));
    return Array.from({ length: count }, (_, column) => {
      const [x, end] = [column, column + 1].map((one) => Math.round(frame + one * (partWidth + gutter)));
      return { x: x!, y: y!, w: end! - x! - gutter, h: below! - y! - gutter };
    });
  });
}
