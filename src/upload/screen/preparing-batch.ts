import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { waitUntil } from '../queue/batch.ts';
import { gateCode } from '../queue/upload-failures.ts';
import {
  isRefusedItem,
  type UploadItemFields,
  type UploadQueueItem,
  wasSubmitted,
} from '../queue/upload-item.ts';
import type { UploadQueue } from '../queue/upload-queue.ts';
import { showStagingFailure } from './upload-dialogs.tsx';

const storingShare = 90;
/** Long enough to read the names of the photos. */
const refusalMs = 10_000;
const mostNames = 3;

/** Names the photos that were left out, grouped by the reason. */
function tellRefused(refused: readonly UploadQueueItem[]): string {
  const reasons = new Map<string, string[]>();
  for (const { now } of refused) {
    const reason = now.errorMessage || '有图片不能上传。';
    reasons.set(reason, [...(reasons.get(reason) ?? []), now.source.name]);
  }
  const lines = [...reasons].map(([reason, names]) => {
    const others = names.length > mostNames ? ` 等 ${names.length} 张` : '';
    return `${names.slice(0, mostNames).join('、')}${others}：${reason}`;
  });
  return lines.join('\n');
}

/** It withdraws all that were added with it, unlike one that is damaged or waits at a gate. */
const isUnstored = (now: UploadItemFields) =>
  now.stage === 'failed' && now.errorCode !== gateCode && !wasSubmitted(now) && !isRefusedItem(now);

/** The pictures added last, until they are uploaded and have thumbnails. Further additions join them. */
export class PreparingBatch {
  readonly #queue: UploadQueue;
  readonly #items = signal<readonly UploadQueueItem[]>([]);
  /** Empty while none are being prepared. */
  readonly items: ReadonlySignal<readonly UploadQueueItem[]> = this.#items;
  readonly isRunning = computed(() => this.#items.value.length > 0);
  readonly #thumbnailsDone = signal(0);
  readonly thumbnailsDone: ReadonlySignal<number> = this.#thumbnailsDone;
  readonly #isMakingThumbnails = signal(false);
  readonly isMakingThumbnails: ReadonlySignal<boolean> = this.#isMakingThumbnails;
  #skip = () => {};

  constructor(queue: UploadQueue) {
    this.#queue = queue;
  }

  /** Without those that were removed meanwhile. */
  readonly members = computed(() =>
    this.#items.value.filter((item) => this.#queue.items.value.includes(item)),
  );
  readonly storedCount = computed(
    () => this.members.value.filter(({ now }) => now.stage !== 'staging').length,
  );

  readonly percent = computed(() => {
    const count = this.#items.value.length;
    if (this.#isMakingThumbnails.value && count > 0)
      return Math.min(100, storingShare + Math.floor((10 * this.#thumbnailsDone.value) / count));
    const members = this.members.value;
    const shares = members.map(({ now, progress }) => (now.stage === 'staging' ? progress.value : 1));
    const sum = shares.reduce((all, share) => all + Math.min(1, Math.max(0, share)), 0);
    return Math.floor(storingShare * (members.length > 0 ? sum / members.length : 1));
  });

  get isStuck(): boolean {
    return this.#queue.isStuck;
  }

  /** Returns the pictures that were added; none if the page was closed meanwhile. */
  async prepare(added: readonly UploadQueueItem[], closed: AbortSignal): Promise<readonly UploadQueueItem[]> {
    const before = this.#queue.items.peek()[this.#queue.batch.orderOf(added[0]!) - 1];
    const taken = this.#withoutRefused(added, []);
    if (taken.length === 0) return [];
    batch(() => {
      if (!this.isRunning.peek()) this.#thumbnailsDone.value = 0;
      this.#items.value = [...this.#items.peek(), ...taken];
    });
    const { batch: queued } = this.#queue;
    const findUnstored = () => taken.find((item) => queued.holds(item) && isUnstored(item.now));
    await waitUntil(() => findUnstored() !== undefined || !queued.areAnyStaging(taken));
    if (closed.aborted) return [];
    // Only the upload shows which photos are damaged.
    const items = this.#withoutRefused(
      taken,
      added.filter((item) => !taken.includes(item)),
    );
    const failed = findUnstored();
    if (failed) {
      this.#queue.removeItems(items);
      this.#end();
      await showStagingFailure(failed.now);
      return [];
    }
    await this.#waitForThumbnails(items);
    if (closed.aborted) return [];
    // A later addition may still be uploading.
    if (!this.members.peek().some(({ now }) => now.stage === 'staging')) this.#end();
    if (before && this.#queue.batch.holds(before)) this.#queue.tags.carryOverSceneAndRoleTags(before);
    return items;
  }

  /**
   * Removes photos that can't be uploaded, and says why. The message replaces the one about `former`, so it
   * names these too. Returns the other photos.
   */
  #withoutRefused(
    added: readonly UploadQueueItem[],
    former: readonly UploadQueueItem[],
  ): readonly UploadQueueItem[] {
    const refused = added.filter(({ now }) => isRefusedItem(now));
    if (refused.length > 0) showSnackMessage(tellRefused([...former, ...refused]), { ms: refusalMs });
    this.#queue.removeItems(refused);
    return added.filter((item) => !refused.includes(item));
  }

  /** Resolves when all of them have thumbnails, or the user skips the waiting. */
  async #waitForThumbnails(items: readonly UploadQueueItem[]): Promise<void> {
    const isSkipped = new Promise<void>((resolve) => {
      this.#skip = resolve;
    });
    this.#isMakingThumbnails.value = true;
    const each = items.map(async (item) => {
      await this.#queue.thumbnailOf(item);
      this.#thumbnailsDone.value++;
    });
    await Promise.race([Promise.all(each), isSkipped]);
  }

  skipThumbnails(): void {
    this.#skip();
  }

  #end(): void {
    batch(() => {
      this.#items.value = [];
      this.#isMakingThumbnails.value = false;
    });
  }
}
