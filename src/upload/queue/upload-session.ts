import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import type { Session } from '../../net/session.ts';
import type { TokenStore } from '../../net/token-store.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import type { TransferOptions } from '../upload-api.ts';
import { failureText } from './upload-failures.ts';
import type { UploadQueueItem } from './upload-item.ts';

type Phone = Pick<AppDependencies, 'lifecycle' | 'network'>;
export type SessionKeeper = Pick<TokenStore, 'endReason' | 'session'>;

/** Between retries: in a tunnel a phone may still report a network. */
const pausesMs = [0, 1_500, 4_000, 10_000, 15_000];

export const unreadableFile = () => new ApiError(0, 'file_unreadable', failureText('file_unreadable'));

/**
 * Nobody knows what the service has, or what became of a request. A 500 counts as an answer: the service
 * fails on that very picture, and would again. So does every fault that the app itself finds.
 */
export const isUnclear = (error: unknown): boolean =>
  error instanceof ApiError && error.mayPass && error.status !== 500 && !failureText(error.code);

/**
 * No reply came, or only the error of a gateway in front of the service: the request is retried
 * automatically. A 4xx, even "too many requests", fails at once, as each retry may send a whole file.
 */
export const isUnanswered = (error: unknown): boolean =>
  error instanceof ApiError && isUnclear(error) && (error.status === 0 || error.status > 500);

/**
 * The time in which one account uploads from this window. Its requests are never sent for another account,
 * and their replies change nothing once it is over.
 */
export class UploadSession {
  readonly #over = new AbortController();
  readonly #tokens: SessionKeeper;
  readonly #phone: Phone;
  readonly #isStuck = signal(false);
  /** The last try of a request got no answer, and nothing has moved since. It is tried again by itself. */
  readonly isStuck: ReadonlySignal<boolean> = this.#isStuck;
  /** Options for each request: it fails in another session, and is cancelled with this one. */
  readonly scope: { readonly session: Session; readonly signal: AbortSignal };

  constructor(tokens: SessionKeeper, phone: Phone) {
    this.#tokens = tokens;
    this.#phone = phone;
    this.scope = { session: tokens.session, signal: this.#over.signal };
  }

  get isOver(): boolean {
    return this.#over.signal.aborted || this.scope.session.over.aborted;
  }

  /** Why the service has signed the user out; `undefined` once the app itself has ended this session. */
  get endReason(): ApiError | undefined {
    return this.#over.signal.aborted ? undefined : this.#tokens.endReason;
  }

  end(): void {
    this.#over.abort();
  }

  /** Options for sending the picture's file: its progress shows in the item. */
  transferOf(item: UploadQueueItem): TransferOptions {
    return {
      ...this.scope,
      onProgress: (sent, total) => {
        this.#isStuck.value = false;
        item.setProgress(total < 1 ? 0 : sent / total);
      },
      onBackupRoute: () => item.change({ usingBackupRoute: true }),
    };
  }

  /**
   * Retries when no reply comes, or after the failures that `asksAgainAfter` accepts: at once, then after
   * longer and longer pauses. Failures in the background or without a network don't count. Rejects once the
   * session is over.
   */
  async untilAnswered<T>(request: () => Promise<T>, asksAgainAfter = isUnanswered): Promise<T> {
    for (let failures = 0; ; ) {
      try {
        const answer = await request();
        this.scope.signal.throwIfAborted();
        this.#isStuck.value = false;
        return answer;
      } catch (error) {
        const pauseMs = this.#isAwake ? pausesMs[failures++] : 0;
        const goesOn = !this.isOver && asksAgainAfter(error) && pauseMs !== undefined;
        // The first failure is tried again at once, and seldom needs a word.
        this.#isStuck.value = goesOn && pauseMs > 0;
        if (!goesOn) throw error;
        await this.pause(pauseMs);
      }
    }
  }

  get #isAwake(): boolean {
    return this.#phone.lifecycle.isInForeground && this.#phone.network.isOnline;
  }

  /** Waits that long, then for the foreground and a network. Ends early when the session is over. */
  async pause(ms: number): Promise<void> {
    await this.#next((done) => {
      const timer = setTimeout(done, ms);
      return () => clearTimeout(timer);
    });
    const { lifecycle, network } = this.#phone;
    while (!this.#isAwake && !this.isOver) {
      await this.#next((done) => {
        const undo = [lifecycle.onResumed(done), network.onBack(done)];
        return () => undo.forEach((stop) => void stop());
      });
    }
  }

  #next(listen: (done: () => void) => () => void): Promise<void> {
    const { signal } = this.scope;
    return new Promise((resolve) => {
      if (signal.aborted) return resolve();
      const done = () => {
        stop();
        signal.removeEventListener('abort', done);
        resolve();
      };
      const stop = listen(done);
      signal.addEventListener('abort', done);
    });
  }
}
