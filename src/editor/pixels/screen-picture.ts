import type { PictureSize } from '../../images/pixels/draw-part.ts';

/** What a worker has drawn for the screen. */
export interface DrawnPicture extends PictureSize {
  readonly blob: Blob;
}

/**
 * A small picture for an `<img>`: the browser draws that beside the page's own work, and lets its pixels go when it
 * needs the room. Canvases do neither.
 */
export class ScreenPicture implements PictureSize {
  readonly url: string;
  readonly width: number;
  readonly height: number;

  constructor({ blob, width, height }: DrawnPicture) {
    this.url = URL.createObjectURL(blob);
    this.width = width;
    this.height = height;
  }

  /** What shows it goes on to do so. */
  close(): void {
    URL.revokeObjectURL(this.url);
  }
}
