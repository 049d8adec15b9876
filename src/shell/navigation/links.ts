import { parseUrl } from '../../platform/parse-url.ts';

/** An in-app link, taken apart. */
export interface RouteLink {
  /** As it was opened, with query and fragment. */
  readonly text: string;
  /** Without one "/" at its end. */
  readonly path: string;
  readonly segments: readonly string[];
  readonly query: URLSearchParams;
  readonly fragment: string;
}

// Links are paths of the service; which host they are on plays no part here.
const anyHost = 'https://app.invalid';

export function parseRouteLink(text: string): RouteLink {
  const url = parseUrl(text, anyHost) ?? new URL(anyHost);
  const path = url.pathname.length > 1 ? url.pathname.replace(/\/$/, '') : '/';
  return {
    text,
    path,
    segments: path.split('/').filter(Boolean),
    query: url.searchParams,
    fragment: url.hash.slice(1),
  };
}

/** The link's path alone: no query, no "/" at its end. */
export const normalizedRoutePath = (text: string): string => parseRouteLink(text).path;

/** What the service may ask of an account before it can go on with anything else. */
export const isAccountStep = (path: string): boolean =>
  ['/register/profile', '/account/consent', '/account/deletion'].includes(normalizedRoutePath(path));

/** The path itself, or anything below it. */
export const isUnder = (path: string, parent: string): boolean =>
  path === parent || path.startsWith(`${parent}/`);
