import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { areas } from './areas.ts';
import {
  type AppRelease,
  type Area,
  type Call,
  type Caller,
  RawReply,
  Refusal,
  type Route,
  type SampleSignIn,
  type ServiceContext,
} from './core/area.ts';
import { applyFault, type Fault } from './core/faults.ts';
import { mostPictureBytes } from './core/picture-files.ts';
import { type Body, type BodyLimits, readBody } from './core/read-call.ts';
import { RepeatedSaves } from './core/repeated-saves.ts';
import { isDiskFull, notSaved, Store } from './core/store.ts';

export interface ServiceOptions {
  /** Where its data file and uploaded files lie. */
  readonly dataFolder: string;
  readonly now?: () => Date;
  /** Start-up switches that override those of the areas. */
  readonly switches?: Readonly<Record<string, unknown>>;
  readonly faults?: Fault[];
  /** May be changed while the service runs. */
  readonly release?: AppRelease;
  readonly log?: (line: string) => void;
}

/** The local stand-in of Tavlo's service. */
export interface LocalService {
  readonly handle: (request: IncomingMessage, response: ServerResponse) => void;
  /** May be changed while the service runs. */
  readonly faults: Fault[];
  /** How to sign in for a try; `isReachable` when others can reach the app. See `offerSample` of the accounts. */
  readonly offerSample: (isReachable: boolean) => Promise<SampleSignIn | undefined>;
  /** Ends once all data are written. */
  readonly close: () => Promise<void>;
}

/** The data in use, with the areas that work on them. */
interface Running {
  readonly store: Store;
  readonly areas: readonly Area[];
  readonly saves: RepeatedSaves;
}

export function createService(options: ServiceOptions): LocalService {
  const log = options.log ?? console.log;
  const faults = options.faults ?? [];

  const open = (): Running => {
    const store = new Store(options.dataFolder, log);
    const switches: Record<string, unknown> = {};
    const context: ServiceContext = {
      store,
      now: options.now ?? (() => new Date()),
      log,
      switches,
      faults,
      release: options.release,
    };
    const made = areas.map((create) => create(context));
    Object.assign(switches, ...made.map((area) => area.switches ?? {}), options.switches);
    return { store, areas: made, saves: new RepeatedSaves() };
  };
  let running = open();
  running.store.prepareFolder();

  const carryOut = async (request: IncomingMessage, folder: string): Promise<RawReply> => {
    const content = await readContent(running, request, folder);
    // After a failed save, the memory of the store and of all areas holds changes that aren't on the disk:
    // read the file again.
    if (running.store.isLost) running = open();
    const { store } = running;
    const reply = await answer(running, request, content).catch((error: unknown) => refusal(error, log));
    if (request.method !== 'GET') await store.save();
    else if (store.isLost) throw notSaved();
    return reply;
  };

  const handle = async (request: IncomingMessage, response: ServerResponse) => {
    if (applyFault(faults, request, response)) return;
    const folder = join(running.store.incoming, randomUUID());
    const reply = await carryOut(request, folder).catch((error: unknown) => refusal(error, log));
    // If the folder can't be deleted now, the next start deletes it. The reply must not be lost because of
    // that.
    await rm(folder, { recursive: true, force: true }).catch(() => {});
    await send(response, reply);
  };
  return {
    faults,
    handle: (request, response) => {
      handle(request, response).catch((error: unknown) => {
        log(`Request failed: ${error}`);
        response.destroy();
      });
    },
    offerSample: async (isReachable) => {
      const { areas, store } = running;
      const offered = await areas.find((area) => area.offerSample)?.offerSample?.(isReachable);
      if (isReachable) await store.save();
      return offered;
    },
    close: () => running.store.close(),
  };
}

async function send(response: ServerResponse, { status, headers, body }: RawReply): Promise<void> {
  if (typeof body === 'string' || body instanceof Uint8Array) {
    response.statusCode = status;
    for (const [name, value] of Object.entries(headers)) response.setHeader(name, value);
    // Without `writeHead` before it, `end` also sets the content length.
    response.end(body);
    return;
  }
  response.writeHead(status, { ...headers, 'content-length': body.size });
  await pipeline(createReadStream(body.path, body.piece), response).catch((error: NodeJS.ErrnoException) => {
    // The browser may break off a download: that is no failure.
    if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE') throw error;
  });
}

