/*
 * Checks the sky calendar, and the shoot conditions that draw on the same sky, by asking the HTTP
 * routes about known places and days. One service is opened for all tests, so what one test leaves
 * in it is there for the next. The first table compares times with outside values; the later tests
 * look at polar days, agreement between routes, clock changes, refused input and the reach of the
 * forecast.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { parseClockMinutes } from '../../src/values/hours.ts';
import { newcomer, type OpenLedger, openLedger } from '../bookings/test-ledger.ts';

let service: OpenLedger;
beforeAll(async () => {
  service = await openLedger();
});
afterAll(() => service.close());

/**
 * URLSearchParams encodes the Chinese names, so tests can write them plainly.
 */
const ask = (path: string, query: Record<string, string>) =>
  service.get(`${path}?${new URLSearchParams(query)}`);
const calendar = '/api/app/v1/photo-calendar';
const tromso = { lat: '69.65', lon: '18.96' };

/** The minute of the day that a moment falls on; -1 for one that doesn't come. */
const minuteOf = (moment: { time: string; day_offset: number } | null) =>
  moment ? parseClockMinutes(moment.time)! + 1440 * moment.day_offset : -1;

// The expected times come from another ephemeris.
test.each([
  ['Hangzhou in June', { city: '330100' }, '2026-06-21', ['04:58', '19:04', '11:20', '23:44', '20:41']],
  ['Hangzhou in December', { city: '330100' }, '2026-12-21', ['06:51', '17:03', '14:09', '03:30', '18:29']],
  ['the far west', { city_name: '喀什' }, '2026-06-21', ['07:29', '22:27', '14:22', '02:20', '24:28']],
  [
    'a city near a border',
    { lat: '29.66', lon: '94.36' },
    '2026-06-21',
    ['06:43', '20:46', '13:07', '01:00', '22:22'],
  ],
  ['the far north', { city_name: '大兴安岭' }, '2026-06-21', ['03:32', '19:59', '10:57', '23:25', '']],
  [
    'the southern half',
    { lat: '-33.87', lon: '151.21' },
    '2026-12-21',
    ['05:41', '20:05', '17:06', '02:29', '21:50'],
  ],
  ['the last sunset in spring', tromso, '2026-05-16', ['01:32', '24:02', '00:39', '', '']],
  ['a polar day', tromso, '2026-06-21', ['', '', '12:18', '00:37', '']],
  ['a polar night under a moon that stays', tromso, '2026-12-21', ['', '', '', '', '16:56']],
  ['a day without moonrise', { city: '330100' }, '2026-06-08', ['04:57', '19:00', '', '11:41', '20:36']],
])('times are right to the minute: %s', async (_, where, date, expected) => {
  // Each row expects, in this order, sunrise, sunset, moonrise, moonset and the end of
  // astronomical dusk, as clock times of the place.
  const { sun, moon } = await ask(`${calendar}/day`, { ...where, date });
  const { dusk } = sun.twilight.astronomical;
  // Missing events become -1, as do the empty strings of the table, so the two match with a
  // difference of 0. Times after midnight count on: 00:28 with a day_offset of 1 is 28 + 1440 =
  // 1468, which the table writes as 24:28.
  const minutes = [sun.sunrise, sun.sunset, moon.rise, moon.set, dusk].map(minuteOf);
  for (const [index, time] of expected.entries()) {
    const wanted = time ? parseClockMinutes(time)! : -1;
    expect(Math.abs(minutes[index]! - wanted), `${time} is ${minutes[index]}`).toBeLessThanOrEqual(1);
  }
});

test('a sun that stays up or down leaves the bands that are there', async () => {
  const on = async (date: string) => (await ask(`${calendar}/day`, { ...tromso, date })).sun;
  const periods = (bands: { period: string }[]) => bands.map(({ period }) => period);
  const summer = await on('2026-06-21');
  // At 69.65° north the midsummer sun sinks only to about 3°. It never reaches the blue band
  // between -6° and -4°, and the day runs the full 24 hours from one solar midnight to the next.
  expect([summer.polar, summer.day_length_minutes, periods(summer.blue)]).toEqual(['day', 1440, []]);
  // The sun is under 6° around midnight, so the golden band is cut in two by the higher sun of the
  // day.
  expect(periods(summer.golden)).toEqual(['morning', 'evening']);
  const winter = await on('2026-12-21');
  // In midwinter the sun climbs to about -3° at noon: above -4° but never up to 6°, which makes
  // one golden stretch around midday and no sunrise.
  expect([winter.polar, winter.day_length_minutes, periods(winter.golden)]).toEqual(['night', 0, ['midday']]);
  expect(periods(winter.blue)).toEqual(['morning', 'evening']);
});

test('summary, calendar and the conditions of a shoot tell the same minute, and lead to the same day', async () => {
  const date = '2026-11-20';
  const day = await ask(`${calendar}/day`, { place: '501', date });
  const summary = await ask(`${calendar}/summary`, { place: '501', date });
  const { sun, slot } = await ask('/api/shoot-plans/conditions', { place: '501', date, start: '16:30' });
  expect(summary).toMatchObject({ sunrise: day.sun.sunrise, golden: day.sun.golden, blue: day.sun.blue });
  expect([sun.sunrise, sun.sunset]).toEqual([summary.sunrise.time, summary.sunset.time]);
  // The curve has a sample every 15 minutes, so the start must lie on a quarter of an hour to be
  // found; 16:30 is minute 990, sample 66.
  const sample = day.curve.find(({ time }: { time: string }) => time === slot.start);
  expect([sun.altitude, sun.azimuth]).toEqual([sample.sun_altitude, sample.sun_azimuth]);
  // 1440 / 15 steps plus the closing midnight make 97 samples.
  expect([day.curve.length, day.curve.at(-1).minute]).toEqual([97, 1440]);

  // Turning the page path back into an API call must give the same reply, which shows that the
  // path carries both the place and the day.
  const again = await service.get(
    summary.page_path.replace('/mini-apps/photo-calendar', `${calendar}/summary`),
  );
  expect(again).toEqual(summary);
  expect(day.location).toEqual({ name: '西湖 · 曲院风荷', kind: 'place', city_name: '杭州' });
});

