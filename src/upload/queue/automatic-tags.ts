/*
 * Collects pictures that want tag suggestions and asks for them in a single loop. `askFor` only
 * puts a picture in the set; `run` sends the requests and chooses anew before each one. `fetch`
 * does one request and applies the reply, provided that the picture is still as it was when asked.
 */
import { batch as atOnce } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { applySuggestion, suggestionFromReply } from './tag-suggestion.ts';
import type { UploadContext } from './upload-context.ts';
import type { UploadQueueItem } from './upload-item.ts';

/** Asks the service which tags it recognises, one picture after the other. The one on screen comes first. */
export class AutomaticTags {
  readonly #context: UploadContext;
  /**
   * Asking twice for a picture keeps one entry, in the place of the first.
   */
  readonly #pending = new Set<UploadQueueItem>();
  #isRunning = false;

  constructor(context: UploadContext) {
    this.#context = context;
  }

  askFor(item: UploadQueueItem): void {
    this.#pending.add(item);
  }

  /** Requests nothing while a file is being uploaded. */
  async run(): Promise<void> {
    // The loop that is running also finds pictures added since, so a second one isn't needed.
    if (this.#isRunning) return;
    this.#isRunning = true;
    try {
      for (let item = this.#next(); item; item = this.#next()) {
        // Taken out before the request, so that a picture asked for again meanwhile gets another
        // turn.
        this.#pending.delete(item);
        await this.fetch(item);
      }
    } finally {
      this.#isRunning = false;
    }
  }

  #next(): UploadQueueItem | undefined {
    const { batch, session } = this.#context;
    const { focusedItem } = batch;
    // This ends the loop but leaves the set as it is; `run` has to be called again to go on.
    if (session.isOver || batch.items.peek().some(({ now }) => now.stage === 'staging')) return undefined;
    // Pictures without a draft are dropped here, not kept for later, so they must be asked for
    // once they have one.
    for (const item of this.#pending) {
      const { draftId, stage, submitRequested } = item.now;
      const isOpen = draftId && !submitRequested && stage !== 'processing' && stage !== 'done';
      if (!isOpen || !batch.holds(item)) this.#pending.delete(item);
    }
    if (focusedItem && this.#pending.has(focusedItem)) return focusedItem;
    return [...this.#pending][0];
  }

  /**
   * Ignores the reply when the picture was cut or turned meanwhile. A failed request leaves the tags alone.
   */
  async fetch(item: UploadQueueItem): Promise<void> {
    const { api, batch, session } = this.#context;
    // Kept from before the request: a picture sent at 0 degrees and since turned to 90 no longer
    // matches its reply.
    const { draftId, rotationDegrees } = item.now;
    if (!draftId) return;
    try {
      const reply = await api.fetchAutoTags(draftId, rotationDegrees, session.scope);
      const { now } = item;
      const isSame = now.draftId === draftId && now.rotationDegrees === rotationDegrees;
      if (!isSame || now.submitRequested || session.isOver || !batch.holds(item)) return;
      const tree = batch.tagTree.peek();
      // Grouped, so that views don't see a suggestion that is half applied.
      atOnce(() => applySuggestion(item, suggestionFromReply(reply, batch.config.peek(), tree), tree));
    } catch (error) {
      if (!(error instanceof ApiError) && !session.isOver) throw error;
    }
  }
}
