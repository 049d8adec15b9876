import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { ApiError } from '../../net/api-error.ts';
import { FormState } from '../../state/form-state.ts';
import { FirstSave } from '../../state/saving/first-save.ts';
import { handleMiniAppApiError, recoverInForm } from '../../state/screen-recovery.ts';
import { textOrEmpty } from '../../values/json.ts';
import { tellQueueChanged } from '../queue-news.ts';
import { QueuesApi } from '../queues-api.ts';
import { queueNameFault, queuePath } from '../reference-queue.ts';

export type NewQueueScope = Pick<AppScope, 'api' | 'deps' | 'openRoute' | 'handleApiErrorWithRecovery'>;

/** The form that makes a queue. */
export class NewQueueState extends FormState {
  readonly #app: NewQueueScope;
  readonly #firstSave: FirstSave<number>;
  readonly #isOpen = signal(false);
  readonly isOpen: ReadonlySignal<boolean> = this.#isOpen;
  readonly name = signal('');

  constructor(app: NewQueueScope) {
    super(app);
    this.#app = app;
    const api = new QueuesApi(app.api);
    this.#firstSave = new FirstSave({
      client: app.api,
      phone: app.deps,
      form: this,
      kind: 'queue',
      nameOf: ({ name }) => textOrEmpty(name),
      list: async () =>
        (await api.fetchReferenceQueues()).own.map(({ id, name }) => ({ id, body: { name } })),
      add: ({ name }) => api.createReferenceQueue(textOrEmpty(name)),
      change: async (id, { name }, sent) => {
        const change = { imageIds: [], removedImageIds: [], referenceTypes: {} };
        if (sent?.name !== name) await api.updateReferenceQueue(id, { ...change, name: textOrEmpty(name) });
        return id;
      },
      idOf: (id) => id,
    });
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
    this.#firstSave.forget();
    this.name.value = '';
    this.#isOpen.value = false;
  }

  async create(): Promise<void> {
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
        const id = await this.#firstSave.send({ name });
        tellQueueChanged(id);
        // Who comes back would make a second one of the same name.
        this.cancel();
        if (this.isShown) this.#app.openRoute(queuePath(id));
      },
      recoverOrLook,
      this.name,
    );
  }
}
