import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../net/api-error.ts';
import { type ErrorRecovery, ScreenState } from './screen-state.ts';

const usualPauseMs = 250;

interface LiveSearchOptions<Found> {
  readonly find: (text: string, signal: AbortSignal) => Promise<readonly Found[]>;
  readonly pauseMs?: number;
  readonly recover?: ErrorRecovery;
  /** An emptied field still shows what was found last. */
  readonly keepsFound?: boolean;
}

/** Searches on the service while the user types: at each pause, for the newest text. */
export class LiveSearch<Found> extends ScreenState {
  readonly #options: LiveSearchOptions<Found>;
  readonly #found = signal<readonly Found[] | undefined>(undefined);
  /** `undefined` until the first results arrive, and for an empty text. */
  readonly found: ReadonlySignal<readonly Found[] | undefined> = this.#found;
  readonly #failure = signal('');
  /** Why the last search failed; empty when it found nothing. */
  readonly failure: ReadonlySignal<string> = this.#failure;
  #text = '';
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(options: LiveSearchOptions<Found>) {
    super();
    this.#options = options;
    this.register(() => clearTimeout(this.#timer));
  }

  type(text: string): void {
    clearTimeout(this.#timer);
    const wanted = text.trim();
    this.#text = wanted;
    this.#failure.value = '';
    const { pauseMs = usualPauseMs, keepsFound } = this.#options;
    if (wanted) this.#timer = setTimeout(() => void this.search(), pauseMs);
    else if (!keepsFound) this.#found.value = undefined;
    // Cancels the search for the previous text.
    void this.newest('search', async () => {});
  }

  clear(): void {
    this.type('');
  }

  /** Searches without waiting for a pause; also for a retry. */
  async search(): Promise<void> {
    const text = this.#text;
    this.#failure.value = '';
    try {
      const found = await this.newest('search', (signal) => this.#options.find(text, signal));
      if (found) this.#found.value = found;
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      this.#failure.value = error.message;
      await this.#options.recover?.(error);
    }
  }
}
