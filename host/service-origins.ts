/** How the host reaches one origin of the service. */
export interface Destination {
  /** Its public address, such as https://www.tavlo.test. */
  readonly origin: string;
  /** Sent to the server as "Host". */
  readonly host: string;
  readonly isSecure: boolean;
  readonly hostname: string;
  readonly port: number;
  /** Named by a service outside this network: it must not lead to an address inside. */
  readonly isAfar?: boolean;
}

/** Host and port as relay addresses name them: plain http always has its port. */
export const authorityOf = (url: URL) =>
  url.protocol === 'http:' ? `${url.hostname}:${url.port || 80}` : url.host;

/** The service's own two hosts, and the further origins that it names in its replies. Nothing else is reached. */
export class ServiceOrigins {
  readonly primary: URL;
  readonly #own: readonly Destination[];
  readonly #named = new Map<string, Destination>();

  /** With a local port the two hosts are served there, without encryption. */
  constructor(primary: URL, localPort?: number) {
    this.primary = primary;
    this.#own = ownOrigins(primary).map((url) => {
      const destination = destinationOf(url);
      return localPort === undefined
        ? destination
        : { ...destination, isSecure: false, hostname: '127.0.0.1', port: localPort };
    });
  }

  /** Finds an origin by its host and port, as relay addresses name them. */
  find(authority: string): Destination | undefined {
    const wanted = authority.toLowerCase();
    return this.#own.find((destination) => destination.host === wanted) ?? this.#named.get(wanted);
  }

  findUrl(url: URL): Destination | undefined {
    const destination = this.find(authorityOf(url));
    return destination?.origin === url.origin ? destination : undefined;
  }

  isOwn(destination: Destination): boolean {
    return this.#own.includes(destination);
  }

  /** The service's own hosts, the primary one first. */
  get own(): readonly Destination[] {
    return this.#own;
  }

  /** Allows requests to one more origin. A service outside this network can't name one inside. */
  allow(address: unknown, isFromAfar: boolean): void {
    const url = typeof address === 'string' ? URL.parse(address.trim()) : null;
    if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) return;
    this.#named.set(authorityOf(url), { ...destinationOf(url), isAfar: isFromAfar });
  }
}

function destinationOf(url: URL): Destination {
  const isSecure = url.protocol === 'https:';
  return {
    origin: url.origin,
    host: url.host,
    isSecure,
    hostname: url.hostname.replace(/^\[|\]$/g, ''),
    port: Number(url.port) || (isSecure ? 443 : 80),
  };
}

function ownOrigins(primary: URL): URL[] {
  if (!primary.hostname.startsWith('www.')) return [primary];
  const alternate = new URL(primary);
  alternate.hostname = primary.hostname.slice(4);
  return [primary, alternate];
}
