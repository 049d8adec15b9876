import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline, type Readable } from 'node:stream';
import { type Changes, untilClosed, type Way } from './changes.ts';
import { appRequestHeaders, type PlainHeaders, passedReplyHeaders } from './headers.ts';
import { cut, isReading, sendHead } from './listener.ts';
import { readNamedOrigins } from './named-origins.ts';
import type { OriginFinder } from './origin-finder.ts';
import type { Destination, ServiceOrigins } from './service-origins.ts';
import { readWhole, type Upstream, UpstreamFault } from './upstream.ts';

const maxRedirects = 5;
// To these statuses browsers react by themselves: they follow, ask for a password or send again. The app gets
// them in a header.
const actedOnByBrowsers = new Set([301, 302, 303, 307, 308, 407, 408, 421, 425]);

interface Asked {
  readonly method: string;
  readonly destination: Destination;
  readonly path: string;
  readonly headers: PlainHeaders;
  readonly body: Readable | undefined;
}

/** A reply with its whole body, as the browser gets it. */
export interface WholeReply {
  readonly status: number;
  readonly headers: PlainHeaders;
  readonly body: Buffer;
}

export interface RelayOptions {
  readonly origins: ServiceOrigins;
  readonly finder: OriginFinder;
  readonly upstream: Upstream;
  readonly changes: Changes<WholeReply>;
}

/** Passes a request of the app on to the service, `address` being what follows /client/relay/. */
export async function relay(
  options: RelayOptions,
  address: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { origins, changes } = options;
  const id = request.headers['x-host-upload'];
  try {
    if (id) {
      const send = async (way: Way) => {
        const exchanged = await exchange(options, address, request, way);
        return { ...headOf(exchanged.reply), body: await readWhole(bodyOf(origins, exchanged)) };
      };
      const { status, headers, body } = await changes.reply(String(id), request, response, send);
      response.writeHead(status, headers).end(body);
    } else {
      await passOn(origins, await exchange(options, address, request, untilClosed(response)), response);
    }
  } catch (error) {
    if (!(error instanceof UpstreamFault)) throw error;
    tellFault(response, error);
    request.resume();
  }
}

interface Exchange {
  readonly asked: Asked;
  readonly reply: IncomingMessage;
}

/** Resolves when the head of the reply is there. */
async function exchange(
  { finder, upstream }: RelayOptions,
  address: string,
  request: IncomingMessage,
  { signal, onBytesTaken }: Way,
): Promise<Exchange> {
  const asked = await readAsked(finder, address, request);
  // Only what is read comes to its end.
  if (!asked.body) request.resume();
  const send = (one: Asked) => upstream.send({ ...one, signal, onBytesTaken });
  const followsRedirects = request.headers['x-host-redirect'] !== 'manual';
  return followsRedirects ? follow(finder, asked, send) : { asked, reply: await send(asked) };
}

async function readAsked(finder: OriginFinder, address: string, request: IncomingMessage): Promise<Asked> {
  const [, authority = '', rest = ''] = /^([^/?]*)(.*)$/s.exec(address) ?? [];
  const destination = await finder.find(authority);
  if (!destination) throw new UpstreamFault('client', `${authority} is none of the service's origins`);
  const { 'x-host-user-agent': ownAgent, 'user-agent': browserAgent } = request.headers;
  const headers = appRequestHeaders(request.headers);
  headers['user-agent'] = String(ownAgent ?? browserAgent ?? '');
  // Only text gains from compression, and a compressed reply doesn't tell its true length.
  if (!/json|text|xml/.test(headers.accept ?? '')) headers['accept-encoding'] = 'identity';
  else headers['accept-encoding'] = 'gzip, br';
  const hasBody = headers['content-length'] !== '0' && !isReading(request);
  const isSized = 'content-length' in headers || 'transfer-encoding' in request.headers;
  return {
    method: request.method ?? 'GET',
    destination,
    path: rest.startsWith('/') ? rest : `/${rest}`,
    headers,
    body: hasBody && isSized ? request : undefined,
  };
}

/** A request with a body is never sent twice: of its redirects only "see other" is followed. */
async function follow(
  finder: OriginFinder,
  first: Asked,
  send: (asked: Asked) => Promise<IncomingMessage>,
): Promise<Exchange> {
  let asked = first;
  for (let hops = 0; ; hops++) {
    const reply = await send(asked);
    const isPlain = asked.method === 'GET' || asked.method === 'HEAD';
    const status = reply.statusCode ?? 0;
    const isFollowed = status === 303 || (isPlain && [301, 302, 307, 308].includes(status));
    const { location } = reply.headers;
    if (!isFollowed || !location) return { asked, reply };
    reply.resume();
    if (hops === maxRedirects) throw new UpstreamFault('client', 'too many redirects');
    asked = await redirected(finder, asked, location);
  }
}

async function redirected(finder: OriginFinder, asked: Asked, location: string): Promise<Asked> {
  const url = URL.parse(location, asked.destination.origin + asked.path);
  const destination = url ? await finder.findUrl(url) : undefined;
  if (!url || !destination)
    throw new UpstreamFault('client', `redirected to ${location}, which is not allowed`);
  const headers = { ...asked.headers };
  if (destination !== asked.destination) {
    delete headers.authorization;
    delete headers['x-tavlo-appeal-token'];
  }
  for (const name of ['content-length', 'content-type']) delete headers[name];
  const method = asked.method === 'HEAD' ? 'HEAD' : 'GET';
  return { method, destination, path: url.pathname + url.search, headers, body: undefined };
}

/**
 * Resolves when the whole reply has been passed on, or has broken off. Then the browser's connection breaks
 * off too.
 */
function passOn(origins: ServiceOrigins, exchanged: Exchange, response: ServerResponse): Promise<void> {
  const { status, headers } = headOf(exchanged.reply);
  sendHead(response, status, headers);
  return new Promise((resolve) => {
    pipeline(bodyOf(origins, exchanged), response, (error) => {
      if (error) cut(response);
      resolve();
    });
  });
}

function headOf(reply: IncomingMessage): Omit<WholeReply, 'body'> {
  const headers = passedReplyHeaders(reply.headers);
  // Relayed replies have the host's own origin. Opened as a page, they must not run scripts there.
  headers['content-security-policy'] = "default-src 'none'; sandbox";
  headers['x-content-type-options'] = 'nosniff';
  const status = reply.statusCode ?? 502;
  if (!actedOnByBrowsers.has(status)) return { status, headers };
  headers['x-host-status'] = String(status);
  return { status: 200, headers };
}

function bodyOf(origins: ServiceOrigins, { asked, reply }: Exchange): Readable {
  const reader = origins.isOwn(asked.destination) ? readNamedOrigins(origins, asked, reply) : undefined;
  // An error of one ends the other, and whoever reads the body hears of it.
  return reader ? pipeline(reply, reader, () => {}) : reply;
}

function tellFault(response: ServerResponse, fault: UpstreamFault): void {
  const headers = {
    'x-host-fault': fault.kind,
    'content-type': 'text/plain; charset=utf-8',
    'cache-control': 'no-store',
  };
  response.writeHead(502, headers).end(fault.message);
}
