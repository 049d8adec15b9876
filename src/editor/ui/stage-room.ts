import type { PictureSize } from '../../images/pixels/draw-part.ts';

/** The room for the canvas on the screen, in CSS pixels. */
export interface StageRoom extends PictureSize {
  /** Device pixels for each CSS pixel. */
  readonly pixelRatio: number;
}

/** The distance between the canvas and the edge of the screen. */
export const stageEdge = 16;

/** `width` is that of the page, `height` that of the screen. */
export const stageRoom = (width: number, height: number, pixelRatio: number): StageRoom => ({
  width: Math.max(200, width),
  height: Math.max(220, Math.min(0.56 * height, 760)),
  pixelRatio,
});

/** The largest canvas that shows the whole picture. */
export function canvasSizeFor({ width, height }: PictureSize, room: PictureSize): PictureSize {
  const scale = Math.min(room.width / width, room.height / height);
  return { width: Math.max(1, Math.floor(width * scale)), height: Math.max(1, Math.floor(height * scale)) };
}

/** Sharp enough on every phone, and small enough for its memory. */
const largestSide = 1600;

/**
 * The device pixels that a picture's longer side can have on the stage, in any shape. More would be useless.
 */
export const pictureSideFor = ({ width, height, pixelRatio }: StageRoom): number =>
  Math.min(largestSide, Math.ceil(Math.max(width, height) * pixelRatio));
