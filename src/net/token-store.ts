import type { SecureStorage } from '../platform/secure-storage.ts';
import { ApiError, connectionFailed, loginRequired, signedOut } from './api-error.ts';
import { Session } from './session.ts';
import { parseStoredTokens, type SessionTokens, storedForm } from './session-tokens.ts';

const storageKey = 'app_tokens_production';
const refreshLock = 'tavlo-session-refresh';

/** The service need not name its sessions, nor say whose they are. */
const mayBeSame = (a: number | undefined, b: number | undefined) =>
  a === undefined || b === undefined || a === b;

const isSameSession = (a: SessionTokens, b: SessionTokens) =>
  mayBeSame(a.sessionId, b.sessionId) && mayBeSame(a.userId, b.userId);

const isSameUser = (a: SessionTokens, b: SessionTokens) =>
  (a.userId !== undefined && a.userId === b.userId) || isSameSession(a, b);

/**
 * The tokens of the present session, shared by all clients, with the one refresh that may run. Another session
 * begins with each sign-in and each end of one. What counts is in memory: a storage that fails to keep or forget
 * it costs at most a sign-in at the next start.
 */
export class TokenStore {
  readonly #storage: SecureStorage;
  readonly #onEnd: (reason: ApiError) => void;
  #current: SessionTokens | undefined;
  #loaded = false;
  #firstRead: Promise<void> | undefined;
  #refreshInFlight: { readonly session: Session; readonly result: Promise<SessionTokens> } | undefined;
  /** The phone has it written down: once it is gone there, the user has signed out in another window. */
  #isKept = false;
  /** Who was signed in last: only the reply to a sign-in tells. */
  #userId: number | undefined;
  /** An old refresh token that the phone was told to forget: where it can't, it says nothing about this session. */
  #spent: string | undefined;
  #endReason: ApiError | undefined;
  /** The present tokens are being replaced. */
  #change: Promise<unknown> = Promise.resolve();
  /** What a request hears whose session is over. */
  readonly #lateAnswer = () => this.#endReason ?? connectionFailed();
  #session = new Session(this.#lateAnswer);

  /** `onEnd` hears why the service has ended a session, whatever the request that found out makes of it. */
  constructor(storage: SecureStorage, onEnd: (reason: ApiError) => void = () => {}) {
    this.#storage = storage;
    this.#onEnd = onEnd;
  }

  get session(): Session {
    return this.#session;
  }

  /** As far as it is known yet: the stored session is read by the first request. */
  get isSignedIn(): boolean {
    return this.#current !== undefined;
  }

  /** Why the service ended the session, until the app has left it: who asks later is told the same. */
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
    // Till it is written there, that it is missing says nothing.
    this.#isKept = false;
    this.#isKept = await this.#storage.write(storageKey, storedForm(tokens)).then(
      () => true,
      () => false,
    );
    // Sent a second time, by the next start or another window, the old tokens would end the session everywhere.
    if (!this.#isKept && this.#current === tokens) await this.#deleteStored(tokens);
  }

  /** The user signs out, and the phone forgets whoever is signed in. */
  clear(): Promise<void> {
    this.#forget();
    return this.#storage.delete(storageKey).catch(() => {});
  }

  /** The service has ended the session. One that another window has begun since stays stored. */
  async end(reason?: ApiError): Promise<void> {
    const ended = this.#forget({ endReason: reason });
    if (ended) await this.#deleteStored(ended);
    void this.#change.then(() => {
      // Meanwhile the app may have left it, or a new password has brought new tokens.
      if (reason && this.#endReason === reason && !this.#current) this.#onEnd(reason);
    });
  }

  /** Whoever has just signed in would rather go on as a guest, with what they had. */
  async undoSignIn(): Promise<void> {
    const undone = this.#forget({ guest: this.#session.guest });
    if (undone) await this.#deleteStored(undone);
  }

  /** Runs what ends the present tokens and answers with new ones: until then nobody hears of the end. */
  replaceTokens<T>(change: () => Promise<T>): Promise<T> {
    const result = change();
    this.#change = result.catch(() => {});
    return result;
  }

  /** Only what is written down of this session, and only while nothing newer has begun here. */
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
   * One refresh for all who wait, whichever client asks. `failInTurn` passes a failure on only once it may end a
   * session: not before the screen that asked is shown.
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

  /** Runs the action while no window asks for new tokens: whoever loads the page anew would lose them. */
  betweenRefreshes(action: () => Promise<void>): Promise<void> {
    return this.#storage.exclusive(refreshLock, action);
  }

  async #refreshSession(
    session: Session,
    request: (tokens: SessionTokens) => Promise<SessionTokens>,
    failInTurn: (failure: unknown) => Promise<never>,
  ): Promise<SessionTokens> {
    // The other windows wait for the request alone.
    const { former, failure } = await this.#storage.exclusive(refreshLock, () =>
      this.#renewFormer(session, request),
    );
    const reason = failure && (await failInTurn(failure).catch((error: unknown) => error));
    session.throwIfOver();
    // There are new ones, whoever has brought them.
    if (this.#current && this.#current !== former) return this.#current;
    if (reason instanceof ApiError && reason.fate === 'ended') await this.end(reason);
    throw reason;
  }

  /** Gives the tokens that were there before, and why no new ones took their place. */
  async #renewFormer(
    session: Session,
    request: (tokens: SessionTokens) => Promise<SessionTokens>,
  ): Promise<{ readonly former: SessionTokens; readonly failure?: unknown }> {
    const former = await this.read();
    const before = former && (await this.#changeElsewhere(former));
    // A refresh token counts once: the new session's must not be spent for the former one.
    session.throwIfOver();
    if (!former) throw this.#endReason ?? loginRequired();
    if (before) return { former, ...before };
    try {
      const fresh = await request(former);
      const meanwhile = await this.#changeElsewhere(former).catch(() => undefined);
      if (meanwhile) return { former, ...meanwhile };
      // A new password has brought new tokens meanwhile: what the old ones lead to no longer counts.
      if (this.#current === former) await this.renew(fresh);
      return { former };
    } catch (failure) {
      return { former, failure };
    }
  }

  /** What another window has done to the tokens that the phone had stored; nothing while they are as they were. */
  async #changeElsewhere(former: SessionTokens): Promise<{ readonly failure?: unknown } | undefined> {
    const stored = parseStoredTokens(await this.#storage.read(storageKey));
    if (this.#current !== former) return undefined;
    if (!stored) return this.#isKept ? { failure: signedOut() } : undefined;
    if ([former.refreshToken, this.#spent].includes(stored.refreshToken)) return undefined;
    // It has signed in anew, maybe as someone else, or has renewed them.
    if (!isSameUser(stored, former)) return { failure: signedOut() };
    this.#current = stored;
    this.#isKept = true;
    return {};
  }
}
