/*
 * Checks the search for places in a city and the proposal of an outside one, each over a service
 * that the test answers for. `openSheet` builds the state, and its `search` types a keyword and
 * moves the fake clock by the 300 ms that the state waits. The dialog about similar places is
 * replaced by a ready answer, so nothing is drawn.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { type FoundPlace, isKnownPlace, PlaceSearchState } from './place-search-state.ts';
import type { OutsidePlace } from './places-api.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const city = { code: 'HZ', name: '杭州' };
const lake = { place_id: 7, name: '西湖', pending: false };
const found = { library: [lake], external: [{ name: '新湖', ref: 'r1' }] };

async function openSheet(answer: (path: string, query: URLSearchParams, json: unknown) => TestAnswer) {
  const { client, phone } = await testClient(({ url, json }) => answer(url.pathname, url.searchParams, json));
  const state = new PlaceSearchState(client);
  const search = async (keyword: string) => {
    state.type(keyword);
    await vi.advanceTimersByTimeAsync(300);
  };
  return { state, phone, search };
}

/**
 * Library places get the city's name added by the search, while outside ones carry just its code.
 */
const nameOf = (place: FoundPlace) => [place.name, isKnownPlace(place) ? place.cityName : place.cityCode];

test('the library comes first, then what the map could add; an emptied field keeps both', async () => {
  const { state, search } = await openSheet((path) => ({
    json: path.endsWith('default-city') ? { city } : found,
  }));
  const loading = state.load();
  // Typed while the city is still unknown, when a search would find nothing. The state searches
  // for the kept keyword once the city has come.
  state.type('湖');
  await loading;
  await vi.advanceTimersByTimeAsync(300);
  await search('   ');
  expect(state.search.found.value?.map(nameOf)).toEqual([
    ['西湖', '杭州'],
    ['新湖', 'HZ'],
  ]);
});

test('no network is not taken for a missing city', async () => {
  const { state, phone } = await openSheet(() => ({ fault: 'socket' }));
  await state.load();
  // Undefined means that nobody has answered yet, null that the service knows no city. Both let
  // `load` ask again.
  expect([state.reply.value, state.loadError.value]).toEqual([undefined, expect.stringContaining('网络')]);
  phone.service = () => ({ json: { city: null } });
  await state.load();
  expect([state.reply.value, state.loadError.value]).toEqual([null, '']);
});

// The columns are the dialog's answer, the requests sent and the id that comes out. 'new' takes a
// second request, with `confirm_distinct`, which gives 9; a candidate is taken as it is, without
// one.
test.each([
  ['one of them', { placeId: 7, name: '西湖' }, 1, 7],
  ['none of them', 'new', 2, 9],
  ['turning back', undefined, 1, undefined],
])('a place like others is asked about: %s', async (_, answer, requests, placeId) => {
  const { state, phone } = await openSheet((_path, _query, json) =>
    (json as { confirm_distinct?: boolean }).confirm_distinct
      ? { json: { ok: true, place: { place_id: 9, name: '新湖' } } }
      : { status: 409, json: { ok: false, code: 'place_similar_exists', candidates: [lake] } },
  );
  const open = vi.spyOn(layers, 'open').mockResolvedValue(answer);
  const place: OutsidePlace = {
    name: '新湖',
    cityCode: 'HZ',
    district: '',
    category: '',
    categoryLabel: '',
    ref: 'r',
  };
  const created = await state.submit(place);
  expect([phone.requests.length, created?.placeId]).toEqual([requests, placeId]);
  // Neither the candidate nor the created place names a city, so 'HZ' comes from the proposed
  // place.
  if (created) expect(created.cityCode).toBe('HZ');
  open.mockRestore();
});
