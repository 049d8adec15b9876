/*
 * Drives the place row of a work against a small in-memory service, from loading through search
 * and choice to clearing. `openRow` keeps the service's place in one variable that PUT and DELETE
 * change and GET reads, so a reread tells what was saved. A test puts an answer in `next` to make
 * one request fail, wait or differ, and must do so before that request goes out. The clock is
 * fake, so a typed search starts when a test moves it on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { asJsonMap, type JsonObject } from '../../values/json.ts';
import { worksOf } from '../work-store.ts';
import { PlacePickerState } from './place-picker-state.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const lake = { place_id: 501, name: '西湖', city_name: '杭州', pending: true };
const hall = { place_id: 507, name: '会展中心', city_name: '杭州' };

/** A service with a library of places, and the row of a work that may name one. */
async function openRow(place: JsonObject | null, city: JsonObject | null = { code: '330100', name: '杭州' }) {
  const service = {
    place,
    /** Takes the place of the next answer to a request of that method or path. */
    next: new Map<string, TestAnswer | Promise<TestAnswer>>(),
  };
  const { app, phone } = await testApp(async ({ method, url, json }) => {
    // The first key set that fits wins. A path key fits whatever method comes first, and '/place'
    // does not fit '/api/places'.
    const key = [...service.next.keys()].find((one) => one === method || url.pathname.endsWith(one));
    const next = service.next.get(key ?? '');
    service.next.delete(key ?? '');
    // Leaving here skips the changes below: a PUT or DELETE answered from `next` leaves
    // `service.place` as it was.
    if (next) return next;
    if (url.pathname.endsWith('/default-city')) return { json: { city } };
    if (url.pathname === '/api/places') return { json: { library: [lake, hall, { name: '无号' }] } };
    if (method === 'PUT') service.place = asJsonMap(json).place_id === 501 ? lake : hall;
    if (method === 'DELETE') service.place = null;
    // The answer to a change says only that it is saved.
    return { json: { ok: true, ...(method === 'GET' && { place: service.place }) } };
  });
  const works = worksOf(app.api);
  // A record with just an id leaves the place undefined, which means not known yet; null would
  // mean that the work has none.
  const work = works.put({ image_id: 'a' }, works.asking);
  const row = new PlacePickerState(app.api, work);
  // The texts follow each other without a pause and the clock moves once, after the last, so '会'
  // and '会展 ' give one search, for the trimmed '会展'.
  const type = async (...texts: string[]) => {
    for (const text of texts) row.type(text);
    await vi.advanceTimersByTimeAsync(250);
  };
  const sent = (method: string, path = '') =>
    phone.requests.filter((request) => request.method === method && request.url.pathname.endsWith(path));
  return { service, row, work, type, sent };
}

test('a place is found by the newest words, chosen, and only cleared by its button', async () => {
  const { row, work, type, sent } = await openRow(null);
  await row.load();
  await type('会', '会展 ');
  const searches = sent('GET', '/api/places').map(({ url }) => url.search);
  expect(searches).toEqual([`?${new URLSearchParams({ city: '330100', q: '会展' })}`]);
  // A place without an id can't be chosen: sent, it would clear the place.
  expect(row.search.found.value?.map(({ name }) => name)).toEqual(['西湖', '会展中心']);
  // Both calls start before either has ended. The second is dropped while the first is being
  // saved, so 501 is sent and 507 is not.
  await Promise.all([row.choose(row.search.found.value![0]!), row.choose(row.search.found.value![1]!)]);
  expect(sent('PUT').map(({ json }) => json)).toEqual([{ place_id: 501 }]);
  expect(work.place.value).toMatchObject({ placeId: 501, isPending: true });
  expect([row.keyword.value, row.search.found.value, row.statusText.value]).toEqual([
    '',
    undefined,
    '拍摄地点已保存。',
  ]);
  await row.clear();
  expect([sent('DELETE').length, work.place.value, row.cityName.value]).toEqual([1, null, '杭州']);
});

test('a place that was saved shows also when the network fails right after it', async () => {
  const { row, work, type, service } = await openRow(null);
  await row.load();
  await type('会展');
  // This answer bypasses the service's own change, so `service.place` stays null. The name
  // expected below can therefore come only from the place that was picked, not from a reread.
  service.next.set('/place', { json: { ok: true } });
  const choosing = row.choose(row.search.found.value![1]!);
  service.next.set('GET', { fault: 'socket' });
  await choosing;
  expect([work.place.value?.name, row.statusText.value]).toEqual(['会展中心', '拍摄地点已保存。']);
});

test('a place that was removed by a slip is looked for in its own city', async () => {
  // The work's city differs from the default one, 330100. Its code is kept when the place is
  // cleared, and goes before the default in the next search.
  const { row, type, sent } = await openRow({ ...lake, city_code: '320500', city_name: '苏州' });
  await row.load();
  await row.clear();
  await type('西湖');
  expect(sent('GET', '/api/places').map(({ url }) => url.searchParams.get('city'))).toEqual(['320500']);
  expect(row.cityName.value).toBe('苏州');
});

test('a first load that ends late does not bring back what was cleared', async () => {
  const { row, work, service } = await openRow(lake);
  await row.load();
  const late = deferred<TestAnswer>();
  service.next.set('/place', late.promise);
  const loading = row.load();
  // Lets the load send its request and take the held answer; otherwise the request of `clear`
  // could take it.
  await vi.advanceTimersByTimeAsync(0);
  await row.clear();
  late.resolve({ json: { place: lake } });
  await loading;
  expect(work.place.value).toBeNull();
});

test('while nobody knows whether the work has a place, none can be chosen over it', async () => {
  const { row, service } = await openRow(lake);
  service.next.set('/place', { status: 500, json: { message: '稍后再试。' } });
  await row.load();
  expect([row.isLoaded.value, row.loadError.value]).toEqual([false, '稍后再试。']);
  await row.load();
  expect([row.isLoaded.value, row.loadError.value, row.chosen.value?.name]).toEqual([true, '', '西湖']);
});

test('a save whose answer was lost shows what the work has', async () => {
  const { row, work, service } = await openRow(lake);
  await row.load();
  service.next.set('DELETE', { fault: 'socket' });
  // Set by hand, as the lost answer skips the service's own change: the removal has worked, but
  // the row hears of a failure.
  service.place = null;
  await row.clear();
  // After a failure the row rereads the place without waiting for it, so `clear` may end before
  // the reread does.
  await vi.advanceTimersByTimeAsync(0);
  expect([work.place.value, row.statusText.value]).toEqual([null, '网络连接失败，请检查网络后重试。']);
});

test('without a city there is nothing to search in; one that did not come is asked for again', async () => {
  const without = await openRow(null, null);
  await without.row.load();
  await without.type('会展');
  expect([without.row.statusText.value, without.sent('GET', '/api/places').length]).toEqual([
    '请先选择城市。',
    0,
  ]);

  const { row, service, type } = await openRow(null);
  // A city that fails to load leaves no message. It stays undefined, so the first search asks for
  // it again and then finds two places; the third has no id.
  service.next.set('/default-city', { status: 500, json: {} });
  await row.load();
  expect([row.cityName.value, row.statusText.value]).toEqual(['', '']);
  await type('会展');
  expect(row.search.found.value).toHaveLength(2);
  // A blank keyword drops what was found, since this search is not told to keep it.
  await type(' ');
  expect(row.search.found.value).toBeUndefined();
});
