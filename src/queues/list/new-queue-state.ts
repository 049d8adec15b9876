/*
 * Makes a queue from a typed name and opens it, in such a way that a retry after a lost reply can
 * find the queue already made. `create` checks the name and runs `#send`, which gives `saveEdit`
 * the means to list, read and write queues. An edit handed to `keep` stays in `#lost` and goes
 * into the next try, until `cancel` drops it. After a success the list is told, the form is
 * emptied and closed, and the new queue opens.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { ApiError } from '../../net/api-error.ts';
import { FormState } from '../../state/form-state.ts';
import { type Edit, joinFields, saveEdit } from '../../state/saving/edit.ts';
import { handleMiniAppApiError, recoverInForm } from '../../state/screen-recovery.ts';
import { tellQueueChanged } from '../queue-news.ts';
import { QueuesApi } from '../queues-api.ts';
import { queueNameFault, queuePath } from '../reference-queue.ts';

export type NewQueueScope = Pick<AppScope, 'api' | 'deps' | 'openRoute' | 'handleApiErrorWithRecovery'>;

interface NamedQueue {
  readonly name: string;
}

/** The form that makes a queue. */
export class NewQueueState extends FormState {
  readonly #app: NewQueueScope;
  readonly #api: QueuesApi;
  /** A try that got no reply. */
  #lost: Edit<NamedQueue> | undefined;
  readonly #isOpen = signal(false);
  readonly isOpen: ReadonlySignal<boolean> = this.#isOpen;
  readonly name = signal('');

  constructor(app: NewQueueScope) {
    super(app);
    this.#app = app;
    this.#api = new QueuesApi(app.api);
  }

  get isUnsaved(): boolean {
    return false;
  }

  open(): void {
    this.showError('');
    this.#isOpen.value = true;
  }

  cancel(): void {
    // What is typed next is another queue.
    this.#lost = undefined;
    this.name.value = '';
    this.#isOpen.value = false;
  }

  async create(): Promise<void> {
    // Trimmed before the check, so a name of mere spaces is refused as an empty one.
    const name = this.name.peek().trim();
    const fault = queueNameFault(name);
    if (fault) return this.showError(fault, this.name);
    const recover = recoverInForm(this, handleMiniAppApiError(this.#app));
    const recoverOrLook = (error: ApiError) => {
      // Without an answer there may be one more all the same: the list looks.
      if (error.fate === 'unknown') tellQueueChanged(0);
      return recover(error);
    };
    await this.run(
      async () => {
        const id = await this.#send({ name });
        tellQueueChanged(id);
        // Who comes back would make a second one of the same name.
        this.cancel();
        // The user may have left during the request; he is then not pulled to the new queue.
        if (this.isShown) this.#app.openRoute(queuePath(id));
      },
      recoverOrLook,
      this.name,
    );
  }

  async #send(words: NamedQueue): Promise<number> {
    let saved = 0;
    let there: NamedQueue | undefined;
    const fetchOwn = async () => (await this.#api.fetchReferenceQueues()).own;
    // `words` comes last, so a retry sends the name as it is typed now, while the other fields of
    // a lost edit, when there is one, replace the fresh `base`.
    await saveEdit<NamedQueue>(
      { base: words, ...this.#lost, words },
      {
        client: this.#app.api,
        kind: 'queue',
        form: this,
        join: joinFields,
        bodyOf: ({ name }) => ({ name }),
        marksOf: ({ name }) => [name],
        list: async () => (await fetchOwn()).map(({ id, name }) => ({ id, fields: { name } })),
        read: async (id) => {
          // Kept outside the callback because `write` compares the new name with it.
          there = (await fetchOwn()).find((queue) => queue.id === id);
          return there;
        },
        write: async (id, { name }) => {
          // With an id the queue exists already and none is created.
          saved = id ?? (await this.#api.createReferenceQueue(name));
          const change = { name, imageIds: [], removedImageIds: [], referenceTypes: {} };
          // If the lost try made "春天" and the form now says "夏天", the found queue is renamed; with
          // the same name no request is needed.
          if (id !== undefined && name !== there?.name) await this.#api.updateReferenceQueue(id, change);
          return saved;
        },
        keep: (edit) => {
          this.#lost = edit;
        },
      },
    );
    return saved;
  }
}
