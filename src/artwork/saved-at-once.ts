import { batch, computed, signal } from '@preact/signals';
import type { ApiClient } from '../net/api-client.ts';
import { FormState } from '../state/form-state.ts';
import type { ErrorRecovery } from '../state/screen-state.ts';
import type { Work } from './work.ts';

/** A part of a page that saves by itself, one change at a time, and says below how that went. */
export abstract class SavedAtOnce extends FormState {
  protected readonly client: ApiClient;
  protected readonly work: Work;
  readonly #told = signal('');
  readonly statusText = computed(() => this.errorText.value || this.#told.value);

  constructor(client: ApiClient, work: Work) {
    super({ api: client });
    this.client = client;
    this.work = work;
  }

  get isUnsaved(): boolean {
    return false;
  }

  protected tell(text: string): void {
    batch(() => {
      this.showError('');
      this.#told.value = text;
    });
  }

  /** True when it was saved and the page is still shown. */
  protected async save(
    change: () => Promise<void>,
    success: string,
    recover?: ErrorRecovery,
  ): Promise<boolean> {
    if (this.busy.peek()) return false;
    this.tell('');
    const isSaved = await this.run(change, recover);
    if (isSaved) this.tell(success);
    return isSaved;
  }
}
