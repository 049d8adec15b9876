import http, { type IncomingMessage, type OutgoingHttpHeaders, type ServerResponse } from 'node:http';
import http2, { type Http2ServerResponse } from 'node:http2';
import type { AddressInfo, Socket } from 'node:net';
import type { TLSSocket } from 'node:tls';

export type Handler = (request: IncomingMessage, response: ServerResponse) => void;

export interface Certificate {
  readonly cert: string;
  readonly key: string;
}

export interface ListenerOptions {
  readonly port: number;
  readonly address: string;
  readonly tls?: Certificate | undefined;
  /** The longest wait for the head of a request. */
  readonly headMs?: number;
}

export interface Listener {
  readonly port: number;
  close(): Promise<void>;
}

// Enough for an address of 40 kB and the headers beside it.
const maxHeaderSize = 128 * 1024;

/** Listens for plain HTTP, or for HTTP/2 and HTTP/1.1 over TLS. */
export async function listen(options: ListenerOptions, handler: Handler): Promise<Listener> {
  const { headMs = 60_000 } = options;
  const server = options.tls ? createSecure(options.tls, handler) : createOpen(handler);
  // Only the head of a request has a time limit. An upload may take any time: the app decides when to give it
  // up.
  const limits = { headersTimeout: headMs, connectionsCheckingInterval: headMs / 2, requestTimeout: 0 };
  // Set on the server too: the options of an HTTP/2 server don't limit the HTTP/1.1 requests of proxies.
  Object.assign(server, limits, { timeout: 0, maxHeaderSize });
  const sockets = new Set<Socket>();
  server.on('connection', (socket: Socket) => {
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
  });
  await new Promise<void>((resolve, reject) => {
    server.on('error', (error: NodeJS.ErrnoException) => reject(explain(error, options)));
    server.listen(options.port, options.address, resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        for (const socket of sockets) socket.destroy();
      }),
  };
}

/**
 * Listens at a port and at the next one. Port 0 stands for any free pair: if the next port is taken, it tries
 * again.
 */
export async function listenAtPair(
  options: ListenerOptions,
  handler: Handler,
  nextHandler: Handler,
): Promise<Listener> {
  const first = await listen(options, handler);
  try {
    const next = await listen({ ...options, port: first.port + 1 }, nextHandler);
    return { port: first.port, close: async () => void (await Promise.all([first.close(), next.close()])) };
  } catch (error) {
    await first.close();
    if (options.port !== 0) throw error;
    return listenAtPair(options, handler, nextHandler);
  }
}

const createOpen = (handler: Handler): http.Server =>
  http.createServer({ maxHeaderSize, keepAliveTimeout: 75_000 }, handler);

function createSecure({ cert, key }: Certificate, handler: Handler): http2.Http2SecureServer {
  // With HTTP/2's usual windows of 64 kB, uploads from far away would be slow.
  const settings = { maxHeaderListSize: maxHeaderSize, initialWindowSize: 1024 * 1024 };
  const server = http2.createSecureServer({
    cert,
    key,
    allowHTTP1: true,
    settings,
    maxSendHeaderBlockLength: maxHeaderSize,
  });
  // Requests and replies of HTTP/2 have other types, but all that the host uses is the same.
  server.on('request', handler as unknown as (request: unknown, response: unknown) => void);
  server.on('session', (session) => session.setLocalWindowSize(8 * 1024 * 1024));
  return server;
}

function explain(error: NodeJS.ErrnoException, { port, address }: ListenerOptions): Error {
  if (error.code === 'EADDRINUSE') {
    return new Error(
      `Port ${port} is taken by another program. Stop that one, or choose another port: PORT=${port + 2} npm start
If it is Tavlo itself, the second one needs data of its own too: TAVLO_DATA=.data/second`,
      { cause: error },
    );
  }
  if (error.code === 'EACCES') {
    return new Error(`Port ${port} is not open to this user. Choose one above 1024: PORT=8080 npm start`, {
      cause: error,
    });
  }
  if (error.code === 'EADDRNOTAVAIL') {
    return new Error(`${address} is no address of this machine.`, { cause: error });
  }
  return error;
}

/** Breaks a reply off so that the browser sees a lost connection, not a short body. */
export function cut(response: ServerResponse): void {
  const { stream } = response as unknown as Partial<Http2ServerResponse>;
  if (stream) stream.close(http2.constants.NGHTTP2_INTERNAL_ERROR);
  else response.destroy();
}

/**
 * Sends the head of a reply at once. If the connection ends before it, browsers repeat the request by
 * themselves, even a payment.
 */
export function sendHead(response: ServerResponse, status: number, headers: OutgoingHttpHeaders): void {
  response.writeHead(status, headers);
  response.flushHeaders();
}

/** Whether a request only reads, and so may be repeated. */
export const isReading = ({ method = 'GET' }: IncomingMessage): boolean => /^(GET|HEAD)$/.test(method);

/**
 * Makes the browser report a lost connection. But it would repeat a POST by itself: that gets a reply, which
 * frames refuse to show.
 */
export function loseConnection(request: IncomingMessage, response: ServerResponse): void {
  if (response.headersSent || isReading(request)) {
    cut(response);
    return;
  }
  const headers = { 'x-host-fault': 'socket', 'x-frame-options': 'DENY', 'cache-control': 'no-store' };
  response.writeHead(502, headers).end();
}

/** The address that the browser requested; `undefined` when its host name is invalid. */
export function addressOf(request: IncomingMessage): URL | undefined {
  const isSecure = (request.socket as Partial<TLSSocket>).encrypted === true;
  const authority = request.headers[':authority'] ?? request.headers.host ?? '';
  return URL.parse(`${isSecure ? 'https' : 'http'}://${authority}`) ?? undefined;
}
