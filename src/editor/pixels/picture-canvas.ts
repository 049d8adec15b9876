import { createPicture, type PictureSize } from '../../images/pixels/draw-part.ts';
import type { RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import type { EditablePixels } from './editable-pixels.ts';

export const penOf = (canvas: OffscreenCanvas): OffscreenCanvasRenderingContext2D => canvas.getContext('2d')!;

export function scaled(picture: ImageBitmap | OffscreenCanvas, size: PictureSize): OffscreenCanvas {
  const canvas = createPicture(size);
  const pen = penOf(canvas);
  // The default quality turns fine patterns into stripes.
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, 0, 0, size.width, size.height);
  return canvas;
}

/** Frees the canvas's memory at once, instead of at the next garbage collection. */
export function dropPicture(canvas: OffscreenCanvas): void {
  canvas.width = 0;
  canvas.height = 0;
}

/** A canvas drops the colours of fully transparent pixels, so that no saved file contains them. */
export function editCanvas(canvas: OffscreenCanvas): EditablePixels {
  const pen = penOf(canvas);
  return {
    width: canvas.width,
    height: canvas.height,
    read: ({ x, y, w, h }) => {
      const { data } = pen.getImageData(x, y, w, h);
      return { width: w, height: h, bytes: data as RgbaPixels['bytes'] };
    },
    write: ({ x, y, w, h }, { bytes }) => pen.putImageData(new ImageData(bytes, w, h), x, y),
  };
}
