import { type ReadonlySignal, signal } from '@preact/signals';
import { ScreenState } from '../../state/screen-state.ts';
import { textOrEmpty } from '../../values/json.ts';
import type { UploadQueueItem } from '../queue/upload-item.ts';
import type { UploadQueue } from '../queue/upload-queue.ts';

/**
 * Whether the service keeps a picture's untouched file. Each tick asks whether this user may do so. The
 * reason for a refusal stays visible when another picture is selected.
 */
export class OriginalArchive extends ScreenState {
  readonly #queue: UploadQueue;
  readonly #offersMembership = signal(false);
  /** The refusal is for lack of a membership: the page offers one. */
  readonly offersMembership: ReadonlySignal<boolean> = this.#offersMembership;

  #asksFor: UploadQueueItem | undefined;

  constructor(queue: UploadQueue) {
    super();
    this.#queue = queue;
  }

  /** If the picture were published now, its untouched file would be missing. */
  isAbout(item: UploadQueueItem): boolean {
    return this.busy.peek() && this.#asksFor === item;
  }

  async toggleOriginalArchive(item: UploadQueueItem, isOn: boolean): Promise<void> {
    if (isOn) {
      await this.run(() => this.#ask(item));
      return;
    }
    this.showError('');
    this.#queue.editItem(item, { originalArchive: false });
  }

  async #ask(item: UploadQueueItem): Promise<void> {
    this.#asksFor = item;
    this.#offersMembership.value = false;
    const reply = await this.#queue.api.fetchOriginalArchiveEligibility();
    // It may have been published during the request, without its untouched file.
    if (!this.isShown || item.now.submitRequested) return;
    if (reply.allowed === true) {
      this.#queue.editItem(item, { originalArchive: true });
      return;
    }
    this.showError(textOrEmpty(reply.message) || '上传无损原图暂未开放。');
    this.#offersMembership.value = reply.vip_only === true && reply.vip !== true && reply.enabled !== false;
  }
}
