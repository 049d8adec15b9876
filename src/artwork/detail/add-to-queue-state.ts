import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { PageState } from '../../state/page-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { ArtworkApi, type QueueChoice } from '../artwork-api.ts';
import { queueAdditions } from '../queue-additions.ts';

export interface AddToQueueOptions {
  readonly imageId: string;
  readonly onClose: () => void;
  /** Called when the work could not be added to a queue. */
  readonly onError: (error: ApiError) => unknown;
}

/** The user's reference queues, to add the work to one of them. */
export class AddToQueueSheetState extends PageState<readonly QueueChoice[]> {
  readonly #api: ArtworkApi;
  readonly #tokens: Pick<AppScope['api']['tokens'], 'session'>;
  readonly #options: AddToQueueOptions;
  readonly #addingTo = signal<QueueChoice | undefined>(undefined);
  readonly addingTo: ReadonlySignal<QueueChoice | undefined> = this.#addingTo;

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>, options: AddToQueueOptions) {
    super((error) => app.handleApiErrorWithRecovery(error));
    this.#api = new ArtworkApi(app.api);
    this.#tokens = app.api.tokens;
    this.#options = options;
  }

  protected fetch(signal: AbortSignal): Promise<readonly QueueChoice[]> {
    return this.#api.fetchQueueChoices(signal);
  }

  /** Tells the result also after the sheet was closed, but not when somebody else has signed in meanwhile. */
  async addToQueue(queue: QueueChoice): Promise<void> {
    if (this.#addingTo.peek()) return;
    const { imageId, onClose, onError } = this.#options;
    this.#addingTo.value = queue;
    const { session } = this.#tokens;
    try {
      const added = await this.#api.addToReferenceQueue(queue.queueId, imageId);
      onClose();
      if (session.over.aborted) return;
      if (added > 0) queueAdditions.tell(Number(queue.queueId));
      showSnackMessage(added < 1 ? `已在「${queue.name}」里` : `已加入「${queue.name}」`);
    } catch (error) {
      onClose();
      if (!(error instanceof ApiError)) throw error;
      if (session.over.aborted) return;
      // The work may have been added although the reply was lost, or the queue was deleted: its screens load
      // again.
      if (error.fate === 'unknown' || error.status === 404) queueAdditions.tell(Number(queue.queueId));
      onError(error);
    } finally {
      this.#addingTo.value = undefined;
    }
  }
}
