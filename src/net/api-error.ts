export type JsonObject = { readonly [key: string]: unknown };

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

/** The one failure that callers of the network meet. The message is shown as it is. */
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

  /**
   * No answer, or a failure on the service's side: it may pass, and what was asked for may have been done all
   * the same.
   */
  get isOutage(): boolean {
    return this.status === 0 || this.status >= 500;
  }

  override toString(): string {
    return `ApiException(${this.status}, ${this.code}, ${this.message})`;
  }
}

export const loginRequired = () => new ApiError(401, 'login_required', '请先登录。');

export const unreadableReply = (status: number) =>
  new ApiError(status === 200 ? 502 : status, 'bad_response', 'Tavlo 暂时无法访问，请稍后重试。');

/** In the service's own words, as far as its reply has some. */
export const refusedReply = (status: number, reply: JsonObject = {}) =>
  new ApiError(
    status,
    typeof reply.code === 'string' ? reply.code : `http_${status}`,
    (typeof reply.message === 'string' && reply.message) || `请求失败（${status}），请稍后重试。`,
    reply,
  );

export const connectionFailed = (details: JsonObject = {}) =>
  new ApiError(0, 'network', '网络连接失败，请检查网络后重试。', details);
