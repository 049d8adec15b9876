/*
 * Tests the state behind the place sheet against a client with prepared replies: the search while
 * typing, and the reading of typed coordinates.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import { CalendarPlaceSheetState } from './calendar-place-sheet-state.ts';
import { PhotoCalendarApi } from './photo-calendar-api.ts';

// The search waits for a pause in typing; with fake timers the tests move the clock themselves.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('cities and places are found in a pause of typing, each with what the calendar asks for', async () => {
  // Only the query 乌有 fails; any other gets one city and one place.
  const { client, phone } = await testClient(({ url }) =>
    url.searchParams.get('q') === '乌有'
      ? { status: 502, json: {} }
      : {
          json: {
            ok: true,
            cities: [{ kind: 'city', name: '杭州', code: 330100, place_id: 3 }],
            places: [{ kind: 'place', name: '西湖', place_id: 7, pending: true }],
          },
        },
  );
  const state = new CalendarPlaceSheetState(new PhotoCalendarApi(client));
  // The second text arrives before the first pause has ended, so one request goes out, with the
  // spaces trimmed.
  for (const text of ['杭', ' 杭州 ']) state.type(text);
  await vi.advanceTimersByTimeAsync(300);
  expect(phone.requests.map(({ url }) => url.searchParams.get('q'))).toEqual(['杭州']);
  // A city is asked for by its code even though it has a `place_id` too; a place goes by its
  // `place_id`.
  expect(state.search.found.value?.map(({ where, isPending }) => [where, isPending])).toEqual([
    [{ city: '330100' }, false],
    [{ place: '7' }, true],
  ]);
  state.type('乌有');
  await vi.advanceTimersByTimeAsync(300);
  // Nobody knows whether there is such a place.
  expect(state.search.failure.value).not.toBe('');
  state.type('  ');
  expect([state.search.found.value, state.search.failure.value]).toEqual([undefined, '']);
});

// The limits themselves are accepted, as are full-width digits and signs. '0x10' is refused,
// though JavaScript's `Number` would read it as 16.
test.each([
  ['90', '-180', { lat: '90', lon: '-180' }],
  [' −３３。87 ', '１５１.21', { lat: '-33.87', lon: '151.21' }],
  ['90.5', '0', undefined],
  ['', '0', undefined],
  ['0x10', '0', undefined],
  ['31', '180.01', undefined],
])('typed coordinates "%s", "%s"', async (latitude, longitude, expected) => {
  const { client } = await testClient();
  const state = new CalendarPlaceSheetState(new PhotoCalendarApi(client));
  state.latitude.value = latitude;
  state.longitude.value = longitude;
  expect(state.readCoordinates()).toEqual(expected);
  expect(state.errorText.value === '').toBe(expected !== undefined);
});
