import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';

/** Saving waits until the user has stopped typing or tapping for so long. */
const pauseMs = 600;
const firstRetryMs = 5_000;
const longestRetryMs = 60_000;

export type SaveState = '' | 'saving' | 'saved' | 'failed';

interface SaveQueueOptions<Key, Value> {
  readonly save: (key: Key, value: Value) => Promise<unknown>;
  /** A value that is not fit is not sent: it waits until the user changes it. */
  readonly isFit?: (value: Value) => boolean;
  /** False once the user has signed out: nothing is sent any more. */
  readonly isSignedIn: () => boolean;
  readonly pauseMs?: number;
}

interface Waiting<Value> {
  readonly value: Value;
  readonly hasFailed?: boolean;
}

/**
 * Saves by itself what the user changes, after a short pause: of each key one value at a time, and the newest.
 * What could not be saved is tried again, also when its screen has closed; until then `waiting` gives it.
 */
export class SaveQueue<Key, Value> {
  readonly #options: SaveQueueOptions<Key, Value>;
  readonly #waiting = new Map<Key, Waiting<Value>>();
  readonly #sending = new Set<Key>();
  #isStopped = false;
  readonly #timers = new Map<Key, ReturnType<typeof setTimeout>>();
  readonly #state = signal<SaveState>('');
  /** For all keys together. */
  readonly state: ReadonlySignal<SaveState> = this.#state;

  constructor(options: SaveQueueOptions<Key, Value>) {
    this.#options = options;
  }

  /** What the service does not have yet. */
  waiting(key: Key): Value | undefined {
    return this.#waiting.get(key)?.value;
  }

  saveSoon(key: Key, value: Value): void {
    this.#waiting.set(key, { value });
    this.#state.value = 'saving';
    this.#sendIn(this.#options.pauseMs ?? pauseMs, key);
  }

  /** Sends at once what waits. */
  async flush(): Promise<void> {
    await Promise.all([...this.#waiting.keys()].map((key) => this.#send(key)));
  }

  /** Ends the retries. `waiting` still gives what was not saved. */
  stop(): void {
    this.#isStopped = true;
    for (const timer of this.#timers.values()) clearTimeout(timer);
  }

  #sendIn(ms: number, key: Key, nextMs = firstRetryMs): void {
    clearTimeout(this.#timers.get(key));
    if (this.#isStopped) return;
    this.#timers.set(
      key,
      setTimeout(() => void this.#send(key, nextMs), ms),
    );
  }

  async #send(key: Key, retryMs = firstRetryMs): Promise<void> {
    const { isFit, isSignedIn, save } = this.#options;
    const mine = this.#waiting.get(key);
    clearTimeout(this.#timers.get(key));
    // While this key is being saved, its newer value waits: it is sent when that save has ended.
    if (!mine || this.#sending.has(key) || isFit?.(mine.value) === false || !isSignedIn()) return;
    this.#sending.add(key);
    this.#state.value = 'saving';
    const isNewest = () => this.#waiting.get(key) === mine;
    let error: unknown;
    try {
      await save(key, mine.value);
      if (isNewest()) this.#waiting.delete(key);
    } catch (failure) {
      error = failure;
    }
    this.#sending.delete(key);
    if (!isNewest() && this.#waiting.has(key)) return this.#send(key);
    if (error) {
      this.#waiting.set(key, { value: mine.value, hasFailed: true });
      // No retry after a refusal: the service would refuse the same value again.
      if (!(error instanceof ApiError) || error.mayPass)
        this.#sendIn(retryMs, key, Math.min(retryMs * 2, longestRetryMs));
    }
    this.#state.value = this.#stateNow;
  }

  get #stateNow(): SaveState {
    const open = [...this.#waiting.values()].filter(({ value }) => this.#options.isFit?.(value) !== false);
    if (open.some(({ hasFailed }) => hasFailed)) return 'failed';
    return open.length > 0 ? 'saving' : 'saved';
  }
}
