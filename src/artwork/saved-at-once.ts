import { batch, computed, signal } from '@preact/signals';
import type { ApiClient } from '../net/api-client.ts';
import type { ApiError } from '../net/api-error.ts';
import { type ErrorRecovery, ScreenState } from '../state/screen-state.ts';
import { showSnackMessage } from '../ui/layers/messages.tsx';
import type { Work } from './work.ts';
import { worksOf } from './work-store.ts';

/** Who has left a work's page hears of a change that was not saved; who has signed in since does not. */
export function tellBehind(client: ApiClient, work: Work, { message }: ApiError): void {
  if (worksOf(client).has(work)) showSnackMessage(message);
}

/** A part of a page that saves by itself, one change at a time, and says below how that went. */
export abstract class SavedAtOnce extends ScreenState {
  protected readonly client: ApiClient;
  protected readonly work: Work;
  readonly #told = signal('');
  readonly statusText = computed(() => this.errorText.value || this.#told.value);

  constructor(client: ApiClient, work: Work) {
    super();
    this.client = client;
    this.work = work;
  }

  protected override failedBehind(error: ApiError): void {
    tellBehind(this.client, this.work, error);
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
