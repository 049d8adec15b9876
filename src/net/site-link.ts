import type { ServiceAddress } from '../platform/dependencies.ts';
import { parseUrl } from '../platform/parse-url.ts';
import { hasForbiddenCharacter } from './in-app-path.ts';

/** The ids in links that people share. */
export const linkIds = {
  image: /^[0-9A-Za-z_-]{1,40}$/,
  username: /^[A-Za-z0-9_-]{1,40}$/,
  // No i, l, o, 0 or 1: the codes are read aloud and typed.
  cardCode: /^[abcdefghjkmnpqrstuvwxyz23456789]{10}$/,
  planToken: /^[A-Za-z0-9_-]{40,64}$/,
} as const;

export interface SiteLink {
  /** The parts of its path that aren't empty. */
  readonly segments: readonly string[];
  readonly query: URLSearchParams;
}

/** Reads a link to the service's site that comes from outside the app; `undefined` for any other text. */
export function parseSiteLink(text: string, service: ServiceAddress): SiteLink | undefined {
  const link = text.trim();
  // The parser would forgive a port, user info and backslashes.
  const host = /^https:\/\/([^/?#@:]+)(?=[/?#]|$)/i.exec(link)?.[1]?.toLowerCase();
  const isOwn = host === service.primary.hostname || host === service.alternate?.hostname;
  const url = isOwn && link.length <= 512 && !hasForbiddenCharacter(link) ? parseUrl(link) : null;
  return url ? { segments: url.pathname.split('/').filter(Boolean), query: url.searchParams } : undefined;
}
