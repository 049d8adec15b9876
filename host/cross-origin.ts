import type { IncomingMessage, ServerResponse } from 'node:http';
import { appOrigin, isApiName } from './known-names.ts';
import { appAddress } from './pages-address.ts';

/** Between the answer that sends a browser on and what it then asks for lies no more than this. */
const onTheWayMs = 10_000;

/**
 * Where the host itself has just sent browsers. Firefox takes every redirect on a name without a domain, such as
 * localhost, for one from another site.
 */
export class SentOn {
  readonly #addresses = new Map<string, number>();

  add(address: string): void {
    const now = Date.now();
    for (const [other, sentAt] of this.#addresses) {
      if (now - sentAt > onTheWayMs) this.#addresses.delete(other);
    }
    this.#addresses.set(address.split('#')[0]!, now);
  }

  /** Each time that it was sent there lets one request in. */
  take(address = ''): boolean {
    const sentAt = this.#addresses.get(address);
    this.#addresses.delete(address);
    return sentAt !== undefined && Date.now() - sentAt <= onTheWayMs;
  }
}

/**
 * A page of another site, or of another program on this machine, makes the browser ask for one of the
 * service's web pages. The app has an origin beside theirs. Another site may have sent the browser on, and
 * then the page that it came from says nothing.
 */
export function isForeignRequest(pages: URL, { headers, url }: IncomingMessage, sentOn: SentOn): boolean {
  const site = headers['sec-fetch-site'];
  const isSentOn = sentOn.take(url);
  // What a page has fetched ahead of a visit passes for the user's own wish, and a web socket tells no site.
  if ((site === 'none' && headers['sec-purpose']) || headers.upgrade === 'websocket') return true;
  const isFromApp = headers.referer?.startsWith(appAddress(pages).href) ?? false;
  return (site === 'cross-site' && !isSentOn) || (site === 'same-site' && !isFromApp);
}

/** Lets the app's own page in, from its origin alone. False when the request is answered with this. */
export function admitApp(address: URL, request: IncomingMessage, response: ServerResponse): boolean {
  const isOtherName = isApiName(address.hostname);
  const expected = isOtherName ? appOrigin(address) : address.origin;
  const { origin } = request.headers;
  if (origin !== undefined && origin !== expected) {
    response.writeHead(403, { 'content-type': 'text/plain' }).end('Foreign origin');
    return false;
  }
  if (!isOtherName) return true;
  response.setHeader('access-control-allow-origin', expected);
  response.setHeader('access-control-expose-headers', '*');
  if (request.method !== 'OPTIONS' || !request.headers['access-control-request-method']) return true;
  response.writeHead(204, {
    'access-control-allow-methods': String(request.headers['access-control-request-method']),
    'access-control-allow-headers': String(request.headers['access-control-request-headers'] ?? ''),
    'access-control-max-age': '7200',
    vary: 'access-control-request-headers, access-control-request-method',
  });
  response.end();
  return false;
}
