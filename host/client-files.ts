import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import { readBuiltFiles } from './built-files.ts';
import { addressOf } from './listener.ts';
import { acceptedEncoding, type Encoding } from './packing.ts';

const types: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

const packers: Readonly<Record<Encoding, (bytes: Buffer) => Promise<Buffer>>> = {
  br: (bytes) => promisify(brotliCompress)(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
  gzip: (bytes) => promisify(gzip)(bytes),
  identity: async (bytes) => bytes,
};

/** Where the app's own files come from. */
export interface ClientSource {
  /** `path` is what follows /client/; `startPage` finishes index.html for this request. */
  serve(
    path: string,
    request: IncomingMessage,
    response: ServerResponse,
    startPage: (html: string) => string,
  ): Promise<void>;
}

/** Serves the built app. What changes its name with its content is packed once and kept by the browser. */
export class ClientFiles implements ClientSource {
  readonly #folder: string;
  readonly #built: Readonly<Record<string, unknown>>;
  readonly #packed = new Map<string, Buffer>();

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
    const name = path === '' ? 'index.html' : decodeName(path);
    const file = join(this.#folder, name);
    const bytes = file.startsWith(this.#folder) ? await readFile(file).catch(() => undefined) : undefined;
    if (!bytes) {
      response.writeHead(404, { 'content-type': 'text/plain', 'cache-control': 'no-store' }).end('Not found');
      return;
    }
    const isStartPage = name === 'index.html';
    const content = isStartPage ? Buffer.from(startPage(bytes.toString())) : bytes;
    const type = types[extname(name)] ?? 'application/octet-stream';
    const headers: OutgoingHttpHeaders = {
      'content-type': type,
      'cache-control': 'no-store',
      'x-content-type-options': 'nosniff',
      'content-security-policy': policyFor(request),
      vary: 'accept-encoding',
    };
    const isBuilt = Object.hasOwn(this.#built, name);
    if (isBuilt) headers['cache-control'] = 'public, max-age=31536000, immutable';
    else if (!isStartPage) {
      headers['cache-control'] = 'no-cache';
      headers.etag = `W/"${createHash('sha1').update(content).digest('base64url')}"`;
      if (request.headers['if-none-match'] === headers.etag) {
        response.writeHead(304, headers).end();
        return;
      }
    }
    const encoding = chooseEncoding(type, content.length, request.headers['accept-encoding']);
    const packed = isBuilt ? await this.#packOnce(name, content, encoding) : await packers[encoding](content);
    if (encoding !== 'identity') headers['content-encoding'] = encoding;
    headers['content-length'] = packed.length;
    response.writeHead(200, headers).end(request.method === 'HEAD' ? undefined : packed);
  }

  /** A file has one name in the list, and many addresses: only the name may take up memory. */
  async #packOnce(name: string, content: Buffer, encoding: Encoding): Promise<Buffer> {
    const key = `${encoding} ${name}`;
    const packed = this.#packed.get(key) ?? (await packers[encoding](content));
    this.#packed.set(key, packed);
    return packed;
  }
}

/**
 * Only the app's own code runs in its pages. The path matters: what the host relays has this origin too, and
 * some of it comes from other users.
 */
function policyFor(request: IncomingMessage): string {
  const scripts = `script-src ${addressOf(request)?.origin}/client/assets/ 'wasm-unsafe-eval'`;
  return `${scripts}; object-src 'none'; base-uri 'none'; frame-ancestors 'none'`;
}

function decodeName(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}

function chooseEncoding(type: string, length: number, accepted: unknown): Encoding {
  if (length < 1024 || !/text|json|svg|wasm/.test(type)) return 'identity';
  return acceptedEncoding(accepted);
}
