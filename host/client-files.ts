import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { join, normalize, sep } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import { keptMs, packedName, readBuiltFiles } from './built-files.ts';
import { isWorthPacking, typeOf } from './file-types.ts';
import { keptStartPage } from './kept-start-page.ts';
import { addressOf } from './listener.ts';
import { acceptedEncoding, type Encoding } from './packing.ts';
import { startScriptHashes } from './start-page.ts';

const packers: Readonly<Record<Encoding, (bytes: Buffer) => Promise<Buffer>>> = {
  br: (bytes) => promisify(brotliCompress)(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } }),
  gzip: (bytes) => promisify(gzip)(bytes),
  identity: async (bytes) => bytes,
};

/** Shown when the user closes the app. Browsers cache it, as there may be no network then. */
const farewellPage = 'closed.html';

/** Serves the app's own files: from a build, or from the sources during development. */
export interface ClientSource {
  /** `path` is what follows /client/; `startPage` adds the host's settings to index.html. */
  serve(
    path: string,
    request: IncomingMessage,
    response: ServerResponse,
    startPage: (html: string) => string,
  ): Promise<void>;
}

/**
 * Serves the built app, compressed. Browsers may keep files for good whose names change with their content.
 */
export class ClientFiles implements ClientSource {
  readonly #folder: string;
  #built: Readonly<Record<string, unknown>>;

  constructor(folder: string) {
    this.#folder = normalize(folder + sep);
    this.#built = readBuiltFiles(folder);
  }

  async serve(
    path: string,
    request: IncomingMessage,
    response: ServerResponse,
    startPage: (html: string) => string,
  ): Promise<void> {
    const isStartPage = path === '' || path === 'index.html';
    const name = isStartPage ? startPageFor(request) : decodeName(path);
    const file = join(this.#folder, name);
    const bytes = file.startsWith(this.#folder) ? await readFile(file).catch(() => undefined) : undefined;
    if (!bytes) {
      response.writeHead(404, { 'content-type': 'text/plain', 'cache-control': 'no-store' }).end('Not found');
      return;
    }
    // The start page may come from a newer build, whose files the browser requests next.
    if (isStartPage) this.#built = readBuiltFiles(this.#folder);
    const content = isStartPage ? Buffer.from(startPage(bytes.toString())) : bytes;
    // The app can renew the cached page only under its own address. A page opened by a link on another site
    // is in a separate cache.
    const isFromElsewhere = request.headers['sec-fetch-site'] === 'cross-site';
    const isPage = isStartPage || name === farewellPage;
    const isKept = isPage && !isFromElsewhere && !request.url?.includes('?');
    const headers: OutgoingHttpHeaders = {
      'content-type': typeOf(name),
      'cache-control': isKept ? `private, max-age=${keptMs / 1000}` : 'no-cache',
      'x-content-type-options': 'nosniff',
      'content-security-policy': policyFor(request),
      vary: 'accept-encoding',
    };
    if (Object.hasOwn(this.#built, name)) headers['cache-control'] = 'public, max-age=31536000, immutable';
    else {
      headers.etag = `W/"${createHash('sha1').update(content).digest('base64url')}"`;
      if (request.headers['if-none-match'] === headers.etag) {
        response.writeHead(304, headers).end();
        return;
      }
    }
    const accepted = request.headers['accept-encoding'];
    const encoding = isWorthPacking(name, content.length) ? acceptedEncoding(accepted) : 'identity';
    const ready = encoding === 'br' ? await readFile(packedName(file)).catch(() => undefined) : undefined;
    const packed = ready ?? (await packers[encoding](content));
    if (encoding !== 'identity') headers['content-encoding'] = encoding;
    headers['content-length'] = packed.length;
    response.writeHead(200, headers).end(request.method === 'HEAD' ? undefined : packed);
  }
}

/** The running app fetches the start page only to have it in the browser's cache for the next start. */
const startPageFor = (request: IncomingMessage) =>
  request.headers['sec-fetch-dest'] === 'empty' ? keptStartPage : 'index.html';

/**
 * Allows only the app's own scripts. The path matters: replies relayed from the service have the same origin,
 * and some hold files of other users.
 */
function policyFor(request: IncomingMessage): string {
  const scripts = `script-src ${addressOf(request)?.origin}/client/assets/ ${startScriptHashes} 'wasm-unsafe-eval'`;
  return `${scripts}; object-src 'none'; base-uri 'none'; frame-ancestors 'none'`;
}

function decodeName(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
