import type { RouteLink } from './links.ts';

/** The native screens that take the web page's place in the shell. */
export type NativeRoot =
  | 'home'
  | 'search'
  | 'articles'
  | 'article'
  | 'following'
  | 'ranking'
  | 'profile'
  | 'library'
  | 'moderation'
  | 'miniApps'
  | 'queues'
  | 'queue'
  | 'queuePicker'
  | 'plan'
  | 'planShare'
  | 'bookings'
  | 'bookingsArchived'
  | 'bookingEvent'
  | 'bookingEventForm'
  | 'bookingOrder'
  | 'bookingPrices'
  | 'bookingMoney'
  | 'bookingCalendar'
  | 'bookingTasks'
  | 'availability'
  | 'publish'
  | 'shootingTools'
  | 'photoCalendar'
  | 'billing';

/** The native pages that a link opens over the shell. */
export type NativePage =
  | 'artwork'
  /** One of several: the account's own table knows which. */
  | 'account'
  | 'cardHome'
  | 'card'
  | 'cardStyle'
  | 'photoAlerts'
  | 'photoAlertSubscriptions'
  | 'photoAlert';

type PathRule<Name> = readonly [path: string | RegExp, name: Name];

function findByPath<Name>(rules: readonly PathRule<Name>[], path: string): Name | undefined {
  return rules.find(([rule]) => (typeof rule === 'string' ? rule === path : rule.test(path)))?.[1];
}

const bookingRules: readonly PathRule<NativeRoot>[] = [
  ['/mini-apps/bookings', 'bookingCalendar'],
  ['/mini-apps/bookings/calendar', 'bookingCalendar'],
  ['/mini-apps/bookings/tasks', 'bookingTasks'],
  ['/mini-apps/bookings/events', 'bookings'],
  ['/mini-apps/bookings/archived', 'bookingsArchived'],
  ['/mini-apps/bookings/prices', 'bookingPrices'],
  ['/mini-apps/bookings/money', 'bookingMoney'],
  ['/mini-apps/bookings/availability', 'availability'],
  ['/mini-apps/bookings/new', 'bookingOrder'],
  ['/mini-apps/bookings/events/new', 'bookingEventForm'],
  [/^\/mini-apps\/bookings\/\d+$/, 'bookingOrder'],
  [/^\/mini-apps\/bookings\/events\/\d+$/, 'bookingEvent'],
  [/^\/mini-apps\/bookings\/events\/\d+\/edit$/, 'bookingEventForm'],
];

const miniAppRules: readonly PathRule<NativeRoot>[] = [
  ['/mini-apps', 'miniApps'],
  ['/mini-apps/reference-queues', 'queues'],
  [/^\/mini-apps\/reference-queues\/\d+$/, 'queue'],
  [/^\/mini-apps\/reference-queues\/\d+\/add\/(search|favorites|works)$/, 'queuePicker'],
  [/^\/mini-apps\/reference-queues\/\d+\/plan$/, 'plan'],
  [/^\/plan\/[A-Za-z0-9_-]{8,128}$/, 'planShare'],
  ['/mini-apps/publish', 'publish'],
  ['/mini-apps/publish/edit', 'publish'],
  ['/mini-apps/publish/compose', 'publish'],
  ['/mini-apps/shooting-tools', 'shootingTools'],
];

export const bookingScreenForPath = (path: string) => findByPath(bookingRules, path);
export const miniAppScreenForPath = (path: string) => findByPath(miniAppRules, path);

const homeRules: readonly PathRule<NativeRoot>[] = [
  ['/', 'home'],
  ['/articles', 'articles'],
  [/^\/articles\/\d+$/, 'article'],
  ['/following', 'following'],
  ['/ranking', 'ranking'],
];

const profileRules: readonly PathRule<NativeRoot>[] = [
  [/^\/profile(\/\d+)?$/, 'profile'],
  ['/favorites', 'profile'],
  ['/history', 'profile'],
  ['/account/moderation', 'moderation'],
];

