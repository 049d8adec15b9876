import type { IncomingMessage } from 'node:http';
import { Transform, type TransformCallback } from 'node:stream';
import { brotliDecompressSync, gunzipSync } from 'node:zlib';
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
  return new ReadAlong((bytes) => {
    const value = parse(bytes, reply.headers['content-encoding']);
    const named = isBootstrap ? value?.media_origins : [uploadAddress(value)];
    if (Array.isArray(named)) for (const address of named) origins.allow(address);
  });
}

type Json = Readonly<Record<string, unknown>> | undefined;

/** A ticket is known by its shape: the service may have moved its path. */
function uploadAddress(value: Json): unknown {
  const upload = value?.upload as Json | null;
  return typeof value?.token === 'string' && typeof upload === 'object' ? upload?.url : undefined;
}

function parse(bytes: Buffer, encoding: string | undefined): Json {
  try {
    const limit = { maxOutputLength: 4 * maxRead };
    if (encoding === 'gzip') bytes = gunzipSync(bytes, limit);
    else if (encoding === 'br') bytes = brotliDecompressSync(bytes, limit);
    const value: unknown = JSON.parse(bytes.toString());
    return typeof value === 'object' && value !== null ? (value as Json) : undefined;
  } catch {
    return undefined;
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
