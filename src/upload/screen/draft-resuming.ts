import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import type { LeftUpload } from '../queue/left-upload.ts';
import type { UploadQueue } from '../queue/upload-queue.ts';
import type { DraftsSummary } from '../upload-draft.ts';
import type { UploadSettingsCache } from '../upload-settings-cache.ts';

const mostTiles = 5;

/** How many tiles show a picture. If there are more, the last tile gives the number of the others. */
export const pictureTiles = (total: number): number => (total <= mostTiles ? total : mostTiles - 1);

/** Uploads that were left unfinished on an earlier visit, and what becomes of them. */
export class DraftResuming {
  readonly #queue: UploadQueue;
  readonly #settings: UploadSettingsCache;
  readonly #pending = signal<readonly LeftUpload[]>([]);
  /** The uploads that can be resumed now. */
  readonly pending: ReadonlySignal<readonly LeftUpload[]> = this.#pending;
  readonly #unavailableCount = signal(0);
  /** The number of drafts whose file can't be read anywhere. */
  readonly unavailableCount: ReadonlySignal<number> = this.#unavailableCount;
  readonly hasAny = computed(() => this.#pending.value.length > 0 || this.#unavailableCount.value > 0);
  #thumbnails: { readonly ids: string; readonly load: Promise<readonly (Blob | undefined)[]> } | undefined;

  constructor(queue: UploadQueue, settings: UploadSettingsCache) {
    this.#queue = queue;
    this.#settings = settings;
  }

  /** Uses the cached list of drafts, before the service is asked. */
  async takeKnown(): Promise<void> {
    const { drafts } = this.#settings.setup.peek();
    if (drafts && !this.hasAny.peek()) await this.#take(drafts);
  }

  async #take(listed: DraftsSummary): Promise<void> {
    const { uploads, unavailableCount } = await this.#queue.left.pendingDrafts(listed);
    batch(() => {
      this.#pending.value = uploads;
      this.#unavailableCount.value = unavailableCount;
    });
  }

  /** Asks the service again. Without a reply the former list stays. */
  async redetect(): Promise<void> {
    const drafts = await this.#queue.left.listDrafts();
    this.#settings.update({ drafts });
    await this.#take(drafts);
  }

  /** Thumbnails for the tiles that are shown. The same drafts are read only once. */
  thumbnails(): Promise<readonly (Blob | undefined)[]> {
    const pending = this.#pending.peek();
    const total = pending.length + this.#unavailableCount.peek();
    const shown = pending.slice(0, pictureTiles(total));
    const ids = shown.map(({ id }) => id).join('\n');
    if (this.#thumbnails?.ids !== ids) {
      const read = (left: LeftUpload) => left.readFile().catch(() => undefined);
      this.#thumbnails = { ids, load: Promise.all(shown.map(read)) };
    }
    return this.#thumbnails.load;
  }

  /** Puts the drafts into the queue, and returns their items. */
  resume() {
    const added = this.#queue.addFromDrafts(this.#pending.peek());
    this.#forget();
    return added;
  }

  /**
   * Deletes only the offered drafts: another phone may have stored more. Returns the error message, if any.
   */
  async discard(): Promise<string> {
    try {
      await this.#queue.left.discardDrafts(this.#pending.peek());
      this.#forget();
      return '';
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      return error.message || '未完成上传操作失败，请稍后重试。';
    }
  }

  #forget(): void {
    this.#settings.update({ drafts: undefined });
    this.#pending.value = [];
    this.#unavailableCount.value = 0;
    this.#thumbnails = undefined;
  }
}
