import { type HostSettings, readHostSettings } from './host-settings.ts';
import { parseUrl } from './parse-url.ts';

/** The host's address for a page of the service. Pages that are opened from there have the same `userAgent`. */
export function webPageAddress(url: URL, userAgent?: string): string {
  const query = new URLSearchParams({ url: url.href, ...(userAgent && { agent: userAgent }) });
  return `${readHostSettings().pages}/client/web/open?${query}${url.hash}`;
}

/** Only the host knows the ".test" name of a local service: for others, the host's address takes its place. */
export function linkForOthers(link: string): string {
  const url = parseUrl(link);
  if (!url?.hostname.endsWith('.test')) return link;
  return `${readHostSettings().pages}${url.pathname}${url.search}`;
}

/**
 * The app uses the service's own addresses everywhere. But a page reaches the service only through the host: this
 * gives the host's address for each of them.
 */
export class HostAddresses {
  readonly #relay: URL;

  constructor(settings: Pick<HostSettings, 'relay'>) {
    this.#relay = new URL(settings.relay || location.href);
  }

  /** Where the host passes on requests, pictures and videos. Each `lane` has its own connections. */
  relayed(url: URL, lane?: string): string {
    if (url.protocol !== 'https:' && url.protocol !== 'http:') return url.href;
    // Plain http is told from https by its port.
    const authority = url.protocol === 'http:' && !url.port ? `${url.host}:80` : url.host;
    return `${this.#origin(lane)}/client/relay/${authority}${url.pathname}${url.search}`;
  }

  /** Where the host tells how far an upload has come. */
  uploadCount(id: string): string {
    return `${this.#origin(id)}/client/uploads/${id}`;
  }

  /** Each upload gets a host name of its own: the browser opens only six connections to one name. */
  #origin(lane: string | undefined): string {
    if (!lane || !this.#relay.hostname.endsWith('.localhost')) return this.#relay.origin;
    const own = new URL(this.#relay);
    own.hostname = `${lane}.${own.hostname}`;
    return own.origin;
  }
}
