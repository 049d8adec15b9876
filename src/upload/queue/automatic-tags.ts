import { batch } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { applySuggestion, suggestionFromReply } from './tag-suggestion.ts';
import type { UploadQueueItem } from './upload-item.ts';
import type { UploadQueue } from './upload-queue.ts';
import type { UploadSession } from './upload-session.ts';

/** Asks the service what it recognises in the stored pictures: one after the other, the one that is shown first. */
export class AutomaticTags {
  readonly #queue: UploadQueue;
  readonly #session: UploadSession;
  readonly #pending = new Set<UploadQueueItem>();
  #isRunning = false;

  constructor(queue: UploadQueue, session: UploadSession) {
    this.#queue = queue;
    this.#session = session;
  }

  askFor(item: UploadQueueItem): void {
    this.#pending.add(item);
  }

  /** Files go first: as long as one is on its way, nothing is asked. */
  async run(): Promise<void> {
    if (this.#isRunning) return;
    this.#isRunning = true;
    try {
      for (let item = this.#next(); item; item = this.#next()) {
        this.#pending.delete(item);
        await this.fetch(item);
      }
    } finally {
      this.#isRunning = false;
    }
  }

  #next(): UploadQueueItem | undefined {
    const { items, focusedItem } = this.#queue;
    if (this.#session.isOver || items.peek().some(({ now }) => now.stage === 'staging')) return undefined;
    for (const item of this.#pending) {
      const { draftId, stage, submitRequested } = item.now;
      const isOpen = draftId && !submitRequested && stage !== 'processing' && stage !== 'done';
      if (!isOpen || !this.#queue.holds(item)) this.#pending.delete(item);
    }
    if (focusedItem && this.#pending.has(focusedItem)) return focusedItem;
    return [...this.#pending][0];
  }

  /** The answer counts for the picture as it was when it was asked for. Without one the tags stay as they are. */
  async fetch(item: UploadQueueItem): Promise<void> {
    const { draftId, rotationDegrees } = item.now;
    if (!draftId) return;
    try {
      const reply = await this.#queue.api.fetchAutoTags(draftId, rotationDegrees, this.#session.scope);
      const { now } = item;
      const isSame = now.draftId === draftId && now.rotationDegrees === rotationDegrees;
      if (!isSame || now.submitRequested || this.#session.isOver || !this.#queue.holds(item)) return;
      const tree = this.#queue.tagTree.peek();
      batch(() => applySuggestion(item, suggestionFromReply(reply, this.#queue.config.peek(), tree), tree));
    } catch (error) {
      if (!(error instanceof ApiError) && !this.#session.isOver) throw error;
    }
  }
}
