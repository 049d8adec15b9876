import { X509Certificate } from 'node:crypto';
import { isIP } from 'node:net';

/** The app sends its requests to this name and to names below it: see `relayAddress`. */
const apiName = 'api.localhost';

/**
 * The host names that are answered. Otherwise a foreign site could let its own name point to this machine,
 * and read everything here. An IP address can't be misused like that.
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

/** Under these names the host only relays requests, and shows no page. */
export const isApiName = (name: string) => name === apiName || name.endsWith(`.${apiName}`);

/**
 * Over plain http a browser opens only six connections to one name, and four uploads at once want eight: all else
 * would wait as long as a photo takes. So on localhost the app's requests get a name of their own, and each upload
 * another one below it. Other machines can't resolve these names, nor can Safari.
 */
export const relayAddress = (page: URL, userAgent = '') =>
  page.protocol === 'http:' &&
  page.hostname === 'localhost' &&
  !/\b(Version|Mobile)\/\S+ Safari\//.test(userAgent)
    ? `http://${apiName}:${page.port || 80}`
    : '';

/** The origin of the app whose requests go to `api`. */
export const appOrigin = (api: URL) => new URL(`http://localhost:${api.port || 80}`).origin;
