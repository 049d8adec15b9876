/*
 * Checks the photo alerts from two sides: through the HTTP routes of a service opened for each
 * test, and by calling alertsAt directly for the list those routes should reproduce. The
 * subscription tests are sequences: they save, read the list and the notification counter, then
 * change the subscription and read again, so their steps depend on order. Closing the service
 * after each test ends what beforeEach opened.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type OpenLedger, openLedger } from '../bookings/test-ledger.ts';
import type { Json } from '../core/area.ts';
import { alertsAt } from './alerts.ts';

let service: OpenLedger;
beforeEach(async () => {
  service = await openLedger();
});
afterEach(() => service.close());

const alerts = '/api/app/v1/photo-alerts';
/**
 * Body is spread last, so a test can override the zero radius and the empty list of types. There
 * is no default for city_codes.
 */
const subscribe = (body: Json) =>
  service.put(`${alerts}/subscription`, { radius_km: 0, type_codes: [], ...body });
const list = (query: string) => service.get(`${alerts}?${query}`);
const citiesOf = (items: { city_name: string }[]) => [...new Set(items.map((one) => one.city_name))].sort();
const unread = async () => (await service.get('/api/notifications')).stats.new_received_photo_alerts;

test('alerts come page by page without a gap or a double', async () => {
  const all = alertsAt(service.service.clock.now).map(({ id }) => id);
  const ids: number[] = [];
  // Asks for pages from 1 upwards until has_more is false, so a flag that ends too early shows up
  // as missing ids below.
  for (let page = 1, more = true; more; page++) {
    const { items, has_more } = await list(`scope=all&page=${page}`);
    ids.push(...items.map(({ id }: { id: number }) => id));
    more = has_more;
  }
  expect(ids).toEqual(all);
  // Equality with the source list proves order and completeness; the set proves that the source
  // itself has no id twice.
  expect(new Set(ids).size).toBe(all.length);
});

test('there is news all year round', () => {
  for (let month = 0; month < 12; month++) {
    const alerts = alertsAt(new Date(Date.UTC(2027, month, 14)));
    expect(alerts.length).toBeGreaterThan(20);
    expect(alerts.every(({ startsOn, peakOn, endsOn }) => startsOn <= endsOn && peakOn <= endsOn)).toBe(true);
  }
});

test('an alert tells the light of its best day as the calendar does, and leads there', async () => {
  const { items } = await list('scope=all&page=1&group=3');
  expect(items.length).toBeGreaterThan(0);
  for (const { id, group, peak_on, body, calendar_url, status_key } of items) {
    // The alert's link to the calendar page becomes the API call for the same query: the prefix is
    // swapped and "/summary" goes in before the question mark.
    const summary = await service.get(
      calendar_url.replace('/mini-apps/', '/api/app/v1/').replace('?', '/summary?'),
    );
    expect(summary.date).toBe(peak_on);
    expect(body).toContain(`日出 ${summary.sunrise.time}，日落 ${summary.sunset.time}`);
    expect([group, (await service.get(`${alerts}/${id}`)).item.status_key]).toEqual([3, status_key]);
  }
  expect((await service.get(`${alerts}/7`)).status).toBe(404);
});

test('list and bell follow the subscription at once', async () => {
  expect(await list('scope=mine')).toMatchObject({ items: [], subscribed: false });
  expect(await unread()).toBe(0);

  const { subscription } = await subscribe({
    city_codes: ['330100', 'nowhere', 'JP', '330100'],
    type_codes: [302, 9, 301],
  });
  // Of the four codes sent, the repeated one is kept once and "nowhere" and "JP" are dropped; type
  // 9 goes too, and the types come back in ascending order.
  expect(subscription).toEqual({
    cities: [{ code: '330100', name: '杭州', province: '浙江省' }],
    type_codes: [301, 302],
    radius_km: 0,
  });
  const near = await list('scope=mine');
  expect([near.subscribed, citiesOf(near.items)]).toEqual([true, ['杭州']]);
  const count = await unread();
  expect(count).toBeGreaterThan(0);
  const { items } = await service.get('/api/notifications/events/alerts');
  expect(await service.get(items[0].link.replace('/mini-apps/photo-calendar/alerts', alerts))).toMatchObject({
    item: { title: items[0].title },
  });

  // Clears the counter first, so that whatever is unread afterwards can only come from the wider
  // radius.
  await service.post('/api/notifications/read/alerts');
  await subscribe({ city_codes: ['330100'], type_codes: [301, 302], radius_km: 200 });
  // Both sides go through the same plain sort, so the order of the names in the list doesn't
  // matter.
  expect(citiesOf((await list('scope=mine')).items)).toEqual(['上海', '杭州', '苏州'].sort());
  const added = await unread();
  expect(added).toBeGreaterThan(0);

  await service.remove(`${alerts}/subscription`);
  expect(await list('scope=mine')).toMatchObject({ items: [], subscribed: false });
  expect(await unread()).toBe(0);
});

test('a subscription beyond the limits is refused and the old one stays', async () => {
  await subscribe({ city_codes: ['330100'] });
  const { options, subscription } = await service.get(`${alerts}/subscription`);
  const { items } = await service.get('/api/regions?q=浙江');
  const codes = items.map(({ code }: { code: string }) => code);
  expect(codes.length).toBeGreaterThan(options.max_cities);
  expect((await subscribe({ city_codes: codes })).status).toBe(400);
  // With a single city the number of cities can't be the reason for the refusal, which leaves the
  // radius of 7.
  expect((await subscribe({ city_codes: ['310100'], radius_km: 7 })).status).toBe(400);
  expect((await service.get(`${alerts}/subscription`)).subscription).toEqual(subscription);
});
