import { ApiError } from '../../net/api-error.ts';
import type { Session } from '../../net/session.ts';
import type { TokenStore } from '../../net/token-store.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import type { TransferOptions } from '../upload-api.ts';
import { failureText } from './upload-failures.ts';
import type { UploadQueueItem } from './upload-item.ts';

type Phone = Pick<AppDependencies, 'lifecycle' | 'network'>;
export type SessionKeeper = Pick<TokenStore, 'endReason' | 'session'>;

/** Half a minute in all: a phone in a tunnel says that it has a network. */
const pausesMs = [0, 1_500, 4_000, 10_000, 15_000];

export const unreadableFile = () => new ApiError(0, 'file_unreadable', failureText('file_unreadable'));

/**
 * The service has not said what it has, nor what became of a request. Of a picture a 500 is an answer: the service fails
 * on that very one, and would again. So is all that the app itself finds wrong.
 */
export const isUnclear = (error: unknown): boolean =>
  error instanceof ApiError && error.mayPass && error.status !== 500 && !failureText(error.code);

/**
 * Nobody has answered, or only a gateway that finds no service: it is asked again by itself. A 4xx, be it "too many
 * requests", is told at once: each try may send a whole file.
 */
export const isUnanswered = (error: unknown): boolean =>
  error instanceof ApiError && isUnclear(error) && (error.status === 0 || error.status > 500);

/**
 * The time in which one account uploads from this window. What was begun in it never goes out in another one, and
 * changes nothing once it is over.
 */
export class UploadSession {
  readonly #over = new AbortController();
  readonly #tokens: SessionKeeper;
  readonly #phone: Phone;
  /** For each request of this session. */
  readonly scope: { readonly session: Session; readonly signal: AbortSignal };

  constructor(tokens: SessionKeeper, phone: Phone) {
    this.#tokens = tokens;
    this.#phone = phone;
    this.scope = { session: tokens.session, signal: this.#over.signal };
  }

  get isOver(): boolean {
    return this.#over.signal.aborted || this.scope.session.over.aborted;
  }

  /** Why the service has ended it, until the app has left it. */
  get endReason(): ApiError | undefined {
    return this.#over.signal.aborted ? undefined : this.#tokens.endReason;
  }

  end(): void {
    this.#over.abort();
  }

  /** For a file on its way: the picture shows how far it is. */
  transferOf(item: UploadQueueItem): TransferOptions {
    return {
      ...this.scope,
      onProgress: (sent, total) => item.setProgress(total < 1 ? 0 : sent / total),
      onBackupRoute: () => item.change({ usingBackupRoute: true }),
    };
  }

  /**
   * Asks again when no answer comes, or after the failures that `asksAgainAfter` names: at once, then after longer and
   * longer pauses. What fails while nobody looks at the app, or without a network, doesn't count. Fails whenever the
   * session is over.
   */
  async untilAnswered<T>(request: () => Promise<T>, asksAgainAfter = isUnanswered): Promise<T> {
    for (let failures = 0; ; ) {
      try {
        const answer = await request();
        this.scope.signal.throwIfAborted();
        return answer;
      } catch (error) {
        if (this.isOver || !asksAgainAfter(error)) throw error;
        const pauseMs = this.#isAwake ? pausesMs[failures++] : 0;
        if (pauseMs === undefined) throw error;
        await this.pause(pauseMs);
      }
    }
  }

  get #isAwake(): boolean {
    return this.#phone.lifecycle.isInForeground && this.#phone.network.isOnline;
  }

  /** Waits that long, and on until somebody looks at the app and there is a network; or until the session is over. */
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
