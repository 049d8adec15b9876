/*
 * Tests `PhotoCalendarState` against a fake service: where place and date come from, how
 * overlapping or failing loads end, where the slider starts and how the date follows the clock.
 * `openCalendar` only builds the state, and nothing loads until a test calls `open`. The tests
 * then read the public signals and the place kept in the phone's storage.
 */
import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { deferred, type TestAnswer, type TestService } from '../../platform/test-dependencies.ts';
import { lastPlaceKey } from '../../state/draft-store.ts';
import { testApp } from '../../test-app.ts';
import { PhotoCalendarState } from './photo-calendar-state.ts';

type Json = Record<string, unknown>;

/**
 * The request's query becomes the place's name, so `asked()` tells which request the shown day
 * came from, for example "city=1&date=2026-05-01".
 */
const dayOf = (url: URL, more: Json = {}): TestAnswer => ({
  json: { ok: true, location: { name: `${url.searchParams}` }, ...more },
});

/** Opens the calendar with that link, on 1 May at 10:00. */
async function openCalendar(query: string, service: TestService, stored?: string, isGuest = false) {
  const { app, phone, recovered } = await testApp(service);
  // The guest flag and the stored place are set before the state is built, so the first load
  // already meets them.
  Object.assign(app, { isGuest: signal(isGuest) });
  if (stored) phone.storage.values.set(lastPlaceKey, stored);
  const state = new PhotoCalendarState(app, new URLSearchParams(query));
  const asked = () => state.day.value?.location.name;
  const kept = () => phone.storage.values.get(lastPlaceKey);
  return { state, asked, kept, recovered, phone };
}

/**
 * Paths other than `/day` get the usual city. An empty `city` answers with a null location, which
 * leaves the calendar without a place.
 */
const defaultTo =
  (city: string): TestService =>
  ({ url }) =>
    url.pathname.endsWith('/day')
      ? dayOf(url)
      : { json: { ok: true, location: city ? { city_code: city } : null } };

// In turn: a link beats the stored place; a latitude without a longitude is passed over for the
// place's id; full coordinates beat that id, and "2026-5-1" fails the pattern, so today is used;
// stored numbers are read as text, and 30 February becomes 2 March; broken JSON leads to the usual
// city.
test.each([
  ['city=1&date=2026-06-21', '{"where":{"city":"2"}}', 'city=1&date=2026-06-21'],
  ['lat=1&place=7&name=x', undefined, 'place=7&date=2026-05-01'],
  ['lat=1&lon=2&name=x&place=7&date=2026-5-1', undefined, 'lat=1&lon=2&name=x&date=2026-05-01'],
  ['date=2026-02-30', '{"where":{"lat":30.25,"lon":120.17}}', 'lat=30.25&lon=120.17&date=2026-03-02'],
  ['', '{"where":7', 'city=330100&date=2026-05-01'],
])('a link, the last place or the usual one says where: "%s"', async (query, stored, expected) => {
  const { state, asked, kept } = await openCalendar(query, defaultTo('330100'), stored);
  await state.open();
  expect(asked()).toBe(expected);
  expect(kept()).toContain('"where":{');
});

test('without any of them the user is asked, and whoever chooses early is not overruled', async () => {
  const nowhere = await openCalendar('', defaultTo(''));
  // Still false, as the user is asked only after the search for a place has ended.
  expect(nowhere.state.needsPlace.value).toBe(false);
  await nowhere.state.open();
  expect(nowhere.state.needsPlace.value).toBe(true);

  // Holds back the usual city so that `showPlace` comes first. `open` can't be awaited before that
  // answer is given; when it arrives, `#findPlace` sees a chosen place and drops city 6.
  const usual = deferred<TestAnswer>();
  const { state, asked } = await openCalendar('', ({ url }) =>
    url.pathname.endsWith('/day') ? dayOf(url) : usual.promise,
  );
  const loading = state.open();
  await state.showPlace({ city: '5' });
  usual.resolve({ json: { ok: true, location: { city_code: '6' } } });
  await loading;
  expect(asked()).toBe('city=5&date=2026-05-01');
});

test('without a network nobody is asked for a place that the service knows', async () => {
  let isOnline = false;
  const { state, asked } = await openCalendar('', (request) =>
    isOnline ? defaultTo('330100')(request) : { fault: 'socket' },
  );
  await state.open();
  expect([state.needsPlace.value, state.loadError.value !== '']).toEqual([false, true]);
  isOnline = true;
  // No place is known yet, so this searches again. It can, because a failure that may pass leaves
  // `#isReady` false.
  await state.loadDay();
  expect([asked(), state.loadError.value]).toEqual(['city=330100&date=2026-05-01', '']);
});

