import { type ReadonlySignal, signal } from '@preact/signals';
import { PageState } from '../../../state/page-state.ts';
import type { ErrorRecovery } from '../../../state/screen-state.ts';
import type { JsonObject } from '../../../values/json.ts';
import type { PublishApi } from '../publish-api.ts';

/** The texts that the service keeps. Loaded when the user opens them, and again after each new text. */
export class CaptionHistory extends PageState<readonly JsonObject[]> {
  readonly #api: Pick<PublishApi, 'fetchCaptionHistory'>;
  readonly #isOpen = signal(false);
  /** Whether the history is shown instead of the newest text. */
  readonly isOpen: ReadonlySignal<boolean> = this.#isOpen;
  #isCurrent = false;

  constructor(api: Pick<PublishApi, 'fetchCaptionHistory'>, recover: ErrorRecovery) {
    super(recover);
    this.#api = api;
  }

  protected fetch(signal: AbortSignal): Promise<readonly JsonObject[]> {
    this.#isCurrent = true;
    return this.#api.fetchCaptionHistory(signal);
  }

  show(isOpen: boolean): void {
    this.#isOpen.value = isOpen;
    if (isOpen && (!this.#isCurrent || this.loadError.peek())) void this.load();
  }

  /** The service may have one more text now. */
  outdate(): void {
    this.#isCurrent = false;
    if (this.isShown && this.isOpen.peek()) void this.follow();
  }
}
