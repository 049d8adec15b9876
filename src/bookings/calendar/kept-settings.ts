import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { loadAgainLater } from '../common/load-again.ts';

/** Settings that the service keeps, and that other phones of the user change too. */
export abstract class KeptSettings<Settings> extends ScreenState {
  readonly #settings = signal<Settings | undefined>(undefined);
  /** `undefined` until they are loaded. */
  readonly settings: ReadonlySignal<Settings | undefined> = this.#settings;

  protected abstract fetch(): Promise<Settings>;

  show(settings: Settings): void {
    this.#settings.value = settings;
  }

  /** The user is back. The reply is ignored if the settings were changed here during the request. */
  async comeBack(): Promise<void> {
    const shown = this.#settings.peek();
    const now = await this.newestIfAny('settings', () => this.fetch());
    if (now && this.#settings.peek() === shown) this.show(now);
  }

  /**
   * `request` makes a change and gives the new settings. When its reply is lost, they are loaded, and
   * `isMade` tells whether the change was made. Until then they are unknown, and not shown.
   */
  protected async change(
    request: () => Promise<Settings>,
    isMade: (now: Settings) => boolean,
  ): Promise<void> {
    try {
      this.show(await request());
    } catch (error) {
      if (!(error instanceof ApiError && error.fate === 'unknown')) throw error;
      await this.#ask();
      const now = this.#settings.peek();
      if (!now || !isMade(now)) throw error;
    }
  }

  async #ask(): Promise<void> {
    try {
      this.show(await this.fetch());
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      this.#settings.value = undefined;
      loadAgainLater(error, () => void this.#ask(), this.closed);
    }
  }
}
