import { type HostSettings, readHostSettings } from './host-settings.ts';
import { parseUrl } from './parse-url.ts';

/** Where the host opens a page of the service. What `userAgent` says holds for further pages too. */
export function webPageAddress(url: URL, userAgent?: string): string {
  const query = new URLSearchParams({ url: url.href, ...(userAgent && { agent: userAgent }) });
  return `${readHostSettings().pages}/client/web/open?${query}${url.hash}`;
}

/** The name of a local service exists for the host alone: others reach it where its web pages are. */
export function linkForOthers(link: string): string {
  const url = parseUrl(link);
  if (!url?.hostname.endsWith('.test')) return link;
  return `${readHostSettings().pages}${url.pathname}${url.search}`;
}

/**
 * The app computes with the service's own addresses alone. This maps them to the host's, through which
 * a page reaches the service.
 */
export class HostAddresses {
  readonly #relay: URL;

  constructor(settings: Pick<HostSettings, 'relay'>) {
    this.#relay = new URL(settings.relay || location.href);
  }

  /** Where requests, pictures and videos at an address of the service are fetched. */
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

  /** Each upload has connections of its own: the browser opens only six to one name. */
  #origin(lane: string | undefined): string {
    if (!lane || !this.#relay.hostname.endsWith('.localhost')) return this.#relay.origin;
    const own = new URL(this.#relay);
    own.hostname = `${lane}.${own.hostname}`;
    return own.origin;
  }
}
