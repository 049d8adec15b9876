import type { PictureSize } from '../../images/pixels/draw-part.ts';

/** What the screen has for the canvas, in its own pixels. */
export interface StageRoom extends PictureSize {
  /** Dots of the screen for each of them. */
  readonly pixelRatio: number;
}

/** Between the canvas and the edge of the screen. */
export const stageEdge = 16;

/** `width`: of the page; `height`: of the whole screen. */
export const stageRoom = (width: number, height: number, pixelRatio: number): StageRoom => ({
  width: Math.max(200, width),
  height: Math.max(220, Math.min(0.56 * height, 760)),
  pixelRatio,
});

/** The canvas on which all of it is to be seen. */
export function canvasSizeFor({ width, height }: PictureSize, room: PictureSize): PictureSize {
  const scale = Math.min(room.width / width, room.height / height);
  return { width: Math.max(1, Math.floor(width * scale)), height: Math.max(1, Math.floor(height * scale)) };
}

/** Sharp enough on any phone, and small enough for its memory. */
const largestSide = 1600;

/** How many dots the longer side of a picture has there, however it is shaped: more pixels would be for nothing. */
export const pictureSideFor = ({ width, height, pixelRatio }: StageRoom): number =>
  Math.min(largestSide, Math.ceil(Math.max(width, height) * pixelRatio));
