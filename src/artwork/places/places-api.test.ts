/*
 * Follows an outside place from the search reply into the two requests that propose it, first
 * plainly and then as distinct from similar ones.
 */
import { expect, test } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import { PlacesApi } from './places-api.ts';

test('an outside place is proposed in the city it was found in, and again when it is another one', async () => {
  const lake = { place_id: 901, name: '西溪', pending: true };
  // No city is given here, so the searched '330100' ends up in the body. The entry 'none' is no
  // object and is dropped.
  const found = { name: '西溪', category: '公园', ref: 'x1', district: '西湖区' };
  const { client, phone } = await testClient(({ method }) => ({
    json: method === 'GET' ? { external: [found, 'none'] } : { ok: true, place: lake },
  }));
  const api = new PlacesApi(client);
  const { library, external } = await api.searchPlaces('330100', '西溪');
  expect([library, external.length]).toEqual([[], 1]);
  // An empty category is left out of the body, not sent as ''.
  await api.createPlace({ ...external[0]!, category: '' });
  const place = await api.createPlace(external[0]!, { isDistinct: true });
  expect(place).toMatchObject({ placeId: 901, isPending: true });
  const body = { city_code: '330100', name: '西溪', source: 'tianditu', ref: 'x1' };
  expect(phone.requests.slice(1).map(({ json }) => json)).toEqual([
    body,
    { ...body, category: '公园', confirm_distinct: true },
  ]);
});
