import { batch, computed, signal } from '@preact/signals';
import { type ErrorRecovery, ScreenState } from '../state/screen-state.ts';

/** A part of a page that saves by itself, one change at a time, and says below how that went. */
export abstract class SavedAtOnce extends ScreenState {
  readonly #told = signal('');
  readonly statusText = computed(() => this.errorText.value || this.#told.value);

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
