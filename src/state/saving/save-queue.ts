import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';

/** While the user goes on typing or tapping, nothing is sent. */
const pauseMs = 600;
const firstRetryMs = 5_000;
const longestRetryMs = 60_000;

export type SaveState = '' | 'saving' | 'saved' | 'failed';

interface SaveQueueOptions<Key, Value> {
  readonly save: (key: Key, value: Value) => Promise<unknown>;
  /** False for a value that can't be saved as it is: it waits for a newer one. */
  readonly isFit?: (value: Value) => boolean;
  /** False once the user's session is over: then nothing is sent any more. */
  readonly isSignedIn: () => boolean;
  readonly pauseMs?: number;
}

interface Waiting<Value> {
  readonly value: Value;
  readonly hasFailed?: boolean;
}

/**
 * Saves the user's changes by itself, after a short pause: for each key one value at a time, and always the newest.
 * Failed saves are retried, also after their screen has closed. Until then `waiting` has the value.
 */
export class SaveQueue<Key, Value> {
  readonly #options: SaveQueueOptions<Key, Value>;
  readonly #waiting = new Map<Key, Waiting<Value>>();
  readonly #sending = new Set<Key>();
  #isStopped = false;
  readonly #timers = new Map<Key, ReturnType<typeof setTimeout>>();
  readonly #state = signal<SaveState>('');
  /** Of all keys together. */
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

  /** Ends all retries. `waiting` still has the values that were not saved. */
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
    // When a save of this key is running, it sends the newer value once it has ended.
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
      // What the service refuses it would refuse again.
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
