import { linkIds, parseSiteLink } from '../../net/site-link.ts';
import type { ServiceAddress } from '../../platform/dependencies.ts';

/** What may follow the first part of a path, and whether the link says how it was reached. */
const kinds: Readonly<Record<string, { readonly id: RegExp; readonly hasSource?: boolean }>> = {
  u: { id: linkIds.username, hasSource: true },
  c: { id: linkIds.cardCode, hasSource: true },
  plan: { id: linkIds.planToken },
  artwork: { id: linkIds.image },
};

/** The in-app path of a link that another app handed over; nothing for any other address. */
export function parseIncomingLink(text: string, service: ServiceAddress): string | undefined {
  const link = parseSiteLink(text, service);
  if (!link) return undefined;
  const [first = '', second = '', ...rest] = link.segments;
  if (rest.length > 0) return undefined;
  if (first === 'search' && !second) {
    const image = link.query.get('image') ?? '';
    return linkIds.image.test(image) ? `/search?image=${image}` : '/search';
  }
  const kind = Object.hasOwn(kinds, first) ? kinds[first] : undefined;
  const id = first === 'c' ? second.toLowerCase() : second;
  if (!kind?.id.test(id)) return undefined;
  const source = link.query.get('f') ?? '';
  const query = kind.hasSource ? `?f=${/^(qr|site)$/.test(source) ? source : 'direct'}` : '';
  return `/${first}/${id}${query}`;
}
