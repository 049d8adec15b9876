import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { PixelRect, RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { measuredSideOf } from '../../images/pixels/size-limit.ts';

/** A picture that is read and written in parts, so that a mark needs little memory. */
export interface EditablePixels {
  readonly width: number;
  readonly height: number;
  read(rect: PixelRect): RgbaPixels;
  write(rect: PixelRect, pixels: RgbaPixels): void;
}

export type Edges = readonly [left: number, top: number, right: number, bottom: number];

/** All pixels that the rectangle touches; `undefined` with fewer than `least` columns or rows. */
export function pixelRegionOf(
  [left, top, right, bottom]: Edges,
  { width, height }: PictureSize,
  least = 2,
): PixelRect | undefined {
  const within = (value: number, from: number, to: number) => Math.max(from, Math.min(to, value));
  const x = within(Math.floor(left), 0, width - 1);
  const y = within(Math.floor(top), 0, height - 1);
  const w = within(Math.ceil(right), 1, width) - x;
  const h = within(Math.ceil(bottom), 1, height) - y;
  return w < least || h < least ? undefined : { x, y, w, h };
}

/** Blocks, blurs and brushes are sized for pictures of 1080 pixels: the factor for this one. */
export const longSideScale = (picture: PictureSize): number => measuredSideOf(picture) / 1080;
