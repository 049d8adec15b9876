import type { IncomingHttpHeaders, OutgoingHttpHeaders } from 'node:http';
import { pageRequestHeaders, passedReplyHeaders } from './headers.ts';
import { appAddress } from './pages-address.ts';
import type { Destination, ServiceOrigins } from './service-origins.ts';
import { clearingCookies, cookiePrefix, readCookies, toBrowserCookie } from './web-cookies.ts';

/** Redirects to the page whose address at the service stands in `?url=`. */
export const openPagePath = '/client/web/open';

/**
 * Translates between a browser and the service: the browser sees the service's pages under the host's origin,
 * and the service sees a browser under its own. A cookie tells from which of the service's two hosts the
 * pages come.
 */
export class PageMapping {
  /** The address of this host that the browser requested. */
  readonly #here: URL;
  readonly #origins: ServiceOrigins;
  readonly #cookies: string | undefined;
  readonly #form: string | undefined;
  readonly destination: Destination;
  readonly userAgent: string;

  constructor(here: URL, origins: ServiceOrigins, headers: IncomingHttpHeaders) {
    this.#here = here;
    this.#origins = origins;
    this.#cookies = headers.cookie;
    const stored = readCookies(headers.cookie, viewPrefix(here));
    this.#form = stored.get('form');
    const destination = origins.find(stored.get('host') ?? '');
    this.destination = destination && origins.isOwn(destination) ? destination : origins.own[0]!;
    this.userAgent =
      Buffer.from(stored.get('agent') ?? '', 'base64url').toString('latin1') ||
      String(headers['user-agent'] ?? '');
  }

  /** The app's origin, the only one that may show the pages in a frame. */
  get app(): string {
    return appAddress(this.#here).origin;
  }

  get cookiePrefix(): string {
    return cookiePrefix(this.#here.port);
  }

  get formCookie(): string {
    return `${viewPrefix(this.#here)}form`;
  }

  /** The same for a form that the browser sends again by itself, and another one when its user does. */
  sendingId(headers: IncomingHttpHeaders): string | undefined {
    const type = headers['content-type'];
    // It names the mark between the parts, which browsers draw anew each time.
    if (type?.startsWith('multipart/')) return type;
    // Only in the app's frame the page's script has just set the cookie.
    return headers['sec-fetch-dest'] === 'iframe' ? this.#form : undefined;
  }

  requestHeaders(headers: IncomingHttpHeaders): Record<string, string> {
    const sent = pageRequestHeaders(headers);
    sent['user-agent'] = this.userAgent;
    const cookies = [...readCookies(this.#cookies, this.cookiePrefix)].map((cookie) => cookie.join('='));
    if (cookies.length > 0) sent.cookie = cookies.join('; ');
    if (headers.origin) sent.origin = this.#toService(headers.origin);
    if (sent['sec-fetch-dest'] === 'iframe') sent['sec-fetch-dest'] = 'document';
    // The service doesn't know the app's address: it gets no referer then.
    const isFromApp = headers.referer?.startsWith(`${this.app}/`);
    if (headers.referer && !isFromApp) sent.referer = this.#toService(headers.referer);
    return sent;
  }

  replyHeaders(headers: IncomingHttpHeaders): OutgoingHttpHeaders {
    const isSecure = this.#here.protocol === 'https:';
    const cookies = (headers['set-cookie'] ?? []).map((one) =>
      toBrowserCookie(one, this.cookiePrefix, isSecure),
    );
    // Passed on, this header would delete the cookies of all programs on localhost, not just the service's.
    if (/"(cookies|\*)"/.test(String(headers['clear-site-data'] ?? '')))
      cookies.push(...this.clearingCookies());
    const passed: OutgoingHttpHeaders = passedReplyHeaders(headers);
    if (cookies.length > 0) passed['set-cookie'] = cookies;
    return passed;
  }

  clearingCookies(): string[] {
    return clearingCookies(this.#cookies, this.cookiePrefix);
  }

  /** Where a redirect of the service has to send this browser, and whether that leaves the service. */
  redirect(location: string, path: string): { readonly address: string; readonly leaves: boolean } {
    // A relative address is relative to the service, not to this host.
    const url = URL.parse(location, this.destination.origin + path);
    const destination = url ? this.#origins.findUrl(url) : undefined;
    if (!url || !destination || !this.#origins.isOwn(destination))
      return { address: url?.href ?? location, leaves: true };
    const isHere = destination === this.destination;
    const address = isHere ? localPath(url) : `${openPagePath}?url=${encodeURIComponent(url.href)}`;
    return { address, leaves: false };
  }

  #toService(address: string): string {
    const url = URL.parse(address);
    return url?.origin === this.#here.origin
      ? this.destination.origin + address.slice(url.origin.length)
      : address;
  }
}

/** A redirect to a path with two slashes at its start would lead to another host. */
export const localPath = (url: URL) => url.pathname.replace(/^\/+/, '/') + url.search + url.hash;

const viewPrefix = (here: URL) => `tavlo-view${here.port}.`;

/** Sets which host the browser's next pages come from, and what they see as its user agent. */
export function viewCookies(here: URL, destination: Destination, userAgent: string | null): string[] {
  const attributes = 'Path=/; HttpOnly; SameSite=Lax';
  const cookies = [`${viewPrefix(here)}host=${destination.host}; ${attributes}`];
  if (userAgent)
    cookies.push(
      `${viewPrefix(here)}agent=${Buffer.from(userAgent, 'latin1').toString('base64url')}; ${attributes}`,
    );
  return cookies;
}