test('a guest, who may sign in as anybody, is not shown where the last user was, nor the user where the guest was', async () => {
  const { state, asked, kept } = await openCalendar(
    '',
    defaultTo(''),
    '{"where":{"lat":"30.25","lon":"120.17"}}',
    true,
  );
  await state.open();
  await state.shiftDay(1);
  expect([asked(), state.needsPlace.value]).toEqual([undefined, true]);
  await state.showPlace({ city: '5' });
  // The guest's city is shown but not written: the stored coordinates are still those of the last
  // user.
  expect([asked(), kept()]).toEqual([expect.stringContaining('city=5'), expect.stringContaining('30.25')]);
});

test('of quick changes the last one counts; a day that fails leaves the former one under its own name', async () => {
  const late = deferred<void>();
  const { state, asked, kept, recovered } = await openCalendar('city=1', async ({ url }) => {
    const date = url.searchParams.get('date')!;
    if (date === '2026-05-02') await late.promise;
    if (url.searchParams.get('city') === '9')
      return { status: 403, json: { ok: false, code: 'consent_required', message: '先同意' } };
    return date === '2026-05-04' ? { status: 502, json: { ok: false, message: '忙' } } : dayOf(url);
  });
  await state.open();
  // The answer for 2 May waits until 3 May is shown, and must not replace it when it comes late.
  const overtaken = state.shiftDay(1);
  await state.shiftDay(1);
  late.resolve();
  await overtaken;
  expect([asked(), state.otherDate.value]).toEqual(['city=1&date=2026-05-03', undefined]);

  await state.shiftDay(1);
  expect([state.date.value, state.otherDate.value, state.loadError.value, state.isLoading.value]).toEqual([
    '2026-05-04',
    '2026-05-03',
    '忙',
    false,
  ]);
  // 502 is not among the recoverable statuses, so only its message is shown. The 403 for city 9
  // does start a recovery, and city 1 stays stored because a place is written only once its day
  // has loaded.
  expect(recovered).toEqual([]);
  await state.showPlace({ city: '9' });
  expect([recovered.length, kept()]).toEqual([1, '{"where":{"city":"1"}}']);
});

test('the slider starts now, half an hour before the sun sets, or where the link says, and then stays', async () => {
  // Gives the minute after the first load and again after another date. Equal numbers show that
  // `??=` fills it only once.
  const minutes = async (query: string, sunset?: Json) => {
    const { state } = await openCalendar(`city=1&${query}`, ({ url }) => dayOf(url, { sun: { sunset } }));
    await state.open();
    const first = state.minute.value;
    await state.showDate('2026-12-21');
    return [first, state.minute.value];
  };
  expect(await minutes('')).toEqual([600, 600]);
  // 00:10 on the next day is minute 1450, less 30 gives 1420. Without a sunset, 18:00 stands in:
  // 1080 − 30 = 1050.
  expect(await minutes('date=2026-05-02', { time: '00:10', day_offset: 1 })).toEqual([1420, 1420]);
  expect(await minutes('date=2026-05-02')).toEqual([1050, 1050]);
  // 24:30 would be 1470 and is capped at 1440, whereas hour 25 is refused and the clock's 10:00
  // counts.
  expect(await minutes('time=24:30')).toEqual([1440, 1440]);
  expect(await minutes('time=25:00')).toEqual([600, 600]);
});

test('a calendar that stays open at today goes on with it; another day stays', async () => {
  const { state, phone } = await openCalendar('city=1', ({ url }) => dayOf(url));
  await state.open();
  // Moves the clock, then calls the listeners for a resumed app. The date is read without waiting
  // for the load, so `isLoading` is still true below.
  const dateOn = (day: string) => {
    phone.now = Date.parse(`${day}T00:00:10+08:00`);
    for (const resumed of phone.resumed) resumed();
    return state.date.value;
  };
  expect([dateOn('2026-05-02'), state.isLoading.value]).toEqual(['2026-05-02', true]);
  await state.showDate('2026-05-04');
  // On the 3rd the chosen 4th stays. On the 4th it has become today, so on the 5th the calendar
  // moves along.
  expect(['2026-05-03', '2026-05-04', '2026-05-05'].map(dateOn)).toEqual([
    '2026-05-04',
    '2026-05-04',
    '2026-05-05',
  ]);
});
