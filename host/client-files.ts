import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import { addressOf } from './listener.ts';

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

type Encoding = 'br' | 'gzip' | 'identity';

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

/** Serves the built app. Its hashed files never change, so they are packed once and kept by the browser. */
export class ClientFiles implements ClientSource {
  readonly #folder: string;
  readonly #packed = new Map<string, Promise<Buffer>>();

  constructor(folder: string) {
    this.#folder = normalize(folder + sep);
  }

  async serve(
    path: string,
    request: IncomingMessage,
    response: ServerResponse,
    startPage: (html: string) => string,
  ): Promise<void> {
    const name = path === '' ? 'index.html' : decodeName(path);
    const file = join(this.#folder, name);
    const isStartPage = name === 'index.html';
    const isHashed = /^assets\/.+-[\w-]{8,}\.\w+$/.test(name);
    const bytes = file.startsWith(this.#folder) ? await readFile(file).catch(() => undefined) : undefined;
    if (!bytes) {
      response.writeHead(404, { 'content-type': 'text/plain', 'cache-control': 'no-store' }).end('Not found');
      return;
    }
    const content = isStartPage ? Buffer.from(startPage(bytes.toString())) : bytes;
    const type = types[extname(name)] ?? 'application/octet-stream';
    const encoding = chooseEncoding(type, content.length, String(request.headers['accept-encoding'] ?? ''));
    const packed = isHashed
      ? await this.#packOnce(name, content, encoding)
      : await packers[encoding](content);
    response.writeHead(200, {
      'content-type': type,
      'content-length': packed.length,
      'cache-control': isStartPage
        ? 'no-store'
        : isHashed
          ? 'public, max-age=31536000, immutable'
          : 'no-cache',
      'x-content-type-options': 'nosniff',
      'content-security-policy': policyFor(request),
      vary: 'accept-encoding',
      ...(encoding !== 'identity' && { 'content-encoding': encoding }),
    });
    response.end(request.method === 'HEAD' ? undefined : packed);
  }

  #packOnce(name: string, content: Buffer, encoding: Encoding): Promise<Buffer> {
    const key = `${encoding} ${name}`;
    const packed = this.#packed.get(key) ?? packers[encoding](content);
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

function chooseEncoding(type: string, length: number, accepted: string): Encoding {
  if (length < 1024 || !/text|json|svg|wasm/.test(type)) return 'identity';
  if (/\bbr\b/.test(accepted)) return 'br';
  return /\bgzip\b/.test(accepted) ? 'gzip' : 'identity';
}
