import type { Fault } from './faults.ts';
import type { HasLeft } from './leavers.ts';
import type { Store } from './store.ts';

export type Json = Record<string, unknown>;

/** A file on disk. */
export interface StoredFile {
  readonly path: string;
  readonly size: number;
}

/** A file that came with a request. It goes with the request, unless the store is given it to keep. */
export interface UploadedFile extends StoredFile {
  readonly field: string;
  readonly name: string;
  readonly type: string;
  /** The same for the same content. */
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

/** What is sent of a file; `size` is the size of that. */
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
  /** The phone's package; its size and digest are reckoned from it. */
  file?: Uint8Array;
  /** Whatever the announcement says differently. */
  announced?: Json;
}

export interface ServiceContext {
  readonly store: Store;
  readonly now: () => Date;
  /** What the service would send by mail or message is written here. */
  readonly log: (line: string) => void;
  /** The start-up switches of all areas, with those that the start overrides. */
  readonly switches: Readonly<Record<string, unknown>>;
  /** How the service is to misbehave just now. */
  readonly faults: readonly Fault[];
  /** None in everyday use: each start of the app would tell of it. */
  readonly release?: AppRelease;
}

/** One area of the service: its routes and the start-up switches that it turns on. */
export interface Area {
  readonly switches?: Readonly<Record<string, unknown>>;
  readonly routes: readonly Route[];
  /** Runs before each request: what has come about by time alone counts for all areas then. */
  readonly catchUp?: () => void;
  /** Deletes what is kept for a time only. By then all areas have caught up: what was renewed stays. */
  readonly sweep?: () => void;
  /** Deletes all that it has of those who have left for good, in the lists of others too. */
  readonly forget: (hasLeft: HasLeft) => void;
  /** Who has left since it was last asked, if anybody has; the accounts area has it. */
  readonly takeLeavers?: () => HasLeft | undefined;
  /**
   * Who calls, by the request's headers; the accounts area has it. Throws for a token that no longer
   * counts, gives nothing for a caller without one.
   */
  readonly authenticate?: (headers: Readonly<Record<string, string>>) => Caller | undefined;
  /** Refuses a signed-in caller who has to settle something first; the accounts area has it. */
  readonly admit?: (call: Call) => void;
}

export type CreateArea = (context: ServiceContext) => Area;
