import { batch, type ReadonlySignal, signal } from '@preact/signals';
import { editingZoom, PictureZoom } from '../../artwork/viewer/picture-zoom.ts';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { type CropGrip, dragCropRect } from './crop-rect.ts';

export interface CropPicture {
  /** What is shown: the picture itself, or a smaller copy of it. */
  readonly picture: Blob;
  /** The size in whose pixels the crop is measured; that of `picture` if absent. */
  readonly size?: PictureSize;
}

export interface CropRequest {
  readonly title: string;
  readonly hint: string;
  /** The first crop; the whole picture if absent. */
  readonly start?: PixelRect;
  readonly load: () => Promise<CropPicture>;
}

/** Chooses a part of a picture, which the caller then cuts out. */
export class CropState extends ScreenState {
  readonly #request: CropRequest;
  readonly #picture = signal<Blob | undefined>(undefined);
  readonly picture: ReadonlySignal<Blob | undefined> = this.#picture;
  readonly #size = signal<PictureSize | undefined>(undefined);
  readonly size: ReadonlySignal<PictureSize | undefined> = this.#size;
  readonly #rect = signal<PixelRect | undefined>(undefined);
  readonly rect: ReadonlySignal<PixelRect | undefined> = this.#rect;
  readonly zoom = new PictureZoom(editingZoom);
  #drag: { readonly grip: CropGrip; readonly from: PixelRect } | undefined;

  constructor(request: CropRequest) {
    super();
    this.#request = request;
  }

  async load(): Promise<void> {
    try {
      const { picture, size } = await this.#request.load();
      if (!this.isShown) return;
      this.#picture.value = picture;
      if (size) this.#setSize(size);
    } catch {
      this.fail();
    }
  }

  #setSize(size: PictureSize): void {
    batch(() => {
      this.#size.value = size;
      this.#rect.value = this.#request.start ?? { x: 0, y: 0, w: size.width, h: size.height };
    });
  }

  /** Called when the browser has loaded the picture. */
  show(natural: PictureSize): void {
    if (!this.#size.peek()) this.#setSize(natural);
  }

  fail(): void {
    if (this.isShown) this.showError('图片读取失败，请重试。');
  }

  begin(grip: CropGrip): void {
    const from = this.#rect.peek();
    this.#drag = from && { grip, from };
  }

  /** Pixels of the picture, measured from where the drag began. */
  dragTo(x: number, y: number): void {
    const size = this.#size.peek();
    if (this.#drag && size) this.#rect.value = dragCropRect(this.#drag.from, this.#drag.grip, [x, y], size);
  }
}
