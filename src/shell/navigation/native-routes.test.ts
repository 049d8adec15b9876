/*
 * Checks which native screen or page takes an in-app link, whether a guest must sign in for it,
 * and what lies above it. Links are parsed with `parseRouteLink` before the route functions see
 * them, and stubbed features say which areas are on and which screens exist. `undefined` means
 * that nothing native takes the link.
 */
import { expect, test } from 'vitest';
import { parseRouteLink } from './links.ts';
import { isForUsers, nativePageForLink, nativeRootForLink } from './native-routes.ts';
import { isMiniAppsSectionPath, parentRoutePath, sectionTitleForPath } from './section-paths.ts';

const rootFor = (link: string, { off = '', missing = '' } = {}) =>
  nativeRootForLink(parseRouteLink(link), { isOn: (area) => area !== off, has: (name) => name !== missing });

test.each([
  ['/', 'home'],
  ['/search?q=红', 'search'],
  ['/search?place=3', undefined],
  ['/articles/12', 'article'],
  ['/profile/7', 'profile'],
  ['/profile/anna', undefined],
  ['/mini-apps/bookings/', 'bookingCalendar'],
  ['/mini-apps/bookings/new?event=7', 'bookingOrder'],
  ['/mini-apps/bookings/events/7/edit', 'bookingEventForm'],
  ['/mini-apps/reference-queues/3/add/works', 'queuePicker'],
  ['/plan/abcdefgh', 'planShare'],
  ['/billing/vip#checkout', 'billing'],
  ['/mini-apps/shooting-tools#temp', 'photoCalendar'],
  ['/mini-apps/color-assistant', undefined],
])('%s shows %s', (link, root) => {
  expect(rootFor(link)).toBe(root);
});

test('what is switched off or not there leaves the link to others, or to the web page', () => {
  // The switched-off area is filtered out before it is asked, so the match from `miniapps` is the
  // last one left.
  expect(rootFor('/mini-apps/shooting-tools', { off: 'photo_calendar' })).toBe('shootingTools');
  // Here the area still answers `photoCalendar`, but `has` refuses it and `findLast` goes on to
  // the match before it.
  expect(rootFor('/mini-apps/shooting-tools', { missing: 'photoCalendar' })).toBe('shootingTools');
  expect(rootFor('/mini-apps', { off: 'miniapps' })).toBeUndefined();
});

test.each([
  ['/search?image=abc', 'artwork'],
  ['/artwork/a_b-1', 'artwork'],
  ['/u/anna?f=qr', 'card'],
  ['/u/anna?view=editor', undefined],
  ['/u/%E0%A4%A', undefined],
  ['/creator/edit?style=x', 'cardStyle'],
  ['/mini-apps/photo-calendar/alerts/9/', 'photoAlert'],
  ['/following', undefined],
])('%s opens the page %s', (link, page) => {
  const all = { isOn: () => true, has: () => true };
  // `%E0%A4%A` breaks off within an escape, so `decodeURIComponent` throws and no area is asked;
  // `view=editor` is turned down by the card area itself.
  expect(nativePageForLink(parseRouteLink(link), all)).toBe(page);
});

test('a guest signs in before what belongs to a user: the code of a card style opens the editor of their own card', () => {
  const all = { isOn: () => true, has: () => true };
  const links = ['/style/TV-ABCD', '/creator/home', '/u/anna', '/artwork/7'];
  expect(links.map((link) => isForUsers(parseRouteLink(link), all))).toEqual([true, true, false, false]);
});

test.each([
  ['/mini-apps/bookings/events/7/edit', '/mini-apps/bookings/events/7', '排单表'],
  ['/mini-apps/bookings/events/7', '/mini-apps/bookings/events', '排单表'],
  ['/mini-apps/bookings/events', '/mini-apps', '排单表'],
  ['/mini-apps/bookings/tasks?kind=1', '/mini-apps', '我的任务'],
  ['/mini-apps/bookings/money', '/mini-apps/bookings', '排单表'],
  ['/mini-apps/reference-queues/3/plan', '/mini-apps/reference-queues/3', '拍摄策划单'],
  ['/library/albums', '/', '私人图库'],
])('above %s lies %s', (link, parent, title) => {
  // `events/7/edit` loses one segment and finds `bookingEvent`, a different screen from its own.
  // `events` is a ledger section, so it skips `/mini-apps/bookings` and goes straight to
  // `/mini-apps`.
  expect([parentRoutePath(link), sectionTitleForPath(link), isMiniAppsSectionPath(link)]).toEqual([
    parent,
    title,
    true,
  ]);
});
