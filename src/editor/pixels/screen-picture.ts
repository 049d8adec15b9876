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
  readonly drawn: DrawnPicture;
  readonly url: string;
  #owners = 1;

  constructor(drawn: DrawnPicture) {
    this.drawn = drawn;
    this.url = URL.createObjectURL(drawn.blob);
  }

  get width(): number {
    return this.drawn.width;
  }

  get height(): number {
    return this.drawn.height;
  }

  /** For one more owner, who closes it in his own time. */
  share(): this {
    this.#owners++;
    return this;
  }

  /** What shows it goes on to do so. */
  close(): void {
    if (--this.#owners === 0) URL.revokeObjectURL(this.url);
  }
}
