import { DownloadQueue, ImageLoadCancelled } from '../../images/download-queue.ts';

export type LoadThumbnail = (path: string, size: number) => Promise<Blob | undefined>;

const mostKept = 360;
const mostRunning = 6;

/**
 * Small copies of the phone's photos. The latest requests come first: after a fast scroll these are in sight.
 */
export class ThumbnailQueue {
  readonly #load: LoadThumbnail;
  readonly #queue = new DownloadQueue();
  /** In the order in which they were last used, for dropping the oldest. */
  readonly #kept = new Map<string, Blob>();
  #requests = 0;

  constructor(load: LoadThumbnail) {
    this.#load = load;
    this.#queue.limit = mostRunning;
  }

  cached(path: string, size: number): Blob | undefined {
    const key = `${path}@${size}`;
    const known = this.#kept.get(key);
    if (known) this.#keep(key, known);
    return known;
  }

  #keep(key: string, picture: Blob): void {
    this.#kept.delete(key);
    this.#kept.set(key, picture);
    if (this.#kept.size > mostKept) this.#kept.delete(this.#kept.keys().next().value!);
  }

  /**
   * Calls `onLoaded`, with `undefined` when the photo can't be read. The returned function cancels the
   * request; a photo that is already being read is finished, which costs less than breaking it off.
   */
  request(path: string, size: number, onLoaded: (picture: Blob | undefined) => void): () => void {
    const request = String(this.#requests++);
    let isWanted = true;
    let hasBegun = false;
    const load = async (disposed: AbortSignal) => {
      hasBegun = true;
      const picture = await this.#load(path, size);
      if (!picture) throw new Error('There is no picture.');
      // After `dispose` another photo may have that path.
      if (!disposed.aborted) this.#keep(`${path}@${size}`, picture);
      return picture;
    };
    this.#queue.run(request, load, true).then(
      (picture) => isWanted && onLoaded(picture as Blob),
      (error) => isWanted && !(error instanceof ImageLoadCancelled) && onLoaded(undefined),
    );
    return () => {
      isWanted = false;
      if (!hasBegun) this.#queue.cancel(request);
    };
  }

  dispose(): void {
    this.#queue.cancelAll();
    this.#kept.clear();
  }
}
