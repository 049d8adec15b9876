import { createHash, randomBytes } from 'node:crypto';
import { type Call, Refusal, type ServiceContext } from '../core/area.ts';
import type { HasLeft } from '../core/leavers.ts';
import { addNewest } from '../core/lists.ts';
import { textOf } from '../core/values.ts';
import { sampleSessions } from './samples.ts';

const minute = 60_000;
const day = 24 * 60 * minute;
const accessSeconds = 3600;
const refreshLifetime = 60 * day;
const codeLifetime = minute;
/** Of one user, ended ones included. */
const mostSessions = 100;
/** Of one session; only a client with a fault asks for more. */
const mostTokens = 100;

export interface Device {
  readonly type: 'phone' | 'tablet' | 'desktop';
  readonly os: string;
  readonly browser: string;
  readonly location: string;
}

interface Access {
  readonly hash: string;
  readonly until: number;
}

/** One signed-in device. */
export interface Session {
  readonly id: number;
  readonly userId: number;
  readonly device: Device;
  readonly createdAt: number;
  lastSeenAt: number;
  /** Tokens handed out earlier count until they expire: requests under way still carry them. */
  access: Access[];
  refresh: Access;
  spentRefresh: string[];
  /** The refresh token that the newest tokens replaced, until one of them is used: they may not have arrived. */
  replaced?: string;
  /** Cookies of the web pages that this session has opened. */
  web: string[];
  webCodes: Access[];
  /** When a wrong password was entered in it. */
  wrongPasswords?: number[];
  /** Why it ended, as its device is told; empty while it runs. */
  ended: string;
}

/** Tokens are kept as hashes alone. */
export const hashOf = (token: string) => createHash('sha256').update(token).digest('base64url');
export const newToken = () => randomBytes(32).toString('base64url');

const ended = (code: string, message: string) => new Refusal(401, code, message);

/** By what browsers call themselves. Tablets with Android don't say "Mobile". */
const systems: readonly (readonly [RegExp, Pick<Device, 'type' | 'os'>])[] = [
  [/Android.*Mobile/, { type: 'phone', os: 'Android' }],
  [/Android/, { type: 'tablet', os: 'Android' }],
  [/iPhone/, { type: 'phone', os: 'iOS' }],
  [/iPad/, { type: 'tablet', os: 'iPadOS' }],
  [/Windows/, { type: 'desktop', os: 'Windows' }],
  [/Macintosh/, { type: 'desktop', os: 'macOS' }],
  [/CrOS/, { type: 'desktop', os: 'ChromeOS' }],
  [/Linux/, { type: 'desktop', os: 'Linux' }],
];

/** The device that signs in. The app calls each one an Android phone, in its body as in its part of the user agent. */
export function deviceOf({ body, headers }: Pick<Call, 'body' | 'headers'>): Device {
  const browser = (headers['user-agent'] ?? '').replace(/TavloApp\/.*/, '');
  const [, system] = systems.find(([name]) => name.test(browser)) ?? [];
  return {
    type: 'phone',
    os: textOf(body.device_name).slice(0, 60),
    ...system,
    browser: `Tavlo ${textOf(body.app_version).slice(0, 20)}`.trim(),
    location: '',
  };
}

