import { makePreview, previewSide, thumbnailSide } from '../pictures/previews.ts';
import type { UploadQueueItem } from './upload-item.ts';
import type { UploadQueue } from './upload-queue.ts';

/** How many pictures keep a large preview: the others get one again when they are shown. */
const mostPreviews = 2;

/** The small copies of the queue's pictures. What one file could not give is not tried again. */
export class ItemPictures {
  readonly #queue: UploadQueue;
  readonly #thumbnails = new Map<UploadQueueItem, Promise<void>>();
  readonly #previews = new Map<UploadQueueItem, Promise<void>>();
  #previewHolders: readonly UploadQueueItem[] = [];
  readonly #unreadable = new WeakSet<Blob>();

  constructor(queue: UploadQueue) {
    this.#queue = queue;
  }

  /** The whole file: picked here, or kept by the service since an earlier visit. */
  async readOriginal(item: UploadQueueItem): Promise<Blob> {
    const { source, draftId } = item.now;
    if (source.blob) return source.blob;
    const blob = new Blob([await this.#queue.api.fetchDraftFile(draftId ?? '')]);
    // Once the work is published the service no longer has the draft.
    if (item.now.source === source) item.change({ source: { ...source, blob } });
    return blob;
  }

  /** Ends when it stands, or cannot be had. */
  thumbnailOf(item: UploadQueueItem): Promise<void> {
    if (item.thumbnail.peek()) return Promise.resolve();
    return this.#once(this.#thumbnails, item, async () => {
      const made = await this.#make(item, thumbnailSide);
      if (made) item.setThumbnail(made);
    });
  }

  loadPreview(item: UploadQueueItem): Promise<void> {
    if (item.preview.peek() || !this.#queue.holds(item)) return Promise.resolve();
    return this.#once(this.#previews, item, async () => {
      const made = await this.#make(item, previewSide);
      if (!made) return;
      item.setPreview(made);
      const holders = [...this.#previewHolders.filter((one) => one !== item), item];
      for (const former of holders.slice(0, -mostPreviews)) former.setPreview(undefined);
      this.#previewHolders = holders.slice(-mostPreviews);
    });
  }

  #once(
    jobs: Map<UploadQueueItem, Promise<void>>,
    item: UploadQueueItem,
    job: () => Promise<void>,
  ): Promise<void> {
    const running = jobs.get(item) ?? job().finally(() => jobs.delete(item));
    jobs.set(item, running);
    return running;
  }

  /** Nothing when the picture has changed meanwhile, or has left the queue. */
  async #make(item: UploadQueueItem, side: number): Promise<Blob | undefined> {
    try {
      const original = await this.readOriginal(item);
      if (this.#unreadable.has(original)) return undefined;
      const made = await makePreview(original, side).catch(() => {
        this.#unreadable.add(original);
      });
      return made && this.#queue.holds(item) && item.now.source.blob === original ? made : undefined;
    } catch {
      return undefined;
    }
  }
}
