import type { JsonObject } from '../values/json.ts';

const sessionEndedCodes = new Set([
  'session_replaced',
  'session_revoked',
  'app_session_revoked',
  'app_token_invalid',
  'app_refresh_invalid',
  'app_refresh_expired',
  'app_refresh_reused',
  'login_required',
  'app_bearer_required',
]);

const unreadableCode = 'bad_response';

/** Codes of errors in the app itself, before it has sent anything. */
const unsentCodes = new Set(['storage', 'file_unreadable', 'gallery_read_failed', 'bad_path', 'arrived']);

/**
 * What came of a request that failed.
 * - `refused`: it was not done, and would be refused again.
 * - `later`: it was not done, but may be the next time.
 * - `ended`: it was not done, and won't be before somebody signs in.
 * - `unknown`: it may have been done all the same.
 */
export type Fate = 'refused' | 'later' | 'ended' | 'unknown';

/** Every failed request ends in this error. Its message is shown to the user as it is. */
export class ApiError extends Error {
  override name = 'ApiError';
  /** The HTTP status; 0 when no reply came. */
  readonly status: number;
  readonly code: string;
  /** The service's whole error reply, or a small record of the cause. */
  readonly details: JsonObject;

  constructor(status: number, code: string, message: string, details: JsonObject = {}) {
    super(message);
    this.status = status;
    this.code = code;
    this.details = details;
  }

  /** The service no longer knows this session: the user has to sign in again. */
  get isSessionEnded(): boolean {
    return this.status === 401 && sessionEndedCodes.has(this.code);
  }

  /** An error page of a proxy doesn't tell what became of the request: only a reply of the service itself does. */
  get fate(): Fate {
    const { code, details, status } = this;
    if (status === 0) return unsentCodes.has(code) ? 'later' : 'unknown';
    if ([401, 408, 429, 503].includes(status)) {
      if (!this.isSessionEnded && details.ok !== false) return 'unknown';
      return status === 401 ? 'ended' : 'later';
    }
    const saysNothing = code === unreadableCode || (status < 400 && details.ok !== false);
    return status >= 500 || saysNothing ? 'unknown' : 'refused';
  }

  /** The record does not exist, or not for this user. Only the service itself can say so, not a proxy. */
  get isGone(): boolean {
    return this.status === 404 && this.fate === 'refused';
  }

  /** Another try may succeed without the user doing anything. */
  get mayPass(): boolean {
    return this.fate === 'later' || this.fate === 'unknown';
  }

  override toString(): string {
    return `ApiException(${this.status}, ${this.code}, ${this.message})`;
  }
}

/** The same for anything that was thrown. */
export const fateOf = (error: unknown): Fate => (error instanceof ApiError ? error.fate : 'unknown');

export const loginRequired = () => new ApiError(401, 'login_required', '请先登录。');

/** For a window whose user has signed out in another one. */
export const signedOut = () => new ApiError(401, 'login_required', '已退出登录，请重新登录。');

export const unreadableReply = (status: number) =>
  new ApiError(status === 200 ? 502 : status, unreadableCode, 'Tavlo 暂时无法访问，请稍后重试。');

/** With the service's own message, if the reply has one. */
export const refusedReply = (status: number, reply: JsonObject = {}) =>
  new ApiError(
    status,
    typeof reply.code === 'string' ? reply.code : `http_${status}`,
    (typeof reply.message === 'string' && reply.message) || `请求失败（${status}），请稍后重试。`,
    reply,
  );

export const connectionFailed = (details: JsonObject = {}) =>
  new ApiError(0, 'network', '网络连接失败，请检查网络后重试。', details);
