import type { Clock, ServiceAddress } from '../platform/dependencies.ts';
import { parseUrl } from '../platform/parse-url.ts';
import { hasForbiddenCharacter, validateInAppPath } from './in-app-path.ts';

const windowMs = 600_000;
const maxLinkLength = 4096;

/**
 * The service's two hosts. When the www host cannot be reached, a window of ten minutes opens in which
 * new requests go to the bare domain. Ask for `apiBaseUri` anew for every request; never keep it.
 */
export class ServiceHosts {
  readonly #address: ServiceAddress;
  readonly #clock: Clock;
  #until = 0;
  /** Further origins that links may point to, as the service names them at start. */
  mediaOrigins: readonly string[] = [];

  constructor(address: ServiceAddress, clock: Clock) {
    this.#address = address;
    this.#clock = clock;
  }

  get isFallbackActive(): boolean {
    return this.#clock.elapsed() < this.#until;
  }

  /** Opens or extends the window. */
  activateFallback(): void {
    this.#until = this.#clock.elapsed() + windowMs;
  }

  get apiBaseUri(): URL {
    const { primary, alternate } = this.#address;
    return alternate && this.isFallbackActive ? alternate : primary;
  }

  /** The path is set, not resolved, so that it can never name another host. */
  apiUri(path: string, query: Readonly<Record<string, string>> = {}): URL {
    const url = new URL(this.apiBaseUri);
    const [pathname, ...search] = path.split('?');
    url.pathname = pathname ?? '/';
    url.search = search.join('?');
    for (const [name, value] of Object.entries(query)) url.searchParams.append(name, value);
    return url;
  }

  isOnPrimaryHost(url: URL): boolean {
    return this.#address.alternate !== undefined && url.host === this.#address.primary.host;
  }

  /** The same address on the bare domain, when it is on the www host. */
  preferFallbackHost(url: URL): URL {
    if (!this.#address.alternate || !this.isOnPrimaryHost(url)) return url;
    const moved = new URL(url);
    moved.host = this.#address.alternate.host;
    return moved;
  }

  /** Whether the session's token may go to this address. */
  isServiceUrl(url: URL): boolean {
    const base = this.apiBaseUri;
    return (
      url.protocol === base.protocol &&
      url.port === base.port &&
      !url.username &&
      !url.password &&
      this.isOwnHost(url)
    );
  }

  isOwnHost(url: URL): boolean {
    return url.hostname.replace(/^www\./, '') === this.apiBaseUri.hostname.replace(/^www\./, '');
  }

  /** A link to the service as it is given to other people: whole, on the bare domain. Other texts stay. */
  canonicalSiteUrl(link: string): string {
    const text = link.trim();
    const url = parseUrl(text, text.startsWith('/') ? this.apiBaseUri : undefined);
    if (!url || !/^https?:$/.test(url.protocol) || !this.isOwnHost(url)) return link;
    url.hostname = url.hostname.replace(/^www\./, '');
    return url.href;
  }

  /** A link from the service's data, when it leads to the service or to an origin that it has named. */
  parseTrustedUrl(link: string): URL | undefined {
    return this.parseHttpsUrlForHosts(link, this.mediaOrigins);
  }

  /** The same with these origins. Without any, only links to the service pass. */
  parseHttpsUrlForHosts(link: string, origins: readonly string[]): URL | undefined {
    const text = link.trim();
    if (!text || text.length > maxLinkLength) return undefined;
    const path = validateInAppPath(text);
    if (path) {
      const [beforeHash, ...hash] = path.split('#');
      const url = this.apiUri(beforeHash ?? '/');
      if (hash.length > 0) url.hash = hash.join('#');
      return url;
    }
    // The parser forgives much that must not pass: "https:host", "https:///host", user info.
    if (hasForbiddenCharacter(text) || !/^https:\/\/[^/?#@]+([/?#]|$)/i.test(text)) return undefined;
    const url = parseUrl(text);
    return url && this.#isAllowedHttpsUri(url, origins) ? url : undefined;
  }

  #isAllowedHttpsUri(url: URL, origins: readonly string[]): boolean {
    if (this.isOwnHost(url) && url.port === this.apiBaseUri.port) return true;
    return origins.some((entry) => {
      const origin = parseUrl(entry.trim());
      const isBare = origin?.protocol === 'https:' && `${origin.origin}/` === origin.href;
      return isBare && origin.host === url.host;
    });
  }
}
