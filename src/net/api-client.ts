import { asJsonMap, decodeJson, isJsonObject, type JsonObject } from '../values/json.ts';
import { ApiError, connectionFailed, loginRequired, refusedReply, unreadableReply } from './api-error.ts';
import { appendAppUserAgent, appVersion } from './app-version.ts';
import type { Session } from './session.ts';
import { needsRefresh, parseSessionTokens, type SessionTokens } from './session-tokens.ts';
import type { TokenStore } from './token-store.ts';
import {
  type FullReply,
  type OutgoingRequest,
  sendWithHostFallback,
  type TransportOptions,
} from './transport.ts';
import { Turn } from './turn.ts';

export interface RequestOptions {
  /** It arrives although the page closes; for small bodies only. */
  readonly keepalive?: boolean;
  /** Off: a reply without "ok" passes too, only "ok": false is refused. */
  readonly requireOk?: boolean;
  readonly query?: Readonly<Record<string, string>>;
  readonly body?: JsonObject;
  readonly signal?: AbortSignal;
}

export interface SessionOptions {
  /** Off: an error that ends the session leaves the stored tokens alone. */
  readonly clearSessionOnEnd?: boolean;
  /** For this session alone: it fails once another has begun. */
  readonly session?: Session;
}

export interface SendOptions extends RequestOptions {
  readonly token?: string;
  readonly extraHeaders?: Readonly<Record<string, string>>;
}

export interface ApiClientOptions extends TransportOptions {
  readonly tokens: TokenStore;
  readonly turn?: Turn;
  /** Longest wait for the head of a reply, and again for its body. */
  readonly requestTimeoutMs?: number;
}

const refreshPath = '/api/app/v1/auth/refresh';

/** The one client of the service's JSON API. */
export class ApiClient {
  readonly #options: ApiClientOptions;
  readonly #timeoutMs: number;
  /** While the app starts, holds back the results of a screen that is not shown yet: they must not end the session. */
  readonly turn: Turn;

  constructor(options: ApiClientOptions) {
    this.#options = options;
    this.#timeoutMs = options.requestTimeoutMs ?? 20_000;
    this.turn = options.turn ?? new Turn();
  }

  get hosts() {
    return this.#options.hosts;
  }

  get tokens() {
    return this.#options.tokens;
  }

  get clock() {
    return this.#options.clock;
  }