const headersOf = (request: IncomingMessage): Call['headers'] =>
  Object.fromEntries(Object.entries(request.headers).map(([name, value]) => [name, String(value ?? '')]));

const callerOf = ({ areas }: Running, headers: Call['headers']): Caller | undefined =>
  areas.find((area) => area.authenticate)?.authenticate?.(headers);

/** Without an account, a request may hold at most a form or one picture. */
const strangersLimits: BodyLimits = { text: 1024 * 1024, files: mostPictureBytes };

/**
 * Limits what callers without an account can send, so that they don't fill the memory or the disk. If a
 * request is too large only because its session has expired, the caller hears of the session instead.
 */
async function readContent(running: Running, request: IncomingMessage, folder: string): Promise<Body> {
  const findCaller = async () => callerOf(running, headersOf(request));
  if (await findCaller().catch(() => undefined)) return readBody(request, folder);
  return readBody(request, folder, strangersLimits).catch(async (error: unknown) => {
    await findCaller();
    throw error;
  });
}

async function answer(running: Running, request: IncomingMessage, { body, files }: Body): Promise<RawReply> {
  const url = new URL(`http://service${request.url}`);
  const path = url.pathname;
  const made = running.areas;
  const found = findRoute(made, request.method ?? 'GET', path);
  if (!found) throw new Refusal(404, 'not_found', '页面不存在。');
  const headers = headersOf(request);
  catchUp(running);
  const caller = callerOf(running, headers);
  if (!caller && !found.route.open) throw new Refusal(401, 'login_required', '请先登录。');
  const call: Call = {
    method: request.method ?? 'GET',
    path,
    params: found.params,
    query: url.searchParams,
    headers,
    body,
    files,
    ...(caller ?? { userId: 0, sessionId: 0 }),
  };
  if (!found.route.open) for (const area of made) area.admit?.(call);
  const result = await running.saves.once(call, found.route.handler);
  return result instanceof RawReply ? result : json(200, { ok: true, ...result });
}

/** Before each request, applies what has changed by time alone, such as accounts whose deletion is due. */
function catchUp({ areas, store }: Running): void {
  for (const area of areas) area.catchUp?.();
  const hasLeft = areas.find((area) => area.takeLeavers)?.takeLeavers?.();
  if (hasLeft) {
    for (const area of areas) area.forget(hasLeft);
    store.saveSoon();
  }
  for (const area of areas) area.sweep?.();
}

function findRoute(made: readonly Area[], method: string, path: string) {
  const routes = made.flatMap((area) => area.routes);
  // An exact path goes before one with a parameter in its place.
  const own = routes.find((route) => route.method === method && route.path === path);
  if (own) return { route: own, params: {} };
  for (const route of routes) {
    const params = route.method === method ? matchPath(route, path) : undefined;
    if (params) return { route, params };
  }
  return undefined;
}

function matchPath(route: Route, path: string): Record<string, string> | undefined {
  const wanted = route.path.split('/');
  const given = path.split('/');
  const takesRest = wanted.at(-1) === '*';
  if (takesRest ? given.length < wanted.length : given.length !== wanted.length) return undefined;
  const params: Record<string, string> = {};
  for (const [index, part] of wanted.entries()) {
    const value = given[index] ?? '';
    if (part === '*') params.rest = given.slice(index).join('/');
    else if (part.startsWith(':')) params[part.slice(1)] = decodePart(value);
    else if (part !== value) return undefined;
  }
  return params;
}

function decodePart(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

function refusal(error: unknown, log: (line: string) => void): RawReply {
  if (error instanceof Refusal) {
    return json(error.status, {
      ok: false,
      code: error.code,
      message: error.message,
      ...error.details,
    });
  }
  if (isDiskFull(error)) {
    log(`The disk is full, and a request was refused: ${error}`);
    return refusal(notSaved(), log);
  }
  log(`Unexpected failure: ${error instanceof Error ? error.stack : error}`);
  return json(500, { ok: false, code: 'server_error', message: '服务暂时出错，请稍后再试。' });
}

function json(status: number, value: object): RawReply {
  return new RawReply(status, { 'content-type': 'application/json; charset=utf-8' }, JSON.stringify(value));
}
