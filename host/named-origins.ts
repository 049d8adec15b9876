import type { IncomingMessage } from 'node:http';
import { Transform, type TransformCallback } from 'node:stream';
import { brotliDecompressSync, gunzipSync } from 'node:zlib';
import { asJsonMap, decodeJson, type JsonObject } from '../src/values/json.ts';
import { isNear } from './near-addresses.ts';
import type { ServiceOrigins } from './service-origins.ts';

const maxRead = 512 * 1024;
const bootstrapPath = /^\/api\/app\/v1\/bootstrap(\?|$)/;

/**
 * The service names further origins in two replies: where media lie, when the app starts, and where a file
 * goes, in an upload ticket. This reads along; the reply's end passes only when the origins are allowed.
 */
export function readNamedOrigins(
  origins: ServiceOrigins,
  asked: { readonly method: string; readonly path: string },
  reply: IncomingMessage,
): Transform | undefined {
  const isBootstrap = asked.method === 'GET' && bootstrapPath.test(asked.path);
  const isJson = reply.headers['content-type']?.includes('json') ?? false;
  if (!isJson || (!isBootstrap && asked.method !== 'POST')) return undefined;
  const isFromAfar = !isNear(reply.socket.remoteAddress ?? '');
  return new ReadAlong((bytes) => {
    const value = asJsonMap(decodeJson(unpack(bytes, reply.headers['content-encoding'])));
    const named = isBootstrap ? value.media_origins : [uploadAddress(value)];
    if (Array.isArray(named)) for (const address of named) origins.allow(address, isFromAfar);
  });
}

/** A ticket is known by its shape: the service may have moved its path. */
const uploadAddress = ({ token, upload }: JsonObject): unknown =>
  typeof token === 'string' ? asJsonMap(upload).url : undefined;

/** Nothing when the bytes are not what they are said to be. */
function unpack(bytes: Buffer, encoding: string | undefined): Buffer {
  const limit = { maxOutputLength: 4 * maxRead };
  try {
    if (encoding === 'gzip') return gunzipSync(bytes, limit);
    return encoding === 'br' ? brotliDecompressSync(bytes, limit) : bytes;
  } catch {
    return Buffer.alloc(0);
  }
}

/** Passes everything on, the last piece only after the whole has been read. */
class ReadAlong extends Transform {
  readonly #read: (bytes: Buffer) => void;
  readonly #pieces: Buffer[] = [];
  #length = 0;
  #held: Buffer | undefined;

  constructor(read: (bytes: Buffer) => void) {
    super();
    this.#read = read;
  }

  override _transform(piece: Buffer, _encoding: string, done: TransformCallback): void {
    this.#length += piece.length;
    if (this.#length <= maxRead) this.#pieces.push(piece);
    if (this.#held) this.push(this.#held);
    this.#held = piece;
    done();
  }

  override _flush(done: TransformCallback): void {
    if (this.#length <= maxRead) this.#read(Buffer.concat(this.#pieces));
    done(null, this.#held);
  }
}