  get userAgent(): string {
    return appendAppUserAgent(this.#options.httpClient.defaultUserAgent);
  }

  /** A client for slow requests: the same session and hosts, with another time limit. */
  withTimeout(requestTimeoutMs: number): ApiClient {
    return new ApiClient({ ...this.#options, turn: this.turn, requestTimeoutMs });
  }

  /** A request in the user's session. Only GET goes out without one. */
  requestJson(
    method: string,
    path: string,
    options: RequestOptions & SessionOptions = {},
  ): Promise<JsonObject> {
    const { session } = this.tokens;
    const reply = this.withSession((token) => this.sendJson(method, path, { ...options, token }), {
      allowAnonymous: method === 'GET',
      clearSessionOnEnd: options.clearSessionOnEnd,
      session: options.session,
    });
    // Also after a failure: the service may have made the change.
    return method === 'GET' ? reply : reply.finally(() => session.noteChange());
  }

  /** One request without any session handling; no token unless it is given one. */
  async sendJson(method: string, path: string, options: SendOptions = {}): Promise<JsonObject> {
    const headers: Record<string, string> = this.headers(options.extraHeaders, options.token);
    const carriesBody = method !== 'GET' && method !== 'DELETE';
    if (carriesBody) headers['content-type'] = 'application/json; charset=utf-8';
    const reply = await this.send({
      method,
      url: this.hosts.apiUri(path, options.query),
      headers,
      body: carriesBody ? new TextEncoder().encode(JSON.stringify(options.body ?? {})) : undefined,
      signal: options.signal,
      keepalive: options.keepalive,
    });
    return decodeReply(reply, options.requireOk);
  }

  /** Sends a request, with a retry on the fallback host. A reply with any status is returned, not thrown. */
  send(request: OutgoingRequest, timeoutMs = this.#timeoutMs): Promise<FullReply> {
    return sendWithHostFallback(this.#options, request, timeoutMs);
  }

  /** Names are lower case, so that a later header replaces an earlier one. */
  headers(extra: Readonly<Record<string, string>> = {}, token?: string): Record<string, string> {
    const headers: Record<string, string> = { accept: 'application/json', 'user-agent': this.userAgent };
    for (const [name, value] of Object.entries(extra)) headers[name.toLowerCase()] = value;
    if (token !== undefined) headers.authorization = `Bearer ${token}`;
    return headers;
  }

  /** A public text, without session and without the rules for JSON replies. */
  async fetchPlainText(path: string, query: Readonly<Record<string, string>> = {}): Promise<string> {
    const reply = await this.send({
      method: 'GET',
      url: this.hosts.apiUri(path, query),
      headers: this.headers(),
    });
    if (reply.status !== 200) throw refusedReply(reply.status);
    return new TextDecoder().decode(reply.bytes);
  }

  /**
   * Runs a request with the session's token: refreshed first when it is about to expire, and once more
   * when the service calls it expired.
   */
  async withSession<T>(
    request: (token: string | undefined) => Promise<T>,
    options: SessionOptions & { readonly allowAnonymous?: boolean } = {},
  ): Promise<T> {
    const { tokens: store } = this.#options;
    const { session = store.session } = options;
    const { coming } = this.turn;
    // A screen that is not shown yet may only read.
    if (!options.allowAnonymous && !(await coming)) throw connectionFailed();
    let tokens = await store.read().catch(async (error) => {
      throw (await coming) ? error : connectionFailed();
    });
    options.session?.throwIfOver();
    if (!tokens) {
      if (store.endReason) throw store.endReason;
      if (options.allowAnonymous) return this.turn.keep(request(undefined));
      throw loginRequired();
    }
    if (needsRefresh(tokens, this.clock.now()))
      tokens = await this.#sharedSessionRefresh().catch(this.#failInTurn);
    options.session?.throwIfOver();
    try {
      return await this.turn.keep(request(tokens.accessToken));
    } catch (error) {
      const isExpired =
        error instanceof ApiError && error.status === 401 && error.code === 'app_token_expired';
      if (!(error instanceof ApiError) || !(isExpired || error.isSessionEnded)) throw error;
      const current = await (isExpired ? store.read() : store.readAgain());
      // When another session has begun since, the error says nothing about that one.
      session.throwIfOver();
      // The tokens were replaced during the request, here or in another window.
      if (current && current.accessToken !== tokens.accessToken)
        return isExpired ? request(current.accessToken) : this.withSession(request, options);
      if (isExpired) return request((await this.#sharedSessionRefresh()).accessToken);
      if (options.clearSessionOnEnd !== false) await store.end(error);
      throw error;
    }
  }

  readonly #failInTurn = (error: unknown) => this.turn.keep<never>(Promise.reject(error));

  /** New tokens are stored at once, because the old ones are invalid. Only a failure waits for the screen's turn. */
  #sharedSessionRefresh(): Promise<SessionTokens> {
    return this.tokens.refresh(async ({ refreshToken }) => {
      const body = { refresh_token: refreshToken, app_version: appVersion };
      const reply = await this.sendJson('POST', refreshPath, { body });
      return parseSessionTokens(reply, this.clock.now());
    }, this.#failInTurn);
  }

  /** Ends the session here at once. The service is told, but nobody waits for its answer. */
  async logout(): Promise<void> {
    const tokens = await this.tokens.read().catch(() => undefined);
    await this.tokens.clear();
    if (!tokens) return;
    const body = { refresh_token: tokens.refreshToken };
    // It arrives although the window closes.
    this.sendJson('POST', '/api/app/v1/auth/logout', { body, keepalive: true }).catch(() => {});
  }
}

/** The reply's object when the service accepted the request; otherwise throws an `ApiError` with its message. */
export function decodeReply(reply: FullReply, requireOk = true): JsonObject {
  const object = decodeJson(reply.bytes);
  if (!isJsonObject(object)) throw unreadableReply(reply.status);
  const isAccepted = requireOk ? object.ok === true : object.ok !== false;
  if (isAccepted && reply.status >= 200 && reply.status <= 299) return object;
  throw refusedReply(reply.status, object);
}

/** Throws when the reply lacks the record: then nobody knows what the service has stored. */
export function recordOf(reply: JsonObject, name: string): JsonObject {
  const record = asJsonMap(reply[name]);
  if (Object.keys(record).length === 0) throw unreadableReply(200);
  return record;
}
