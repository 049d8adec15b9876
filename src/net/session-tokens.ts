import { asJsonMap, decodeJson, type JsonObject, jsonIntOrNull } from '../values/json.ts';
import { ApiError } from './api-error.ts';

export interface SessionTokens {
  readonly accessToken: string;
  readonly refreshToken: string;
  /** Milliseconds since 1970. */
  readonly accessExpiresAt: number;
  readonly sessionId?: number;
  /** Whose session it is, as far as the service has told. */
  readonly userId?: number;
}

const refreshMarginMs = 60_000;
const defaultLifetimeSeconds = 3600;
const isoTime = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d)?$/;

const numberOrNone = (value: unknown) => (typeof value === 'number' ? jsonIntOrNull(value) : undefined);

export const needsRefresh = (tokens: SessionTokens, now: number): boolean =>
  now >= tokens.accessExpiresAt - refreshMarginMs;

/** Reads the tokens of a reply that makes or renews a session. */
export function parseSessionTokens(reply: JsonObject, now: number): SessionTokens {
  const { access_token: accessToken, refresh_token: refreshToken } = reply;
  if (typeof accessToken !== 'string' || typeof refreshToken !== 'string' || !accessToken || !refreshToken) {
    throw new ApiError(502, 'bad_response', '登录信息不完整，请重试。');
  }
  const lifetime = numberOrNone(reply.expires_in) ?? defaultLifetimeSeconds;
  return {
    accessToken,
    refreshToken,
    accessExpiresAt: now + lifetime * 1000,
    sessionId: numberOrNone(reply.session_id),
    userId: numberOrNone(asJsonMap(reply.user).user_id),
  };
}

/** A stored text that cannot be read is no session; it stays stored. */
export function parseStoredTokens(text: string | undefined): SessionTokens | undefined {
  const stored = asJsonMap(decodeJson(text ?? ''));
  const { access_token: accessToken, refresh_token: refreshToken, access_expires_at: expiry } = stored;
  if (typeof accessToken !== 'string' || typeof refreshToken !== 'string') return undefined;
  // Date.parse takes nearly any text with a digit in it.
  const accessExpiresAt =
    typeof expiry === 'string' && isoTime.test(expiry) ? Date.parse(expiry) : Number.NaN;
  if (Number.isNaN(accessExpiresAt)) return undefined;
  return {
    ...{ accessToken, refreshToken, accessExpiresAt },
    sessionId: numberOrNone(stored.session_id),
    userId: numberOrNone(stored.user_id),
  };
}

export const storedForm = (tokens: SessionTokens): string =>
  JSON.stringify({
    access_token: tokens.accessToken,
    refresh_token: tokens.refreshToken,
    access_expires_at: new Date(tokens.accessExpiresAt).toISOString(),
    session_id: tokens.sessionId ?? null,
    user_id: tokens.userId ?? null,
  });