/** Each area with what its switch opens. Where several match, the last one counts. */
const areas: readonly (readonly [area: string, find: (link: RouteLink) => NativeRoot | undefined])[] = [
  ['home', ({ path }) => findByPath(homeRules, path)],
  ['search', ({ path, query }) => (path === '/search' && !query.get('place') ? 'search' : undefined)],
  ['profile', ({ path }) => findByPath(profileRules, path)],
  ['library', ({ path }) => (path === '/library' ? 'library' : undefined)],
  ['miniapps', ({ path }) => miniAppScreenForPath(path)],
  ['bookings', ({ path }) => bookingScreenForPath(path)],
  [
    'billing',
    ({ path }) =>
      /^\/billing(\/(account|membership|vip|topup|history))?$/.test(path) ? 'billing' : undefined,
  ],
  [
    'photo_calendar',
    ({ path }) => (/^\/mini-apps\/(photo-calendar|shooting-tools)$/.test(path) ? 'photoCalendar' : undefined),
  ],
];

/** What there is in this app, and what the service has switched on. */
export interface NativeFeatures {
  isOn(area: string): boolean;
  has(screen: NativeRoot | NativePage): boolean;
}

/** The native screen of a link; without one the service's web page shows. */
export function nativeRootForLink(link: RouteLink, features: NativeFeatures): NativeRoot | undefined {
  return areas
    .filter(([area]) => features.isOn(area))
    .map(([, find]) => find(link))
    .findLast((root) => root && features.has(root));
}

const artworkId = /^\/artwork\/([0-9A-Za-z_-]{1,40})$/;

/** The work that a link is about. */
export function artworkIdOf({ path, query }: RouteLink): string | undefined {
  const isList = path === '/' || path === '/search';
  return artworkId.exec(path)?.[1] ?? ((isList && query.get('image')) || undefined);
}

const cardRules: readonly PathRule<NativePage>[] = [
  ['/creator/home', 'cardHome'],
  [/^\/u\/[^/]{1,64}$/, 'card'],
  [/^\/c\/[^/]{1,32}$/, 'card'],
];

/** Views of a card that only the service's page has. */
const webCardViews = new Set(['preview', 'editor', 'intro', 'embed', 'permission_edit']);

const styleRules: readonly PathRule<NativePage>[] = [
  [/^\/style\/[^/]{1,40}$/, 'cardStyle'],
  ['/creator/edit', 'cardStyle'],
];

const alertRules: readonly PathRule<NativePage>[] = [
  ['/mini-apps/photo-calendar/alerts', 'photoAlerts'],
  ['/mini-apps/photo-calendar/alerts/subscriptions', 'photoAlertSubscriptions'],
  [/^\/mini-apps\/photo-calendar\/alerts\/\d+$/, 'photoAlert'],
];

const pageAreas: readonly (readonly [area: string, find: (link: RouteLink) => NativePage | undefined])[] = [
  ['detail', (link) => (artworkIdOf(link) ? 'artwork' : undefined)],
  [
    'card',
    ({ path, query }) =>
      [...query.values()].some((value) => webCardViews.has(value)) ? undefined : findByPath(cardRules, path),
  ],
  ['creator', ({ path }) => findByPath(styleRules, path)],
  ['photo_alerts', ({ path }) => findByPath(alertRules, path)],
];

/** The native page that a link opens over what is shown. */
export function nativePageForLink(link: RouteLink, features: NativeFeatures): NativePage | undefined {
  if (!isDecodable(link.path)) return undefined;
  return pageAreas
    .filter(([area]) => features.isOn(area))
    .map(([, find]) => find(link))
    .find((page) => page && features.has(page));
}

/** Screens and pages that only show what belongs to a user: a guest has to sign in first. */
const ofUsers: ReadonlySet<NativeRoot | NativePage> = new Set([
  ...bookingRules.map(([, screen]) => screen),
  'billing',
  'cardHome',
  'cardStyle',
  'following',
  'library',
  'moderation',
  'photoAlert',
  'photoAlerts',
  'photoAlertSubscriptions',
  'plan',
  'publish',
  'queue',
  'queuePicker',
  'queues',
]);

export const isForUsers = (link: RouteLink, features: NativeFeatures): boolean => {
  const shown = nativePageForLink(link, features) ?? nativeRootForLink(link, features);
  return shown !== undefined && ofUsers.has(shown);
};

/** Pages decode names and codes from their path, which fails on a broken "%" sequence. */
function isDecodable(path: string): boolean {
  try {
    decodeURIComponent(path);
    return true;
  } catch {
    return false;
  }
}
