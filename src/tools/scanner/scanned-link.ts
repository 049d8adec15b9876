import { linkIds, parseSiteLink } from '../../net/site-link.ts';
import type { ServiceAddress } from '../../platform/dependencies.ts';

const number = /^[0-9]{1,12}$/;

/**
 * The links that codes may hold, by the beginning of their path. Each function checks the id that follows and
 * returns it as the app's own paths have it.
 */
const kinds: Readonly<Record<string, (id: string) => string | undefined>> = {
  '/c': (id) => (linkIds.cardCode.test(id.toLowerCase()) ? `${id.toLowerCase()}?f=qr` : undefined),
  '/u': (id) => (linkIds.username.test(id) ? `${id}?f=qr` : undefined),
  '/style': (id) =>
    /^TV-[0-9A-HJKMNP-TV-Z]{4}-[0-9A-HJKMNP-TV-Z]{4}$/.test(id.toUpperCase()) ? id.toUpperCase() : undefined,
  '/artwork': (id) => (linkIds.image.test(id) ? id : undefined),
  '/profile': (id) => (number.test(id) ? id : undefined),
  '/plan': (id) => (linkIds.planToken.test(id) ? id : undefined),
  '/mini-apps/reference-queues': (id) => (number.test(id) ? id : undefined),
};

/** The in-app path that a scanned code leads to; nothing for whatever is not the service's own. */
export function scannedLinkToAppRoute(text: string, service: ServiceAddress): string | undefined {
  const link = parseSiteLink(text, service);
  if (!link) return undefined;
  const { segments, query } = link;
  const image = query.get('image') ?? '';
  if (segments.length === 1 && segments[0] === 'search')
    return linkIds.image.test(image) ? `/search?image=${image}` : undefined;
  const path = `/${segments.slice(0, -1).join('/')}`;
  const id = Object.hasOwn(kinds, path) ? kinds[path]?.(segments.at(-1) ?? '') : undefined;
  return id && `${path}/${id}`;
}
