import type { PictureSize } from './draw-part.ts';
import { fitLongSide } from './pixel-rect.ts';

/** In pixels: a WebP can't be longer or wider, and the browser silently cuts off the rest. */
export const longestSide = 16_383;

export const longerSideOf = ({ width, height }: PictureSize): number => Math.max(width, height);

/** Such as a screenshot of a whole page, or a panorama. */
export const isLong = ({ width, height }: PictureSize): boolean =>
  Math.max(width, height) > 2 * Math.min(width, height);

/** Scales what is drawn into a picture, such as a watermark. By the full length of a long one it would be too large. */
export const measuredSideOf = ({ width, height }: PictureSize): number =>
  Math.min(Math.max(width, height), 2 * Math.min(width, height));

/**
 * The size of a picture whose longer side may have `limit` pixels. It never grows. The limit saves memory, so a long
 * picture may have as many pixels as a square one: otherwise nobody could read the text of a screenshot.
 */
export function limitSize(size: PictureSize, limit: number): PictureSize & { readonly scale: number } {
  const { width, height } = size;
  if (!isLong(size)) return fitLongSide(width, height, limit);
  const scale = Math.min(1, limit / Math.sqrt(width * height), longestSide / longerSideOf(size));
  // Rounded up, it could have more pixels than are allowed.
  const scaled = (side: number) => Math.max(1, Math.floor(side * scale));
  return { width: scaled(width), height: scaled(height), scale };
}
