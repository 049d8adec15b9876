import { DownloadQueue } from '../../images/download-queue.ts';
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import { type CutPicture, cutPicture, findBlackBorder } from '../pictures/cut-picture.ts';
import type { UploadConfig } from '../upload-config.ts';
import type { FrameCandidate } from './video-analysis.ts';

/** Loads the pictures of a video's frames, each once, and cuts them on the phone. */
export class FramePictures {
  readonly #fetch: (link: string) => Promise<Blob>;
  readonly #limits: UploadConfig;
  readonly #downloads = new DownloadQueue();
  readonly #running = new Map<FrameCandidate, Promise<Blob>>();

  constructor(fetch: (link: string) => Promise<Blob>, limits: UploadConfig) {
    this.#fetch = fetch;
    this.#limits = limits;
    this.#downloads.limit = 3;
  }

  /** The frame as edited, or as loaded. With `isUrgent` it is loaded before the others. */
  async read(frame: FrameCandidate, { isUrgent = false } = {}): Promise<Blob> {
    const known = frame.picture;
    if (known) return known;
    if (isUrgent) this.#downloads.moveToFront(frame.link);
    const running = this.#running.get(frame) ?? this.#load(frame, isUrgent);
    this.#running.set(frame, running);
    return running;
  }

  async #load(frame: FrameCandidate, isUrgent: boolean): Promise<Blob> {
    try {
      const raw = (await this.#downloads.run(frame.link, () => this.#fetch(frame.link), isUrgent)) as Blob;
      frame.change({ raw });
      return raw;
    } finally {
      this.#running.delete(frame);
    }
  }

  /** Cancels what is still loading. */
  stop(): void {
    this.#downloads.cancelAll();
  }

  /**
   * Cuts off black borders; false when there are none. The result is dropped when the user has edited the
   * frame meanwhile, or `isWanted` says no.
   */
  async trimBorders(frame: FrameCandidate, isWanted = () => true): Promise<boolean> {
    const picture = await this.read(frame, { isUrgent: true });
    const rest = await findBlackBorder(picture);
    if (!rest) return false;
    const edited = await this.#cut(picture, rest);
    if (frame.picture === picture && isWanted()) frame.change({ edited });
    return true;
  }

  /** `picture` is the version in which the part was chosen. */
  async crop(frame: FrameCandidate, picture: Blob, part: PixelRect): Promise<void> {
    frame.change({ edited: await this.#cut(picture, part), wasTrimmed: true });
  }

  async #cut(blob: Blob, part: PixelRect): Promise<CutPicture> {
    const cut = await cutPicture({ name: '', blob }, part, this.#limits);
    if (!cut) throw new Error('However it is written, the service would not take it.');
    return cut;
  }
}
