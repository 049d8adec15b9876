import { type ApiError, connectionFailed } from './api-error.ts';

/**
 * The time from a sign-in to its end, or a guest's time in between. Renewed tokens belong to the same session. Work
 * that takes a while remembers the session in which it began: once that is over, it must not send, store or delete
 * anything.
 */
export class Session {
  readonly #end = new AbortController();
  readonly #reason: () => ApiError;
  /** Aborts when the session ends. Requests are not cancelled with it: their reply may tell why it has ended. */
  readonly over: AbortSignal = this.#end.signal;
  /** The session that a guest had before they signed in. */
  readonly guest: Session | undefined;
  #changes = 0;

  /** `reason` makes the error for requests after the end. */
  constructor(reason: () => ApiError = connectionFailed, guest?: Session) {
    this.#reason = reason;
    this.guest = guest;
  }

  throwIfOver(): void {
    if (this.over.aborted) throw this.#reason();
  }

  /** Rises with each request that may have changed something: what was loaded before may be outdated. */
  get changes(): number {
    return this.#changes;
  }

  noteChange(): void {
    this.#changes++;
  }

  /** Only the token store ends a session. */
  end(): void {
    this.#end.abort();
  }
}
