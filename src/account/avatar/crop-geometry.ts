import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { Point } from '../../ui/touch/follow-grips.ts';

/** Where the photo lies on the square stage: `x` and `y` of its top left corner, in the stage's pixels. */
export interface PhotoView {
  readonly scale: number;
  readonly x: number;
  readonly y: number;
}

/** A square of the photo, in its own pixels. */
export interface PhotoSquare {
  readonly left: number;
  readonly top: number;
  readonly side: number;
}

/** At this scale the photo's shorter side just fills the frame; at 1 it fills the stage. */
export const minScale = 0.88;
export const maxScale = 4;
/** How far the frame stands from each edge of the stage, as a share of its side. */
const inset = 0.06;

/** Stage pixels for each pixel of the photo at scale 1. */
export const baseScale = ({ width, height }: PictureSize, stage: number): number =>
  stage / Math.min(width, height);

/** The whole shorter side in the frame, the middle of the photo in the middle. */
export function fitAvatarCropImage(photo: PictureSize, stage: number): PhotoView {
  const factor = baseScale(photo, stage) * minScale;
  return {
    scale: minScale,
    x: (stage - photo.width * factor) / 2,
    y: (stage - photo.height * factor) / 2,
  };
}

/** Another scale; what is at `centre` stays there. */
export function zoomAvatarCropTo({ scale, x, y }: PhotoView, wanted: number, centre: Point): PhotoView {
  const next = Math.min(maxScale, Math.max(minScale, wanted));
  const ratio = next / scale;
  return { scale: next, x: centre.x - (centre.x - x) * ratio, y: centre.y - (centre.y - y) * ratio };
}

/** Keeps the photo from being dragged out of the frame: the circle shows only what becomes the avatar. */
export function keepUnderFrame(view: PhotoView, photo: PictureSize, stage: number): PhotoView {
  const factor = baseScale(photo, stage) * view.scale;
  const near = inset * stage;
  const within = (start: number, length: number) =>
    Math.min(near, Math.max(stage - near - length * factor, start));
  return { ...view, x: within(view.x, photo.width), y: within(view.y, photo.height) };
}

/** The part of the photo inside the frame; `undefined` while the stage has no size. */
export function cropSquareToImagePixels(
  view: PhotoView,
  photo: PictureSize,
  stage: number,
): PhotoSquare | undefined {
  if (!(stage > 0)) return undefined;
  const factor = baseScale(photo, stage) * view.scale;
  const shorter = Math.min(photo.width, photo.height);
  const side = Math.min(shorter, Math.max(1, Math.round((minScale * stage) / factor)));
  const startOf = (start: number, length: number) =>
    Math.min(length - side, Math.max(0, Math.round((inset * stage - start) / factor)));
  return { left: startOf(view.x, photo.width), top: startOf(view.y, photo.height), side };
}
