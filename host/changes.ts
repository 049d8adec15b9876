import type { IncomingMessage, ServerResponse } from 'node:http';
import { finished } from 'node:stream/promises';
import { UploadCounts } from './upload-counts.ts';
import { UpstreamFault } from './upstream.ts';

/** What a request to the service needs beside itself. */
export interface Way {
  /** Ends the request. */
  readonly signal: AbortSignal;
  readonly onBytesTaken?: (taken: number) => void;
}

/** Ends a request as soon as the browser no longer waits for its reply. */
export function untilClosed(response: ServerResponse): Way {
  const stopped = new AbortController();
  response.on('close', () => stopped.abort());
  return { signal: stopped.signal };
}

interface Change<Reply> {
  /** `undefined` once it isn't to be had any more. */
  reply: Promise<Reply> | undefined;
  /** Where the browser waits for it. */
  waiting?: ServerResponse | undefined;
  /** To be called when the browser has gone. */
  readonly leave: () => void;
}

/** A browser that has lost its connection comes again within this time. If it doesn't, the user has given up. */
const comesAgainMs = 1000;
/** How long replies are kept, how large each may be, and all of them together. */
const keptMs = 10_000;
const largestKept = 256 * 1024;
const mostKept = 64 * 1024 * 1024;

/**
 * The requests that change something, by the ids that the app or a page gives them. When a connection closes
 * before the reply begins, browsers send the request again by themselves, and the app never hears of it: the
 * repeated one gets the reply of the first.
 */
export class Changes<Reply extends { readonly body: Buffer }> {
  readonly #known = new Map<string, Change<Reply>>();
  readonly #uploads: UploadCounts;
  #keptBytes = 0;

  constructor(uploads = new UploadCounts()) {
    this.#uploads = uploads;
  }

  /** `send` passes the request on to the service. */
  async reply(
    id: string,
    request: IncomingMessage,
    response: ServerResponse,
    send: (way: Way) => Promise<Reply>,
  ): Promise<Reply> {
    const earlier = this.#known.get(id);
    const change = earlier ?? this.#begin(id, request, send);
    const { reply } = change;
    change.waiting = response;
    response.on('close', () => {
      if (change.waiting !== response) return;
      change.waiting = undefined;
      change.leave();
    });
    // A reply that overtakes its request may leave a gateway with the rest, and the browser waiting for ever.
    if (earlier) await finished(request.resume()).catch(() => {});
    if (!reply) throw new UpstreamFault('socket', 'the reply was lost');
    return reply;
  }

  #begin(id: string, request: IncomingMessage, send: (way: Way) => Promise<Reply>): Change<Reply> {
    const stopped = new AbortController();
    let keepMs = keptMs;
    const leave = () => {
      if (request.readableEnded) {
        setTimeout(() => change.waiting ?? stopped.abort(), comesAgainMs).unref();
      } else {
        // With half a request the service does nothing. If the browser comes again, it brings the whole.
        keepMs = 0;
        stopped.abort();
      }
    };
    const upload = this.#uploads.begin(id, leave);
    const reply = send({ signal: stopped.signal, onBytesTaken: upload.report });
    const change: Change<Reply> = { reply, leave };
    this.#known.set(id, change);
    const end = (size: number) => {
      upload.end();
      const isKept = size <= largestKept && this.#keptBytes + size <= mostKept;
      if (!isKept) change.reply = undefined;
      const bytes = isKept ? size : 0;
      this.#keptBytes += bytes;
      setTimeout(() => {
        this.#known.delete(id);
        this.#keptBytes -= bytes;
      }, keepMs).unref();
    };
    reply.then(
      ({ body }) => end(body.length),
      () => end(0),
    );
    return change;
  }
}
