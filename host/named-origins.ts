import type { IncomingMessage } from 'node:http';
import { Transform, type TransformCallback } from 'node:stream';
import { brotliDecompressSync, gunzipSync } from 'node:zlib';
import { asJsonMap, decodeJson, type JsonObject } from '../src/values/json.ts';
import { isNear } from './near-addresses.ts';
import type { ServiceOrigins } from './service-origins.ts';

const maxRead = 512 * 1024;
const bootstrapPath = /^\/api\/app\/v1\/bootstrap(\?|$)/;

/**
 * The service names further origins in two replies: the start-up reply those of its media, an upload ticket
 * the one that takes the file. This reads such a reply on its way, and holds back its end until the app may
 * send requests to these origins.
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

/** An upload ticket is recognised by its fields, as its path may change. */
const uploadAddress = ({ token, upload }: JsonObject): unknown =>
  typeof token === 'string' ? asJsonMap(upload).url : undefined;

/** Empty when the reply can't be decompressed. */
function unpack(bytes: Buffer, encoding: string | undefined): Buffer {
  const limit = { maxOutputLength: 4 * maxRead };
  try {
    if (encoding === 'gzip') return gunzipSync(bytes, limit);
    return encoding === 'br' ? brotliDecompressSync(bytes, limit) : bytes;
  } catch {
    return Buffer.alloc(0);
  }
}

/** Passes a reply on, but its last piece only after `read` has seen the whole. */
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
