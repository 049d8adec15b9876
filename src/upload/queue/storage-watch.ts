/*
 * Polls the service about published works and settles each item as done or failed. `add` puts an
 * item in a map and starts a single loop, which asks about all mapped items at once, pauses, and
 * asks again until the map is empty or the session is over. Only `#finish` and `#fail` take an
 * item out of the map.
 */
import { ApiError } from '../../net/api-error.ts';
import { type EditingContext, sendLateEdits } from './late-edits.ts';
import { failureText } from './upload-failures.ts';
import { type UploadQueueItem, withoutDraft } from './upload-item.ts';
import { isUnanswered } from './upload-session.ts';

const pollMs = 2_000;
/** After so many answers a work counts as stored, even if the service never says so. */
const mostPasses = 45;

/**
 * Follows accepted works until the service has stored them, also when they have left the queue: one that it can't
 * store comes back with its message.
 */
export class StorageWatch {
  readonly #context: EditingContext;
  /** How often the service has answered about each. */
  readonly #passes = new Map<UploadQueueItem, number>();
  #isRunning = false;

  constructor(context: EditingContext) {
    this.#context = context;
  }

  add(item: UploadQueueItem): void {
    this.#passes.set(item, 0);
    void this.#run();
  }

  async #run(): Promise<void> {
    // An item added while the loop runs needs no second loop: the keys are read anew in each
    // round.
    if (this.#isRunning) return;
    this.#isRunning = true;
    const { session } = this.#context;
    while (this.#passes.size > 0 && !session.isOver) {
      await Promise.all([...this.#passes.keys()].map((item) => this.#ask(item)));
      if (this.#passes.size > 0) await session.pause(pollMs);
    }
    this.#isRunning = false;
  }

  async #ask(item: UploadQueueItem): Promise<void> {
    const { api, session } = this.#context;
    const answers = await Promise.all(
      item.now.imageIds.map((id) =>
        api.fetchStorageStatus(id, session.scope).catch((error: unknown) => {
          if (!(error instanceof ApiError) && !session.isOver) throw error;
          // A refusal still counts as an answer, with a status that is neither ready nor failed.
          return isUnanswered(error) ? undefined : { status: 'unknown', errorCode: '' };
        }),
      ),
    );
    if (session.isOver) return;
    const failed = answers.find((answer) => answer?.status === 'failed');
    if (failed) return this.#fail(item, failed.errorCode);
    if (!answers.every((answer) => answer?.status === 'ready')) {
      // A round with a missing answer isn't counted towards `mostPasses`.
      if (answers.includes(undefined)) return;
      const passes = this.#passes.get(item)! + 1;
      this.#passes.set(item, passes);
      // The 45th counted round goes on as if all were ready, after at least 44 pauses, or 88
      // seconds.
      if (passes < mostPasses) return;
    }
    // On false the item stays in the map, and the next round tries again.
    if (await sendLateEdits(this.#context, item)) this.#finish(item);
  }

  #finish(item: UploadQueueItem): void {
    this.#passes.delete(item);
    item.change({ stage: 'done' });
    item.setPreview(undefined);
    this.#context.journal.forget(item);
  }

  #fail(item: UploadQueueItem, code: string): void {
    this.#passes.delete(item);
    const { batch } = this.#context;
    item.change({
      stage: 'failed',
      errorCode: 'processing_failed',
      errorMessage: failureText('processing_failed', code),
      restageOnRetry: true,
      ...withoutDraft,
      ...batch.newKey(),
    });
    batch.bringBack(item);
  }
}
