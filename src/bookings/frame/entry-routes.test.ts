/*
 * Checks where an order from a list leads and how the address of a new shoot is put together. The
 * orders pass through `readListedOrder` first, so the table runs from the service's fields to the
 * opened path. Paths given to `openPath` are recorded with the prefix `web`, which tells them from
 * routes in the app.
 */
import { expect, test } from 'vitest';
import { readListedOrder } from '../common/listed-order.ts';
import { newShootPlanRoute, openCalendarEntry } from './entry-routes.ts';

// The kind outweighs the event: with `shoot` and event 3 the plan is opened. A url that does not
// begin with the plans' path is dropped in favour of the page made from the booking's id.
test.each([
  ['an order of an event', { booking_id: 7, event_id: 3 }, '/mini-apps/bookings/7'],
  ['the same, by its kind', { booking_id: 7, kind: 'convention', url: '/x' }, '/mini-apps/bookings/7'],
  ['a shoot of its own', { booking_id: 7, event_id: null }, 'web /mini-apps/shoot-plans/booking/7'],
  [
    'a shoot with its plan',
    { booking_id: 7, kind: 'shoot', event_id: 3, url: '/mini-apps/shoot-plans/4' },
    'web /mini-apps/shoot-plans/4',
  ],
  [
    'a plan elsewhere',
    { booking_id: 7, url: 'https://evil.test/mini-apps/shoot-plans/' },
    'web /mini-apps/shoot-plans/booking/7',
  ],
])('%s opens its own page', (_, booking, path) => {
  const opened: string[] = [];
  openCalendarEntry(
    { openRoute: (to) => void opened.push(to), openPath: (to) => void opened.push(`web ${to}`) },
    readListedOrder(booking),
  );
  expect(opened).toEqual([path]);
});

// Without a day or a start the question mark goes too.
test('a new shoot takes along what is known of its time', () => {
  expect([newShootPlanRoute(''), newShootPlanRoute('2026-05-01', '14:30')]).toEqual([
    '/mini-apps/shoot-plans/new',
    '/mini-apps/shoot-plans/new?date=2026-05-01&start=14:30',
  ]);
});
