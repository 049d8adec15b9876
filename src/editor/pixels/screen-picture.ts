import type { PictureSize } from '../../images/pixels/draw-part.ts';

/** A picture that the worker has drawn for the screen. */
export interface DrawnPicture extends PictureSize {
  readonly blob: Blob;
}

/**
 * A small picture for an `<img>`. Unlike a canvas, the browser decodes it off the main thread, and can drop
 * its pixels when memory is short.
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

  /** Adds an owner, who has to call `close` too. */
  share(): this {
    this.#owners++;
    return this;
  }

  /** Views that show the picture already keep it. */
  close(): void {
    if (--this.#owners === 0) URL.revokeObjectURL(this.url);
  }
}
