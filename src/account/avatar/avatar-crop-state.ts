import { type ReadonlySignal, signal } from '@preact/signals';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import type { Grip, Point } from '../../ui/touch/follow-grips.ts';
import {
  cropSquareToImagePixels,
  fitAvatarCropImage,
  keepUnderFrame,
  type PhotoView,
  zoomAvatarCropTo,
} from './crop-geometry.ts';
import type { PhotoCutter } from './photo-cutter.ts';
import type { PhotoPreview } from './photo-worker.ts';

/** How the sheet was closed; `undefined` stands for cancelled. */
export type AvatarCropResult = 'saved' | 'repick';

export interface AvatarUpload {
  /**
   * `avatar` is `undefined` when the phone can't cut the photo: then the picked file is uploaded as it is.
   * The upload stops when the sheet closes.
   */
  readonly send: (avatar: Blob | undefined, closed: AbortSignal) => Promise<void>;
  /** For errors that ask something of the user first, such as accepting new agreements. */
  readonly recover: ErrorRecovery;
}

/** The photo under the round frame, and what the user does with it. */
export class AvatarCropState extends ScreenState {
  readonly #cutter: PhotoCutter;
  readonly #upload: AvatarUpload;
  readonly #onDone: (result: AvatarCropResult) => void;
  readonly #photo = signal<PhotoPreview | undefined>(undefined);
  readonly #isUnreadable = signal(false);
  readonly #view = signal<PhotoView>({ scale: 1, x: 0, y: 0 });
  readonly photo: ReadonlySignal<PhotoPreview | undefined> = this.#photo;
  readonly isUnreadable: ReadonlySignal<boolean> = this.#isUnreadable;
  readonly view: ReadonlySignal<PhotoView> = this.#view;
  /** The side of the square stage in pixels, as it was last laid out. */
  readonly #stage = signal(0);
  readonly stage: ReadonlySignal<number> = this.#stage;

  constructor(cutter: PhotoCutter, upload: AvatarUpload, onDone: (result: AvatarCropResult) => void) {
    super();
    this.#cutter = cutter;
    this.#upload = upload;
    this.#onDone = onDone;
    this.register(() => cutter.close());
  }

  async load(): Promise<void> {
    try {
      const photo = await this.#cutter.open();
      if (!this.isShown) return;
      this.#photo.value = photo;
      this.#fit();
    } catch {
      this.#isUnreadable.value = true;
    }
  }

  /** A turned phone has another stage: the photo is fitted into it anew. */
  layOut(stage: number): void {
    if (stage === this.#stage.peek()) return;
    this.#stage.value = stage;
    this.#fit();
  }

  #fit(): void {
    const photo = this.#photo.peek();
    const stage = this.#stage.peek();
    if (photo && stage > 0) this.#view.value = fitAvatarCropImage(photo, stage);
  }

  #show(view: PhotoView): void {
    const photo = this.#photo.peek();
    const stage = this.#stage.peek();
    if (photo && stage > 0 && !this.busy.peek()) this.#view.value = keepUnderFrame(view, photo, stage);
  }

  zoomTo(scale: number, centre?: Point): void {
    const middle = this.#stage.peek() / 2;
    this.#show(zoomAvatarCropTo(this.#view.peek(), scale, centre ?? { x: middle, y: middle }));
  }

  zoomBy(factor: number, centre?: Point): void {
    this.zoomTo(this.#view.peek().scale * factor, centre);
  }

  /** The photo goes where the fingers take it; two of them also zoom. */
  drag(from: Grip, to: Grip): void {
    const view = this.#view.peek();
    const scale = from.span > 0 && to.span > 0 ? (view.scale * to.span) / from.span : view.scale;
    const { x, y, ...zoomed } = zoomAvatarCropTo(view, scale, from);
    this.#show({ ...zoomed, x: x + to.x - from.x, y: y + to.y - from.y });
  }

  /**
   * When the phone can't cut the photo, the picked file is uploaded as it is, and the service decides. The
   * sheet stays open until the upload has succeeded.
   */
  async save(): Promise<void> {
    const photo = this.#photo.value;
    const square = photo && cropSquareToImagePixels(this.#view.value, photo, this.#stage.value);
    if (!photo && !this.#isUnreadable.value) return;
    await this.run(async () => {
      const avatar = square && (await this.#cutter.cut(square).catch(() => undefined));
      if (this.isShown) await this.#upload.send(avatar, this.closed);
      if (this.isShown) this.#onDone('saved');
    }, this.#upload.recover);
  }
}
