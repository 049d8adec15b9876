import type { PixelRect, RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { type EditablePixels, longSideScale } from './editable-pixels.ts';

/** Pixels as four numbers, with the colours multiplied by alpha. */
interface SoftPixels {
  readonly width: number;
  readonly height: number;
  readonly values: Float32Array;
}

/** The widths of three box blurs that together approximate a Gaussian blur. */
export function gaussBoxSizes(sigma: number): readonly number[] {
  const ideal = Math.floor(Math.sqrt(4 * sigma ** 2 + 1));
  const narrow = ideal % 2 === 0 ? ideal - 1 : ideal;
  const count = (12 * sigma ** 2 - 3 * narrow ** 2 - 12 * narrow - 9) / (-4 * narrow - 4);
  return [0, 1, 2].map((box) => (box < Math.floor(count + 0.5) ? narrow : narrow + 2));
}

/**
 * Blurs the region. At the picture's border only existing pixels count: with transparent ones beyond it, the
 * hidden content would show through there. Strong blurs work on a smaller copy.
 */
export function blurFill(
  picture: EditablePixels,
  region: PixelRect,
  blur: number,
): Uint8ClampedArray<ArrayBuffer> {
  const sigma = Math.max(1, blur * longSideScale(picture));
  const step = Math.max(1, Math.floor(sigma / 6));
  const boxes = gaussBoxSizes(sigma / step);
  // Read as far as the boxes reach, so that the edge of the read part doesn't change the result.
  const pad = (boxes.reduce((sum, box) => sum + (box - 1) / 2, 0) + 1) * step;
  const x = Math.max(0, region.x - pad);
  const y = Math.max(0, region.y - pad);
  const w = Math.min(picture.width, region.x + region.w + pad) - x;
  const h = Math.min(picture.height, region.y + region.h + pad) - y;
  const soft = averagesOf(picture.read({ x, y, w, h }), step);
  const spare = new Float32Array(soft.values.length);
  for (const box of boxes) {
    boxBlurPass(soft.values, spare, soft.width, soft.height, (box - 1) / 2, true);
    boxBlurPass(spare, soft.values, soft.width, soft.height, (box - 1) / 2, false);
  }
  return enlarge(soft, step, { ...region, x: region.x - x, y: region.y - y });
}

/** Shrinks the picture: each square of `step` pixels becomes its average. */
function averagesOf({ width, height, bytes }: RgbaPixels, step: number): SoftPixels {
  const columns = Math.ceil(width / step);
  const rows = Math.ceil(height / step);
  const values = new Float32Array(columns * rows * 4);
  for (let y = 0, from = 0; y < height; y++) {
    const line = Math.floor(y / step) * columns;
    for (let column = 0, x = 0; column < columns; column++) {
      const to = (line + column) * 4;
      for (const end = Math.min(width, x + step); x < end; x++, from += 4) {
        const alpha = bytes[from + 3]!;
        values[to]! += (bytes[from]! * alpha) / 255;
        values[to + 1]! += (bytes[from + 1]! * alpha) / 255;
        values[to + 2]! += (bytes[from + 2]! * alpha) / 255;
        values[to + 3]! += alpha;
      }
    }
  }
  for (let row = 0, at = 0; row < rows; row++) {
    const high = Math.min(step, height - row * step);
    for (let column = 0; column < columns; column++) {
      const pixels = high * Math.min(step, width - column * step);
      for (let channel = 0; channel < 4; channel++) values[at++]! /= pixels;
    }
  }
  return { width: columns, height: rows, values };
}

/** Replaces each value by the average of its neighbours within `radius` on the same line. */
function boxBlurPass(
  from: Float32Array,
  to: Float32Array,
  width: number,
  height: number,
  radius: number,
  horizontal: boolean,
): void {
  const [lines, length] = horizontal ? [height, width] : [width, height];
  const [between, step] = horizontal ? [width * 4, 4] : [4, width * 4];
  for (let line = 0; line < lines; line++) {
    for (let channel = 0; channel < 4; channel++) {
      const start = line * between + channel;
      let sum = 0;
      for (let at = 0; at < Math.min(length, radius); at++) sum += from[start + at * step]!;
      for (let at = 0; at < length; at++) {
        if (at + radius < length) sum += from[start + (at + radius) * step]!;
        if (at > radius) sum -= from[start + (at - radius - 1) * step]!;
        const count = Math.min(length - 1, at + radius) - Math.max(0, at - radius) + 1;
        to[start + at * step] = sum / count;
      }
    }
  }
}

/** Enlarges the region to its own size, with smooth transitions. */
function enlarge(
  { width, height, values }: SoftPixels,
  step: number,
  region: PixelRect,
): Uint8ClampedArray<ArrayBuffer> {
  const { w, h } = region;
  const fill = new Uint8ClampedArray(w * h * 4);
  const placesAlong = (start: number, length: number, count: number) =>
    Array.from({ length }, (_, pixel) => {
      const place = Math.max(0, Math.min(count - 1, (start + pixel + 0.5) / step - 0.5));
      const first = Math.min(Math.floor(place), Math.max(0, count - 2));
      return { first, second: Math.min(first + 1, count - 1), share: place - first };
    });
  const columns = placesAlong(region.x, w, width);
  const rows = placesAlong(region.y, h, height);
  const line = new Float32Array(width * 4);
  let to = 0;
  for (const { first, second, share } of rows) {
    const [above, below] = [first * width * 4, second * width * 4];
    for (let at = 0; at < line.length; at++) {
      line[at] = values[above + at]! * (1 - share) + values[below + at]! * share;
    }
    for (const column of columns) {
      const [left, right] = [column.first * 4, column.second * 4];
      const at = (channel: number) =>
        line[left + channel]! * (1 - column.share) + line[right + channel]! * column.share;
      const alpha = at(3);
      if (alpha > 0) {
        const full = 255 / alpha;
        fill[to] = at(0) * full;
        fill[to + 1] = at(1) * full;
        fill[to + 2] = at(2) * full;
        fill[to + 3] = alpha;
      }
      to += 4;
    }
  }
  return fill;
}
