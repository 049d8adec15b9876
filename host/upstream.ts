import http, { type ClientRequest, type IncomingMessage, type RequestOptions } from 'node:http';
import https from 'node:https';
import { type Readable, Writable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import type { TransportFaultKind } from '../src/platform/http-client.ts';
import { Complaints } from './complaints.ts';
import { isNear, lookUpAfar, NearAddress } from './near-addresses.ts';
import type { Destination } from './service-origins.ts';

/** Why a request got no whole reply; `kind` tells what failed. */
export class UpstreamFault extends Error {
  readonly kind: TransportFaultKind;
  constructor(kind: TransportFaultKind, message: string) {
    super(message);
    this.kind = kind;
  }
}

/** The whole body of a reply. */
export async function readWhole(body: Readable): Promise<Buffer> {
  try {
    return await buffer(body);
  } catch (error) {
    throw new UpstreamFault('socket', String(error));
  }
}

export interface UpstreamRequest {
  readonly method: string;
  readonly destination: Destination;
  /** Path and query, as they stand in the address. */
  readonly path: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body?: Readable;
  readonly signal: AbortSignal;
  /** Gets the number of bytes of the body that the system has taken for sending. */
  readonly onBytesTaken?: (taken: number) => void;
}

const idleSocketMs = 30_000;

/** Sends requests to the service over connections that are kept for the next ones. */
export class Upstream {
  readonly #connectMs: number;
  readonly #agents;
  readonly #complaints = new Complaints();
  #isClosed = false;

  constructor({ connectMs = 30_000, ca }: { connectMs?: number; ca?: string } = {}) {
    this.#connectMs = connectMs;
    // If a server has several addresses, Node tries the next one after 250 ms by default: too soon for
    // distant servers.
    const options = { keepAlive: true, timeout: idleSocketMs, autoSelectFamilyAttemptTimeout: 2000 };
    this.#agents = { open: new http.Agent(options), secure: new https.Agent({ ...options, ca }) };
  }

  /** Resolves when the head of the reply is there. */
  async send(request: UpstreamRequest): Promise<IncomingMessage> {
    const { hostname, isAfar } = request.destination;
    // `lookUpAfar` checks only names: for an IP address there is no lookup.
    if (isAfar && isNear(hostname)) throw new UpstreamFault('client', new NearAddress(hostname).message);
    const isRepeatable = /^(GET|HEAD)$/.test(request.method) && !request.body;
    for (;;) {
      try {
        return await this.#sendOnce(request);
      } catch (error) {
        // The server has just closed an idle connection that was kept for reuse. Each try uses up one of
        // those, so the last try opens a new connection.
        if (error instanceof StaleConnection && isRepeatable) continue;
        if (error instanceof UpstreamFault) this.#complain(error, request.destination.host);
        throw error;
      }
    }
  }

  #sendOnce(request: UpstreamRequest): Promise<IncomingMessage> {
    const { destination, signal, body } = request;
    const headers: Record<string, string> = { ...request.headers, host: destination.host };
    // With a length but no body, the server would take the next request on this connection for the body.
    if (!body) delete headers['content-length'];
    const options: RequestOptions = {
      method: request.method,
      host: destination.hostname,
      port: destination.port,
      path: request.path,
      headers,
      lookup: destination.isAfar ? lookUpAfar : undefined,
      agent: destination.isSecure ? this.#agents.secure : this.#agents.open,
      maxHeaderSize: 128 * 1024,
    };
    return new Promise((resolve, reject) => {
      const outgoing = destination.isSecure ? https.request(options) : http.request(options);
      const isShakingHands = this.#watchConnecting(outgoing, destination.isSecure);
      const abort = () => outgoing.destroy();
      if (signal.aborted) abort();
      signal.addEventListener('abort', abort, { once: true });
      outgoing.on('close', () => {
        signal.removeEventListener('abort', abort);
        // Has no effect after a reply or an error. Neither comes when a server switches protocols unasked.
        reject(new UpstreamFault('socket', 'the connection ended without a reply'));
      });
      outgoing.on('response', (reply) => {
        // Whoever reads the reply handles its errors. One that comes after that must not end the host.
        reply.on('error', () => {});
        if (reply.statusCode === 101) outgoing.destroy();
        else resolve(reply);
      });
      outgoing.on('error', (error) => {
        reject(
          describe(error, {
            isAborted: signal.aborted,
            isShakingHands: isShakingHands(),
            wasReused: outgoing.reusedSocket,
          }),
        );
      });
      if (body) sendBody(body, outgoing, request.onBytesTaken);
      else outgoing.end();
    });
  }

  /** Ends a connection attempt that takes too long, and tells whether the TLS handshake is under way. */
  #watchConnecting(outgoing: ClientRequest, isSecure: boolean): () => boolean {
    let isShakingHands = false;
    outgoing.on('socket', (socket) => {
      if (outgoing.reusedSocket) return;
      const tooLong = Object.assign(new Error('connecting took too long'), { code: 'ETIMEDOUT' });
      const timer = setTimeout(() => outgoing.destroy(tooLong), this.#connectMs);
      const stopTimer = () => clearTimeout(timer);
      socket.once('connect', () => {
        isShakingHands = isSecure;
        if (!isSecure) stopTimer();
      });
      socket.once('secureConnect', () => {
        isShakingHands = false;
        stopTimer();
      });
      socket.once('close', stopTimer);
    });
    return () => isShakingHands;
  }

  /** Logs faults of the network, but no aborted requests and none that the app may not make. */
  #complain({ kind, message }: UpstreamFault, name: string): void {
    if (this.#isClosed || kind === 'aborted' || kind === 'client') return;
    this.#complaints.tell(kind, `Could not reach ${name} (${kind}): ${message}`);
  }

  close(): void {
    this.#isClosed = true;
    this.#agents.open.destroy();
    this.#agents.secure.destroy();
  }
}

class StaleConnection extends UpstreamFault {}

interface Circumstances {
  readonly isAborted: boolean;
  readonly isShakingHands: boolean;
  readonly wasReused: boolean;
}

function describe(error: NodeJS.ErrnoException, at: Circumstances): UpstreamFault {
  if (at.isAborted) return new UpstreamFault('aborted', 'the request was aborted');
  if (error instanceof NearAddress) return new UpstreamFault('client', error.message);
  if (error.code === 'ETIMEDOUT') return new UpstreamFault('timeout', error.message);
  if (error.syscall === 'getaddrinfo') return new UpstreamFault('lookup', error.message);
  if (at.isShakingHands) return new UpstreamFault('tls', error.message);
  const isStale = at.wasReused && (error.code === 'ECONNRESET' || error.code === 'EPIPE');
  return isStale ? new StaleConnection('socket', error.message) : new UpstreamFault('socket', error.message);
}

/** Passes the body on as fast as the server takes it, and counts what the server's socket has taken. */
function sendBody(body: Readable, outgoing: ClientRequest, onBytesTaken?: (taken: number) => void): void {
  let taken = 0;
  const counted = new Writable({
    write(chunk: Buffer, _encoding, done) {
      outgoing.write(chunk, (error) => {
        if (error) return done(error);
        taken += chunk.length;
        onBytesTaken?.(taken);
        done();
      });
    },
    final(done) {
      outgoing.end(done);
    },
  });
  // The service may answer or hang up before it has read the whole body. The browser still has to send the
  // rest somewhere.
  const letGo = () => {
    body.unpipe(counted);
    body.resume();
  };
  counted.on('error', letGo);
  outgoing.on('error', letGo);
  outgoing.on('close', letGo);
  body.on('error', () => outgoing.destroy());
  body.pipe(counted);
}
