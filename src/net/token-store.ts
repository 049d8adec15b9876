import type { SecureStorage } from '../platform/secure-storage.ts';
import { ApiError, connectionFailed, loginRequired, signedOut } from './api-error.ts';
import { Session } from './session.ts';
import { parseStoredTokens, type SessionTokens, storedForm } from './session-tokens.ts';

const storageKey = 'app_tokens_production';
const refreshLock = 'tavlo-session-refresh';

/** Some replies lack the id of the session or its user: then these may be the same. */
const mayBeSame = (a: number | undefined, b: number | undefined) =>
  a === undefined || b === undefined || a === b;

const isSameSession = (a: SessionTokens, b: SessionTokens) =>
  mayBeSame(a.sessionId, b.sessionId) && mayBeSame(a.userId, b.userId);

const isSameUser = (a: SessionTokens, b: SessionTokens) =>
  (a.userId !== undefined && a.userId === b.userId) || isSameSession(a, b);

/**
 * The tokens of the present session, shared by all clients, with the one refresh that may run. Another session
 * begins with each sign-in and each end of one. The tokens in memory count: when the storage fails to write or
 * delete them, the user at most has to sign in at the next start.
 */
export class TokenStore {
  readonly #storage: SecureStorage;
  readonly #onEnd: (reason: ApiError) => void;
  readonly #beforeEnd: () => void;
  #current: SessionTokens | undefined;
  #loaded = false;
  #firstRead: Promise<void> | undefined;
  #refreshInFlight: { readonly session: Session; readonly result: Promise<SessionTokens> } | undefined;
  /** The tokens are stored. When they are missing there later, the user has signed out in another window. */
  #isKept = false;
  /** The id of the last signed-in user, for renewed tokens: only the reply to a sign-in has it. */
  #userId: number | undefined;
  /** A used refresh token that was deleted from the storage. If that failed, no other window has put it there. */
  #spent: string | undefined;
  #endReason: ApiError | undefined;
  /** Settles when the last `replaceTokens` has ended. */
  #change: Promise<unknown> = Promise.resolve();
  /** The error for a request whose session is over. */
  readonly #lateAnswer = () => this.#endReason ?? connectionFailed();
  #session = new Session(this.#lateAnswer);

  /**
   * `onEnd` is told why the service has ended a session, whichever request has found out. `beforeEnd` runs before a
   * session that was in use is deleted: the phone may end the app right after that.
   */
  constructor(
    storage: SecureStorage,
    onEnd: (reason: ApiError) => void = () => {},
    beforeEnd: () => void = () => {},
  ) {
    this.#storage = storage;
    this.#onEnd = onEnd;
    this.#beforeEnd = beforeEnd;
  }

  get session(): Session {
    return this.#session;
  }

  /** As far as it is known yet: the stored session is read by the first request. */
  get isSignedIn(): boolean {
    return this.#current !== undefined;
  }

  /** Why the service ended the session, until the app has left it: later requests fail with the same error. */
  get endReason(): ApiError | undefined {
    return this.#endReason;
  }

