import { hasForbiddenCharacter } from '../../net/in-app-path.ts';
import type { ServiceAddress } from '../../platform/dependencies.ts';

const imageId = /^[0-9A-Za-z_-]{1,40}$/;

/** What may follow the first part of a path, and whether the link says how it was reached. */
const kinds: Readonly<Record<string, { readonly id: RegExp; readonly hasSource?: boolean }>> = {
  u: { id: /^[A-Za-z0-9_-]{1,40}$/, hasSource: true },
  // No i, l, o, 0 or 1: the codes are read aloud and typed.
  c: { id: /^[abcdefghjkmnpqrstuvwxyz23456789]{10}$/, hasSource: true },
  plan: { id: /^[A-Za-z0-9_-]{40,64}$/ },
  artwork: { id: imageId },
};

/** The in-app path of a link that another app handed over; nothing for any other address. */
export function parseIncomingLink(text: string, service: ServiceAddress): string | undefined {
  const link = text.trim();
  // The parser would forgive a port, user info and backslashes.
  const host = /^https:\/\/([^/?#@:]+)(?=[/?#]|$)/i.exec(link)?.[1]?.toLowerCase();
  const isOwn = host === service.primary.hostname || host === service.alternate?.hostname;
  const url = isOwn && link.length <= 512 && !hasForbiddenCharacter(link) ? URL.parse(link) : null;
  if (!url) return undefined;
  const [first = '', second = '', ...rest] = url.pathname.split('/').filter(Boolean);
  if (rest.length > 0) return undefined;
  if (first === 'search' && !second) {
    const image = url.searchParams.get('image') ?? '';
    return imageId.test(image) ? `/search?image=${image}` : '/search';
  }
  const kind = Object.hasOwn(kinds, first) ? kinds[first] : undefined;
  const id = first === 'c' ? second.toLowerCase() : second;
  if (!kind?.id.test(id)) return undefined;
  const source = url.searchParams.get('f') ?? '';
  const query = kind.hasSource ? `?f=${/^(qr|site)$/.test(source) ? source : 'direct'}` : '';
  return `/${first}/${id}${query}`;
}
