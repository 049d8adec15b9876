/*
 * Holds the choice among a video's frames and turns it into pictures for the caller. Reading of
 * all frames starts at once; the toggles change the frames themselves, and the counts are computed
 * from them. `load` checks the roles, reads the frames urgently and hands the result to the
 * callback given at the start.
 */
import { computed } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showNoticeDialog } from '../../ui/layers/dialogs.tsx';
import type { IncomingImage } from '../queue/upload-item.ts';
import type { FramePictures } from './frame-pictures.ts';
import { loadFrames } from './load-frames.ts';
import type { FrameCandidate, FrameRole } from './video-analysis.ts';

interface FoundFrames {
  readonly frames: readonly FrameCandidate[];
  readonly pictures: FramePictures;
  readonly videoName: string;
}

/** Lets the user choose pictures of a video, and which one is the lighting diagram of others. */
export class FrameChoice extends ScreenState {
  readonly frames: readonly FrameCandidate[];
  readonly pictures: FramePictures;
  readonly #videoName: string;
  readonly #onDone: (pictures: readonly IncomingImage[]) => void;
  readonly selectedCount = computed(() => this.frames.filter(({ now }) => now.isSelected).length);
  /**
   * False without frames, so that an empty list doesn't count as fully selected.
   */
  readonly isAllSelected = computed(
    () => this.frames.length > 0 && this.selectedCount.value === this.frames.length,
  );

  constructor(
    { frames, pictures, videoName }: FoundFrames,
    onDone: (pictures: readonly IncomingImage[]) => void,
  ) {
    super();
    this.frames = frames;
    this.pictures = pictures;
    this.#videoName = videoName;
    this.#onDone = onDone;
    this.register(() => pictures.stop());
    // A frame that fails to load is requested again when it is opened or added.
    for (const frame of frames) pictures.read(frame).catch(() => {});
  }

  toggleAll(): void {
    // With 3 of 5 selected this selects all 5; only when all are selected does it clear them.
    const isSelected = !this.isAllSelected.peek();
    for (const frame of this.frames) frame.select(isSelected);
  }

  /** There is one lighting diagram at most, for any number of examples. */
  toggleRole(frame: FrameCandidate, role: FrameRole): void {
    // Read before the loop, which clears the lighting role of this frame too: read later, a
    // lighting diagram could never be switched off.
    const isTaken = frame.now.role === role;
    for (const other of this.frames)
      if (role === 'lighting' && other.now.role === role) other.change({ role: undefined });
    frame.change(isTaken ? { role: undefined } : { role, isSelected: true });
    if (!isTaken) void this.#trimOnce(frame);
  }

  async #trimOnce(frame: FrameCandidate): Promise<void> {
    if (frame.now.edited || frame.now.wasTrimmed) return;
    // Set before the trimming starts, so that a second call meanwhile returns at once.
    frame.change({ wasTrimmed: true });
    // The user may have restored the frame meanwhile, which resets `wasTrimmed`.
    await this.pictures.trimBorders(frame, () => frame.now.wasTrimmed).catch(() => {});
  }

  /** "确定并载入" */
  async load(): Promise<void> {
    const has = (role: FrameRole) => this.frames.some(({ now }) => now.role === role);
    // Passes when both roles are given or neither: an example alone is stopped, two examples with
    // a diagram are not.
    if (has('example') !== has('lighting'))
      return showNoticeDialog('要建立灯位图关联时，必须同时指定一张例图和一张灯位图。');
    await this.run(async () => {
      try {
        const read = (frame: FrameCandidate) => this.pictures.read(frame, { isUrgent: true });
        const loaded = await loadFrames(this.frames, this.#videoName, read);
        // The user may have left during the loading; then nothing is handed over.
        if (this.isShown) this.#onDone(loaded);
      } catch (error) {
        // Only an ApiError brings its own text; any other error, or an empty message, gives the
        // general one.
        const message = error instanceof ApiError ? error.message : '';
        if (this.isShown) void showNoticeDialog(message || '载入视频图片失败');
      }
    });
  }
}