  async read(): Promise<SessionTokens | undefined> {
    if (!this.#loaded) {
      this.#firstRead ??= this.#readStored().finally(() => {
        this.#firstRead = undefined;
      });
      await this.#firstRead;
    }
    return this.#current;
  }

  async #readStored(): Promise<void> {
    const stored = parseStoredTokens(await this.#storage.read(storageKey));
    // A sign-in or a clearing during the wait is newer than what was read.
    if (this.#loaded) return;
    this.#current = stored;
    this.#userId = stored?.userId;
    this.#isKept = stored !== undefined;
    this.#loaded = true;
  }

  /** The present tokens, or those that the same user has got in another window since. */
  async readAgain(): Promise<SessionTokens | undefined> {
    const current = await this.read();
    if (current) await this.#changeElsewhere(current).catch(() => {});
    return this.#current;
  }

  /** Another account, or the same one signed in anew. */
  startSession(tokens: SessionTokens): Promise<void> {
    const { guest = this.#session } = this.#session;
    this.#beginSession({ guest: this.#current ? undefined : guest });
    return this.#keep(tokens);
  }

  /** New tokens of the account that is signed in. */
  renew(tokens: SessionTokens): Promise<void> {
    return this.#keep({ ...tokens, userId: tokens.userId ?? this.#userId });
  }

  async #keep(tokens: SessionTokens): Promise<void> {
    this.#userId = tokens.userId;
    this.#current = tokens;
    this.#loaded = true;
    // While they are being written, missing tokens don't mean that the user has signed out.
    this.#isKept = false;
    this.#isKept = await this.#storage.write(storageKey, storedForm(tokens)).then(
      () => true,
      () => false,
    );
    // The old tokens are still stored. If the next start or another window sent them a second time, the service would
    // end the session everywhere.
    if (!this.#isKept && this.#current === tokens) await this.#deleteStored(tokens);
  }

  /** The user signs out, and the phone forgets whoever is signed in. */
  clear(): Promise<void> {
    this.#beforeEnd();
    this.#forget();
    return this.#storage.delete(storageKey).catch(() => {});
  }

  /** The service has ended the session. One that another window has begun since stays stored. */
  async end(reason?: ApiError): Promise<void> {
    if (this.#current) this.#beforeEnd();
    const ended = this.#forget({ endReason: reason });
    if (ended) await this.#deleteStored(ended);
    void this.#change.then(() => {
      // Meanwhile the app may have left the session, or a new password may have brought new tokens.
      if (reason && this.#endReason === reason && !this.#current) this.#onEnd(reason);
    });
  }

  /** The user has just signed in, but would rather go on as a guest, with what that session held. */
  async undoSignIn(): Promise<void> {
    const undone = this.#forget({ guest: this.#session.guest });
    if (undone) await this.#deleteStored(undone);
  }

  /**
   * For a request that makes the present tokens invalid and returns new ones, such as a changed password. `onEnd` waits
   * for it: the failure of another request with the old tokens is not the end of the session.
   */
  replaceTokens<T>(change: () => Promise<T>): Promise<T> {
    const result = change();
    this.#change = result.catch(() => {});
    return result;
  }

  /** Deletes the stored tokens only if they are still those of this session, and no newer one has begun here. */
  async #deleteStored(session: SessionTokens): Promise<void> {
    const current = this.#current;
    const stored = parseStoredTokens(await this.#storage.read(storageKey).catch(() => undefined));
    if (this.#current !== current || !stored || !isSameSession(stored, session)) return;
    this.#spent = stored.refreshToken;
    await this.#storage.delete(storageKey).catch(() => {});
  }

  #forget(next: { endReason?: ApiError; guest?: Session } = {}): SessionTokens | undefined {
    const former = this.#current;
    this.#current = undefined;
    this.#loaded = true;
    this.#beginSession(next);
    return former;
  }

  #beginSession({ endReason, guest }: { endReason?: ApiError; guest?: Session }): void {
    const former = this.#session;
    this.#session = new Session(this.#lateAnswer, guest);
    this.#endReason = endReason;
    former.end();
  }

  /**
   * All clients share one refresh. `failInTurn` holds a failure back until the screen that sent the request is shown:
   * only then may it end the session.
   */
  refresh(
    request: (tokens: SessionTokens) => Promise<SessionTokens>,
    failInTurn: (failure: unknown) => Promise<never>,
  ): Promise<SessionTokens> {
    const session = this.#session;
    if (this.#refreshInFlight?.session === session) return this.#refreshInFlight.result;
    const result = this.#refreshSession(session, request, failInTurn).finally(() => {
      if (this.#refreshInFlight?.result === result) this.#refreshInFlight = undefined;
    });
    this.#refreshInFlight = { session, result };
    return result;
  }

  /** Runs the action while no window renews its tokens: reloading the page during that would lose the new ones. */
  betweenRefreshes(action: () => Promise<void>): Promise<void> {
    return this.#storage.exclusive(refreshLock, action);
  }

  async #refreshSession(
    session: Session,
    request: (tokens: SessionTokens) => Promise<SessionTokens>,
    failInTurn: (failure: unknown) => Promise<never>,
  ): Promise<SessionTokens> {
    // Other windows wait only for the request, not until the screen here is shown.
    const { former, failure } = await this.#storage.exclusive(refreshLock, () =>
      this.#renewFormer(session, request),
    );
    const reason = failure && (await failInTurn(failure).catch((error: unknown) => error));
    session.throwIfOver();
    // There are new tokens, from this refresh or from elsewhere.
    if (this.#current && this.#current !== former) return this.#current;
    if (reason instanceof ApiError && reason.fate === 'ended') await this.end(reason);
    throw reason;
  }

  /** Returns the old tokens, and the failure if they were not replaced. */
  async #renewFormer(
    session: Session,
    request: (tokens: SessionTokens) => Promise<SessionTokens>,
  ): Promise<{ readonly former: SessionTokens; readonly failure?: unknown }> {
    const former = await this.read();
    const before = former && (await this.#changeElsewhere(former));
    // A refresh token can be used once: that of a newer session must not be used up for this one.
    session.throwIfOver();
    if (!former) throw this.#endReason ?? loginRequired();
    if (before) return { former, ...before };
    try {
      const fresh = await request(former);
      const meanwhile = await this.#changeElsewhere(former).catch(() => undefined);
      if (meanwhile) return { former, ...meanwhile };
      // A changed password may have brought new tokens meanwhile: those count, not the refreshed old ones.
      if (this.#current === former) await this.renew(fresh);
      return { former };
    } catch (failure) {
      return { former, failure };
    }
  }

  /**
   * Takes over the tokens that another window has stored meanwhile, or gives a `failure` when the user has signed out
   * there. `undefined` when nothing has changed.
   */
  async #changeElsewhere(former: SessionTokens): Promise<{ readonly failure?: unknown } | undefined> {
    const stored = parseStoredTokens(await this.#storage.read(storageKey));
    if (this.#current !== former) return undefined;
    if (!stored) return this.#isKept ? { failure: signedOut() } : undefined;
    if ([former.refreshToken, this.#spent].includes(stored.refreshToken)) return undefined;
    // The other window has signed in again, perhaps as another user, or has renewed the tokens.
    if (!isSameUser(stored, former)) return { failure: signedOut() };
    this.#current = stored;
    this.#isKept = true;
    return {};
  }
}
