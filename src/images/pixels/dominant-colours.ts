import { readRgbaPixels } from './decode-pixels.ts';
import { hexColorText, type Rgb } from './rgb.ts';

const mostColours = 5;
/** How far two colours must lie apart to count as two. */
const leastDistance = 48;
const smallWidth = 64;
const mostHeight = 192;

const distance = (one: Rgb, other: Rgb) =>
  Math.hypot(one[0] - other[0], one[1] - other[1], one[2] - other[2]);

/** The most frequent colours of RGBA pixels; transparent ones don't count. */
export function extractDominantColours(pixels: Uint8ClampedArray): string[] {
  // Of each group of near colours: how many there are, and the sums of their channels.
  const sums = new Uint32Array(4096 * 4);
  const met: number[] = [];
  for (let at = 0; at + 3 < pixels.length; at += 4) {
    if (pixels[at + 3]! < 128) continue;
    const red = pixels[at]!;
    const green = pixels[at + 1]!;
    const blue = pixels[at + 2]!;
    const group = (((red >> 4) << 8) | ((green >> 4) << 4) | (blue >> 4)) * 4;
    if (sums[group] === 0) met.push(group);
    sums[group]! += 1;
    sums[group + 1]! += red;
    sums[group + 2]! += green;
    sums[group + 3]! += blue;
  }
  const taken: Rgb[] = [];
  for (const group of met.sort((one, other) => sums[other]! - sums[one]!)) {
    const [count, red, green, blue] = sums.subarray(group, group + 4) as unknown as [number, ...Rgb];
    const colour: Rgb = [red / count, green / count, blue / count];
    if (taken.every((one) => distance(one, colour) > leastDistance)) taken.push(colour);
    if (taken.length === mostColours) break;
  }
  return taken.map(hexColorText);
}

/** The same for a picture's file, which is decoded small to save time; empty when it is no picture. */
export async function decodeThumbnailColours(file: Blob): Promise<string[]> {
  try {
    let image = await createImageBitmap(file, { resizeWidth: smallWidth });
    if (image.height > mostHeight) {
      image.close();
      image = await createImageBitmap(file, { resizeWidth: smallWidth, resizeHeight: mostHeight });
    }
    try {
      return extractDominantColours(readRgbaPixels(image).bytes);
    } finally {
      image.close();
    }
  } catch {
    return [];
  }
}
