import { type ApiError, connectionFailed } from './api-error.ts';

/**
 * The time from a sign-in to its end, or a guest's between two. The tokens of an account that signs in once are
 * renewed within it. Whoever begins something keeps the session it belongs to: in a later one it may neither be
 * sent nor write nor clear.
 */
export class Session {
  readonly #end = new AbortController();
  readonly #reason: () => ApiError;
  /** What is under way goes on: its answer may be the reason of the end. */
  readonly over: AbortSignal = this.#end.signal;
  /** The guest's, where a guest has signed in. */
  readonly guest: Session | undefined;
  #changes = 0;

  /** `reason` is what a request hears that comes too late. */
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