export class Sessions {
  readonly #data: { lastId: number; sessions: Session[] };
  readonly #context: ServiceContext;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#data = context.store.section('sessions', () => ({
      lastId: 5000,
      sessions: sampleSessions(context.now().getTime()),
    }));
  }

  get #now() {
    return this.#context.now().getTime();
  }

  /** Opens a session and gives the tokens its device keeps. */
  open(userId: number, device: Device, seenAt = this.#now) {
    const session: Session = {
      id: ++this.#data.lastId,
      userId,
      device,
      createdAt: seenAt,
      lastSeenAt: seenAt,
      access: [],
      refresh: { hash: '', until: 0 },
      spentRefresh: [],
      web: [],
      webCodes: [],
      ended: '',
    };
    this.#data.sessions = this.#data.sessions.filter((one) => one.refresh.until > this.#now);
    addNewest(this.#data.sessions, session, mostSessions, (one) => one.userId === userId);
    return this.#handOut(session);
  }

  #handOut(session: Session, replaced = session.refresh.hash) {
    const access = newToken();
    const refresh = newToken();
    const now = this.#now;
    session.access = session.access.filter((one) => one.until > now - day).slice(1 - mostTokens);
    session.access.push({ hash: hashOf(access), until: now + accessSeconds * 1000 });
    session.spentRefresh = [...session.spentRefresh.slice(1 - mostTokens), session.refresh.hash];
    session.refresh = { hash: hashOf(refresh), until: now + refreshLifetime };
    session.replaced = replaced;
    return {
      access_token: access,
      refresh_token: refresh,
      expires_in: accessSeconds,
      session_id: session.id,
    };
  }

  /** The running session of an access token; throws the code that tells the phone what to do. */
  byAccess(token: string): Session {
    const hash = hashOf(token);
    for (const session of this.#data.sessions) {
      const access = session.access.find((one) => one.hash === hash);
      if (!access) continue;
      if (session.ended) throw ended('session_revoked', session.ended);
      if (access.until <= this.#now) throw ended('app_token_expired', '登录已过期，请重试。');
      if (access === session.access.at(-1)) session.replaced = undefined;
      return this.#seen(session);
    }
    throw ended('app_token_invalid', '登录信息已失效，请重新登录。');
  }

  #seen(session: Session) {
    if (this.#now - session.lastSeenAt > minute) session.lastSeenAt = this.#now;
    return session;
  }

  #byRefresh(hash: string) {
    return this.#data.sessions.find((one) => one.refresh.hash === hash || one.spentRefresh.includes(hash));
  }

  /**
   * Trades a refresh token for new ones. If it comes again after those were used, it was copied: the session
   * ends.
   */
  refresh(token: string) {
    const hash = hashOf(token);
    const session = this.#byRefresh(hash);
    if (!session) throw ended('app_refresh_invalid', '登录信息已失效，请重新登录。');
    if (session.ended) throw ended('session_revoked', session.ended);
    if (session.refresh.hash !== hash && session.replaced !== hash) {
      this.#end(session, '为了账号安全，请重新登录。');
      throw ended('app_refresh_reused', session.ended);
    }
    if (session.refresh.until <= this.#now) throw ended('app_refresh_expired', '登录已过期，请重新登录。');
    return this.#handOut(session, hash);
  }

  /** The session of a caller. It may have ended while the request waited. */
  #get(id: number): Session {
    const session = this.#data.sessions.find((one) => one.id === id);
    if (!session) throw ended('app_token_invalid', '登录信息已失效，请重新登录。');
    if (session.ended) throw ended('session_revoked', session.ended);
    return session;
  }

  wrongPasswords(id: number): number[] {
    const session = this.#get(id);
    session.wrongPasswords ??= [];
    return session.wrongPasswords;
  }

  /**
   * Gives a session new tokens and ends the old ones. The old refresh token still serves to ask for them
   * again, until a new token is used.
   */
  renew(id: number) {
    const session = this.#get(id);
    session.access = session.access.map((one) => ({ ...one, until: Math.min(one.until, this.#now) }));
    return this.#handOut(session);
  }

  /** Ends the session that this refresh token belongs to, if any. */
  signOut(refreshToken: string): void {
    const session = this.#byRefresh(hashOf(refreshToken));
    if (session) this.#end(session, '已退出登录，请重新登录。');
  }

  #end(session: Session, reason: string) {
    session.ended ||= reason;
    session.web = [];
    session.webCodes = [];
  }

  /** The running sessions of a user, latest first. */
  of(userId: number): Session[] {
    return this.#data.sessions
      .filter((one) => one.userId === userId && !one.ended && one.refresh.until > this.#now)
      .sort((a, b) => b.lastSeenAt - a.lastSeenAt);
  }

  /** Ends one session of a user, or all but one; gives how many ended. */
  end(userId: number, which: (session: Session) => boolean, reason: string): number {
    const chosen = this.of(userId).filter(which);
    for (const session of chosen) this.#end(session, reason);
    return chosen.length;
  }

  /** Deletes all data of users who have left, except the reason why their devices are signed out. */
  forget(hasLeft: HasLeft): void {
    const device: Device = { type: 'phone', os: '', browser: '', location: '' };
    this.#data.sessions = this.#data.sessions.map((session) => {
      if (!hasLeft(session.userId)) return session;
      return { ...session, userId: 0, device, web: [], webCodes: [], ended: session.ended || '账号已注销。' };
    });
  }

  /** A code that signs the web pages in; it is valid once, and for a minute. */
  issueWebCode(id: number): string {
    const session = this.#get(id);
    const code = newToken();
    session.webCodes = session.webCodes.filter((one) => one.until > this.#now).slice(1 - mostTokens);
    session.webCodes.push({ hash: hashOf(code), until: this.#now + codeLifetime });
    return code;
  }

  /** The cookie for a code, or nothing when the code does not count. */
  takeWebCode(code: string): string | undefined {
    const hash = hashOf(code);
    const counts = (one: Access) => one.hash === hash && one.until > this.#now;
    const session = this.#data.sessions.find((one) => !one.ended && one.webCodes.some(counts));
    if (!session) return undefined;
    session.webCodes = session.webCodes.filter((one) => one.hash !== hash);
    const cookie = newToken();
    session.web = [...session.web.slice(-9), hashOf(cookie)];
    return cookie;
  }

  byWebCookie(cookie: string): Session | undefined {
    const hash = hashOf(cookie);
    return this.#data.sessions.find((one) => !one.ended && one.web.includes(hash));
  }
}
