import type { Fault } from './faults.ts';
import type { HasLeft } from './leavers.ts';
import type { Store } from './store.ts';

export type Json = Record<string, unknown>;

/** A file on disk. */
export interface StoredFile {
  readonly path: string;
  readonly size: number;
}

/** A file that came with a request. It is deleted after the reply, unless `Store.keepFile` has taken it. */
export interface UploadedFile extends StoredFile {
  readonly field: string;
  readonly name: string;
  readonly type: string;
  /** A hash of the content. */
  readonly hash: string;
}

/** Who calls; both are 0 for anonymous callers of open routes. */
export interface Caller {
  readonly userId: number;
  readonly sessionId: number;
}

/** One request, read: JSON or form fields in `body`, files apart. */
export interface Call extends Caller {
  readonly method: string;
  readonly path: string;
  readonly params: Readonly<Record<string, string>>;
  readonly query: URLSearchParams;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Json;
  readonly files: readonly UploadedFile[];
}

/** A file to send, or a part of it; `size` is how many bytes are sent. */
interface FilePiece extends StoredFile {
  /** The whole file unless given. */
  readonly piece?: { readonly start: number; readonly end: number };
}

type ReplyBody = Uint8Array | string | FilePiece;

/** A reply that is no JSON object. */
export class RawReply {
  readonly status: number;
  readonly headers: Readonly<Record<string, string | string[]>>;
  readonly body: ReplyBody;
  constructor(status: number, headers: Record<string, string | string[]>, body: ReplyBody = '') {
    this.status = status;
    this.headers = headers;
    this.body = body;
  }
}

export const page = (html: string, status = 200) =>
  new RawReply(status, { 'content-type': 'text/html; charset=utf-8' }, html);

export const redirect = (location: string, headers: Record<string, string | string[]> = {}) =>
  new RawReply(302, { location, ...headers });

/** Refuses a request the way the service does: status, code and a message for the user. */
export class Refusal extends Error {
  readonly status: number;
  readonly code: string;
  readonly details: Json;
  constructor(status: number, code: string, message: string, details: Json = {}) {
    super(message);
    this.status = status;
    this.code = code;
    this.details = details;
  }
}

export const notFound = (message = '内容不存在或已删除。') => new Refusal(404, 'not_found', message);
export const badRequest = (message: string, code = 'bad_request') => new Refusal(400, code, message);

/** What a handler returns becomes the reply's fields, beside "ok": true. */
export type Handler = (call: Call) => Json | RawReply | Promise<Json | RawReply>;

export interface Route {
  readonly method: string;
  /** Parts that start with ":" are parameters; a last "*" takes the rest. */
  readonly path: string;
  /** Open routes also answer callers without a session. */
  readonly open: boolean;
  readonly handler: Handler;
}

const on =
  (method: string, open: boolean) =>
  (path: string, handler: Handler): Route => ({
    method,
    path,
    open,
    handler,
  });

export const get = on('GET', false);
export const post = on('POST', false);
export const put = on('PUT', false);
export const patch = on('PATCH', false);
export const remove = on('DELETE', false);
export const openGet = on('GET', true);
export const openPost = on('POST', true);

/** A newer version of the app, as the service tells of it. */
export interface AppRelease {
  version: string;
  /** Older ones may no longer be used. */
  isRequired?: boolean;
  /** The package to install; its size and hash are calculated from it. */
  file?: Uint8Array;
  /** Fields that replace those of the announcement. */
  announced?: Json;
}

export interface ServiceContext {
  readonly store: Store;
  readonly now: () => Date;
  /** What the service would send by mail or message is written here. */
  readonly log: (line: string) => void;
  /** The start-up switches of all areas, with those that the start overrides. */
  readonly switches: Readonly<Record<string, unknown>>;
  /** Faults that the service plays at present. */
  readonly faults: readonly Fault[];
  /** A newer version to announce. Not in everyday use: the app would offer it at each start. */
  readonly release?: AppRelease;
}

/** One area of the service: its routes and the start-up switches that it turns on. */
export interface Area {
  readonly switches?: Readonly<Record<string, unknown>>;
  readonly routes: readonly Route[];
  /** Runs before each request, to do what was due by now, such as ending something at its time. */
  readonly catchUp?: () => void;
  /** Deletes what has expired. Runs after the `catchUp` of all areas, which may have renewed some of it. */
  readonly sweep?: () => void;
  /** Deletes all data of users whose accounts are gone, also in other users' lists. */
  readonly forget: (hasLeft: HasLeft) => void;
  /** The users whose accounts were deleted since the last call, if any. Only the accounts area has it. */
  readonly takeLeavers?: () => HasLeft | undefined;
  /**
   * Who calls, by the request's headers. Throws for an expired token, gives `undefined` without one. Only the
   * accounts area has it.
   */
  readonly authenticate?: (headers: Readonly<Record<string, string>>) => Caller | undefined;
  /** See `offerSample`. Only the accounts area has it. */
  readonly offerSample?: (isReachable: boolean) => Promise<SampleSignIn | undefined>;
  /** Refuses a user who has to do something first, such as agree to new terms. Only the accounts area has it. */
  readonly admit?: (call: Call) => void;
}

/** What signs somebody in who wants to try the app. */
export interface SampleSignIn {
  readonly account: string;
  readonly password: string;
}

export type CreateArea = (context: ServiceContext) => Area;
