import type { PictureSize } from '../../images/pixels/draw-part.ts';

/** What the screen has for the canvas, in its own pixels. */
export interface StageRoom extends PictureSize {
  /** Dots of the screen for each of them. */
  readonly pixelRatio: number;
}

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
const largestCopy = 2048;

/** As many pixels along the longer side as the canvas has dots: more would only be made smaller again. */
export function copySideFor(picture: PictureSize, room: StageRoom): number {
  const { width, height } = canvasSizeFor(picture, room);
  return Math.min(largestCopy, Math.ceil(Math.max(width, height) * room.pixelRatio));
}
