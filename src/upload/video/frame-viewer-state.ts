/*
 * Keeps the place of the viewer among the frames and runs the edits of the shown frame. Slow work
 * holds on to the frame with which it began, and writes its result there, so the grid sees it
 * without being told.
 */
import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showCropPage } from '../crop/crop-page.tsx';
import type { FramePictures } from './frame-pictures.ts';
import type { FrameCandidate } from './video-analysis.ts';

/** Shows the pictures of a video one by one. Changes are kept in the frames themselves. */
export class FrameViewerState extends ScreenState {
  readonly frames: readonly FrameCandidate[];
  readonly #pictures: FramePictures;
  readonly #index;
  readonly index: ReadonlySignal<number>;
  readonly frame: ReadonlySignal<FrameCandidate>;
  readonly #statusText = signal('');
  /** About the shown frame. */
  readonly statusText: ReadonlySignal<string> = this.#statusText;
  readonly canGoBack = computed(() => this.index.value > 0);
  readonly canGoOn = computed(() => this.index.value + 1 < this.frames.length);

  constructor(frames: readonly FrameCandidate[], pictures: FramePictures, start: number) {
    super();
    this.frames = frames;
    this.#pictures = pictures;
    this.#index = signal(start);
    this.index = this.#index;
    this.frame = computed(() => frames[this.#index.value]!);
  }

  /**
   * Asks for the shown frame ahead of those still waiting. An `ApiError` becomes the message,
   * other errors are thrown on, and after closing both are dropped.
   */
  async load(): Promise<void> {
    const frame = this.frame.peek();
    try {
      await this.#pictures.read(frame, { isUrgent: true });
    } catch (error) {
      if (!this.isShown) return;
      if (!(error instanceof ApiError)) throw error;
      this.#tell(frame, error.message);
    }
  }

  /** Drops the message if another frame is shown by now. */
  #tell(frame: FrameCandidate, text: string): void {
    if (this.frame.peek() === frame) this.#statusText.value = text;
  }

  step(delta: 1 | -1): void {
    const index = this.#index.peek() + delta;
    // A step past either end finds no frame: with 4 frames, 3 + 1 looks up `frames[4]`, which is
    // undefined.
    if (this.busy.peek() || !this.frames[index]) return;
    // Both change at once, so the new frame is never drawn with the message of the old one.
    batch(() => {
      this.#index.value = index;
      this.#statusText.value = '';
    });
    // Comes after the batch, because `load` takes its frame from the new index.
    void this.load();
  }

  trimBorders(): Promise<void> {
    return this.#edit('去除黑边失败', async (frame) => {
      this.#tell(frame, '正在检测并去除黑边…');
      const isTrimmed = await this.#pictures.trimBorders(frame);
      this.#tell(frame, isTrimmed ? '黑边已去除。' : '没有检测到可去除的黑边。');
    });
  }

  crop(): Promise<void> {
    return this.#edit('裁切失败', async (frame) => {
      const picture = await this.#pictures.read(frame, { isUrgent: true });
      if (!this.isShown) return;
      const rect = await showCropPage({
        title: '裁切',
        hint: '拖动裁切框移动范围，拖动四角调整大小。应用后会更新视频候选图和最终载入版本。',
        load: async () => ({ picture }),
      });
      if (!rect || !this.isShown) return;
      // `rect` was chosen in `picture`, so that blob is cut, even if trimming has changed the
      // frame meanwhile.
      await this.#pictures.crop(frame, picture, rect);
      this.#tell(frame, '裁切已应用。');
    });
  }

  /** Runs one action for the frame that is shown. `step` does nothing until it has ended. */
  async #edit(failureText: string, action: (frame: FrameCandidate) => Promise<void>): Promise<void> {
    const frame = this.frame.peek();
    await this.run(async () => {
      try {
        await action(frame);
      } catch {
        // Every kind of error ends here as a message, so `run` doesn't see it.
        this.#tell(frame, failureText);
      }
    });
  }

  /**
   * Dropping `edited` is enough to bring back the original, since the edits never overwrite `raw`.
   */
  restore(): void {
    if (this.busy.peek()) return;
    this.frame.peek().change({ edited: undefined, wasTrimmed: false });
    this.#statusText.value = '已还原为视频分析时的原始帧。';
  }
}
