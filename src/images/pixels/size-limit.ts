import type { PictureSize } from './draw-part.ts';
import { fitLongSide } from './pixel-rect.ts';

/** A WebP has no more pixels along a side; what is beyond is left away without a word. */
export const longestSide = 16_383;

export const longerSideOf = ({ width, height }: PictureSize): number => Math.max(width, height);

/** Such as a screenshot of a whole page, or a panorama. */
export const isLong = ({ width, height }: PictureSize): boolean =>
  Math.max(width, height) > 2 * Math.min(width, height);

/** By this side goes how large something is drawn into a picture: beside the length of a long one it would be too much. */
export const measuredSideOf = ({ width, height }: PictureSize): number =>
  Math.min(Math.max(width, height), 2 * Math.min(width, height));

/**
 * The size that a picture has where so many pixels are allowed along its longer side. None grows. Such limits are there
 * for memory: a long picture may have as many pixels as a square one, for its text would be gone otherwise.
 */
export function limitSize(size: PictureSize, limit: number): PictureSize & { readonly scale: number } {
  const { width, height } = size;
  if (!isLong(size)) return fitLongSide(width, height, limit);
  const scale = Math.min(1, limit / Math.sqrt(width * height), longestSide / longerSideOf(size));
  // Rounded up, it could have more pixels than are allowed.
  const scaled = (side: number) => Math.max(1, Math.floor(side * scale));
  return { width: scaled(width), height: scaled(height), scale };
}
