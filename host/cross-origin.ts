import type { IncomingMessage, ServerResponse } from 'node:http';
import { appOrigin, isApiName } from './known-names.ts';
import { appAddress } from './pages-address.ts';

/** The longest time between a redirect and the browser's request for its target. */
const onTheWayMs = 10_000;

/**
 * The addresses to which the host has just redirected browsers. On names without a dot, such as localhost,
 * Firefox marks the request after any redirect as cross-site.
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

  /** Whether the host has just redirected to this address. Each redirect counts for one request. */
  take(address = ''): boolean {
    const sentAt = this.#addresses.get(address);
    this.#addresses.delete(address);
    return sentAt !== undefined && Date.now() - sentAt <= onTheWayMs;
  }
}

/**
 * Whether another site, or another program on this machine, made the browser request this page of the
 * service. The app itself is "same-site", as only its port differs. The referer alone proves nothing: it
 * stays the app's when another site redirects the browser.
 */
export function isForeignRequest(pages: URL, { headers, url }: IncomingMessage, sentOn: SentOn): boolean {
  const site = headers['sec-fetch-site'];
  const isSentOn = sentOn.take(url);
  // A prefetch looks as if the user had typed the address, and a WebSocket request doesn't tell its site.
  if ((site === 'none' && headers['sec-purpose']) || headers.upgrade === 'websocket') return true;
  const isFromApp = headers.referer?.startsWith(appAddress(pages).href) ?? false;
  return (site === 'cross-site' && !isSentOn) || (site === 'same-site' && !isFromApp);
}

/**
 * Refuses requests from other origins than the app's, and answers CORS preflights. False when the request has
 * its reply by that.
 */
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