test('of a place under review others learn the light of its city, not its name', async () => {
  const query = { place: '508', date: '2026-11-20' };
  // A second user is needed here, since ask speaks for the user who does get to see the place's
  // name.
  const { access_token: token } = await service.service.signIn(newcomer);
  const path = `${calendar}/summary?${new URLSearchParams(query)}`;
  const { json } = await service.service.call('GET', path, { token });
  const own = await ask(`${calendar}/summary`, query);
  expect([own.location.name, json.location]).toEqual([
    '老外滩小仓库影棚',
    { name: '宁波', kind: 'city', city_name: '' },
  ]);
});

test('clocks are those of the place, from the day on which they are turned', async () => {
  const sydney = { lat: '-33.87', lon: '151.21' };
  const notes = async (date: string) => (await ask(`${calendar}/day`, { ...sydney, date })).notes;
  expect(await notes('2026-10-03')).toEqual(['时间都是当地时间（UTC+10:00）。']);
  // The offset in the note is the one at solar noon, so the day on which the clocks are turned
  // already shows the new one, although it began under the old.
  expect(await notes('2026-10-04')).toEqual(['时间都是当地时间（UTC+11:00）。']);
  const abroad = await ask(`${calendar}/summary`, { city: 'JP', date: '2026-06-21' });
  expect([abroad.location.name, abroad.sunrise.time]).toEqual(['日本（东京）', '04:26']);
});

test('the Milky Way shows in dark summer nights without a moon', async () => {
  const night = async (date: string) => (await ask(`${calendar}/day`, { city: '330100', date })).milky_way;
  const [core] = (await night('2026-07-14')).core;
  // The span begins on the evening of the day asked for and ends after midnight, hence the two
  // offsets.
  expect(core).toMatchObject({ start: { day_offset: 0 }, end: { day_offset: 1 }, direction: '南' });
  // The core is highest in the south at 90° less the latitude less 29°; for Hangzhou, at about 30°
  // north, that is close to 31°.
  expect(Math.abs(core.max_altitude - 31)).toBeLessThanOrEqual(1);
  // In December the sun stands close to the core in the sky, so the core is not high enough in the
  // dark hours.
  expect((await night('2026-12-09')).core).toEqual([]);
  // Around full moon the moon is up for as long as the sun is far enough down, which leaves no
  // dark span at all.
  expect((await night('2026-06-30')).dark).toEqual([]);
});

test('places are found by name; what is none is refused', async () => {
  const found = await ask(`${calendar}/locations`, { q: '西' });
  expect(found.cities).toContainEqual({ kind: 'city', name: '西安', detail: '陕西省', code: '610100' });
  expect(found.places.map(({ name }: { name: string }) => name)).toContain('西溪湿地');
  const date = '2026-11-20';
  const wrong: Record<string, string>[] = [
    { lat: '90.5', lon: '0' },
    { lat: 'x', lon: '0' },
    { city_name: '乌有' },
    { place: '9' },
    {},
  ];
  const refused = await Promise.all(wrong.map((where) => ask(`${calendar}/summary`, { ...where, date })));
  // Coordinates out of range or not numeric, and a request that names no place, get 400; a
  // well-formed name or id that matches nothing gets 404.
  expect(refused.map(({ status }) => status)).toEqual([400, 400, 404, 404, 400]);
  // The outermost coordinates still count as valid, even at the pole.
  expect((await ask(`${calendar}/day`, { lat: '90', lon: '-180', date })).status).toBe(200);
});

test('conditions name what a plan still lacks, and forecast no further than they can', async () => {
  const on = (query: Record<string, string>) => ask('/api/shoot-plans/conditions', { date: '', ...query });
  expect(await on({})).toMatchObject({
    notes: ['选好日期和地点后显示天气和太阳。'],
    features: { polish: false },
  });
  expect(await on({ city: '330100', date: '2026-11-15' })).toMatchObject({
    notes: ['还没有选地点，按杭州估算'],
    features: { polish: true },
  });
  expect((await on({ place: '501', date: '2026-11-15' })).notes).toEqual([]);
  expect((await on({ scene_kind: 'studio' })).studio_tip).not.toBe('');
  const weather = async (date: string) =>
    (await on({ city: '330100', date, start: '23:00', end: '01:00' })).weather;
  // The kinds follow from the days ahead: up to 2 by the hour, up to 6 by the day, up to 14 by the
  // day and marked as a trend. An hourly entry also needs a minute of the day, which is why a
  // start is sent.
  const kinds = await Promise.all(['2026-11-15', '2026-11-19', '2026-11-26'].map(weather));
  // The trend field is left out of nearer forecasts, so its absence is read as false.
  expect(kinds.map(({ entry, trend = false }) => [entry.kind, trend])).toEqual([
    ['hourly', false],
    ['daily', false],
    ['daily', true],
  ]);
  expect(await weather('2026-12-24')).toMatchObject({ shown: true, status: 'too_early' });
  // A day already past gets nothing but the flag, without status or source.
  expect(await weather('2026-11-13')).toEqual({ shown: false });
});
