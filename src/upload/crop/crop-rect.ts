import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { type PixelRect, roundHalfUp } from '../../images/pixels/pixel-rect.ts';

/** What a finger holds: the whole box, or the corner at which two of its edges meet. */
export const cropCorners = ['nw', 'ne', 'sw', 'se'] as const;
export type CropCorner = (typeof cropCorners)[number];
export type CropGrip = 'move' | CropCorner;

/** The extent of the box along one side of the picture. */
type Span = readonly [start: number, end: number];
type Moved = 'both' | 'start' | 'end';

function moveSpan([start, end]: Span, by: number, whole: number, moved: Moved): Span {
  if (moved === 'both') {
    const first = Math.max(0, Math.min(whole - (end - start), start + by));
    return [first, first + end - start];
  }
  const least = Math.max(20, whole * 0.05);
  // The edges of the picture come first: a tiny one may be smaller than `least`.
  if (moved === 'start') return [Math.max(0, Math.min(end - least, start + by)), end];
  return [start, Math.min(whole, Math.max(start + least, end + by))];
}

/**
 * The box after a drag by that many pixels of the picture. `from` is the box at the drag's beginning, so that
 * rounding errors don't add up.
 */
export function dragCropRect(
  from: PixelRect,
  grip: CropGrip,
  [byX, byY]: readonly [number, number],
  { width, height }: PictureSize,
): PixelRect {
  const moves = (first: string): Moved => (grip === 'move' ? 'both' : grip.includes(first) ? 'start' : 'end');
  const across = moveSpan([from.x, from.x + from.w], byX, width, moves('w'));
  const down = moveSpan([from.y, from.y + from.h], byY, height, moves('n'));
  // Round the edges, not the lengths, so that the box stays within the picture.
  const [x, right, y, bottom] = [...across, ...down].map(roundHalfUp) as [number, number, number, number];
  return { x, y, w: right - x, h: bottom - y };
}
