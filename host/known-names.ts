import { X509Certificate } from 'node:crypto';
import { isIP } from 'node:net';

/** The app's own requests go to names under this one, beside those of its page: see `relayAddress`. */
const apiName = 'api.localhost';

/**
 * The names under which the host answers. A foreign name that someone points at this machine would let
 * a foreign page read everything here; a bare address cannot be pointed elsewhere.
 */
export class KnownNames {
  readonly #certified: readonly string[];

  constructor(certificate?: string) {
    this.#certified = certificate ? namesOf(new X509Certificate(certificate)) : [];
  }

  has(name: string): boolean {
    if (isIP(name.replace(/^\[|\]$/g, '')) || name === 'localhost' || isApiName(name)) return true;
    const parent = name.replace(/^[^.]+/, '*');
    return this.#certified.some((certified) => certified === name || certified === parent);
  }
}

export const namesOf = ({ subjectAltName = '' }: X509Certificate): string[] =>
  [...subjectAltName.matchAll(/DNS:([^\s,]+)/g)].map(([, name]) => name!.toLowerCase());

/** Under these names the host relays, and shows no page. */
export const isApiName = (name: string) => name === apiName || name.endsWith(`.${apiName}`);

/**
 * A browser opens six connections to an origin, so that a slow web page would hold up the app: on this
 * machine the app's requests go to a name of their own. HTTP/2 needs none, and other machines know none. Nor does
 * Safari, which asks the system for names under localhost.
 */
export const relayAddress = (page: URL, userAgent = '') =>
  page.protocol === 'http:' && page.hostname === 'localhost' && !/\bVersion\/\S+ Safari\//.test(userAgent)
    ? `http://${apiName}:${page.port || 80}`
    : '';

/** The app's own origin, as its requests to the other name give it. */
export const appOrigin = (api: URL) => new URL(`http://localhost:${api.port || 80}`).origin;
