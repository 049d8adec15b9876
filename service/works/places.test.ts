/*
 * Runs the place routes through a service that is opened anew for each test, so proposals of one
 * test don't show up in the next. Two users, `demo` and `other`, make the same requests, which
 * shows what a pending proposal looks like to its maker and to somebody else. Most proposals start
 * from the first outside place of a search, sent back as the request's body.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { openWorks } from './test-works.ts';

let tavlo: Awaited<ReturnType<typeof openWorks>>;
beforeEach(async () => {
  tavlo = await openWorks();
});
afterEach(() => tavlo.service.close());

/**
 * Reduces both lists to names for comparing, but keeps the first outside place whole, as a
 * proposal needs its ref and city code. `first` is undefined when nothing outside the library
 * fits.
 */
const search = async (who: 'demo' | 'other', q: string, city = '330100') => {
  const reply = await tavlo.get(who, `/api/places?city=${city}&q=${encodeURIComponent(q)}`);
  const names = (key: string) => (reply[key] as Json[]).map(({ name }) => name);
  return { library: names('library'), external: names('external'), first: (reply.external as Json[])[0] };
};
const propose = (who: 'demo' | 'other', place: Json, more: Json = {}) =>
  tavlo.call(who, 'POST', '/api/places', { ...place, ...more });

test('a place from the map joins the library for who proposed it, and can be set on a work', async () => {
  expect((await tavlo.get('demo', '/api/places/default-city')).city).toEqual({
    code: '330100',
    name: '杭州',
  });
  expect((await tavlo.get('other', '/api/places/default-city')).city).toBeNull();

  const found = await search('demo', '太子湾');
  expect(found).toMatchObject({ library: [], external: ['太子湾公园'] });
  const { place } = (await propose('demo', found.first!)).json as { place: Json };
  expect(place).toMatchObject({ name: '太子湾公园', city_name: '杭州', pending: true });
  // The second proposal has the same ref, so it returns the stored place without asking for
  // confirmation, although the name is now taken.
  expect((await propose('demo', found.first!)).json.place).toEqual(place);
  expect(await search('demo', '太子湾')).toMatchObject({ library: ['太子湾公园'], external: [] });
  // For `other` nothing has changed: the proposal is pending, so the place still counts as one
  // from outside.
  expect(await search('other', '太子湾')).toMatchObject({ library: [], external: ['太子湾公园'] });

  const path = '/api/image/202609180020/place';
  const { place_id } = place;
  expect((await tavlo.call('demo', 'PUT', path, { place_id })).json.place).toEqual(place);
  expect((await tavlo.get('demo', path)).place).toEqual(place);
  // The work itself is readable for `other`, but its place is pending and belongs to `demo`, so it
  // reads as none.
  expect((await tavlo.get('other', path)).place).toBeNull();
  expect((await tavlo.call('demo', 'DELETE', path)).json.place).toBeNull();
  expect((await tavlo.get('demo', path)).place).toBeNull();
  expect((await tavlo.call('demo', 'PUT', path, { place_id: 'x' })).status).toBe(400);
});

test('a place like one in the library is another one only when somebody says so', async () => {
  const { first, library } = await search('demo', '曲院风荷');
  expect(library).toEqual(['西湖 · 曲院风荷']);
  const refused = await propose('demo', first!);
  expect([refused.status, refused.json.code]).toEqual([409, 'place_similar_exists']);
  // 501 is the first sample of the library, a reviewed place whose name lacks the addition for the
  // north gate.
  expect(refused.json.candidates).toMatchObject([{ place_id: 501, name: library[0], pending: false }]);
  await propose('demo', first!, { confirm_distinct: true });
  expect((await search('demo', '曲院风荷')).library).toHaveLength(2);
  // An unknown city is refused before refs are compared, so the ref stored just above doesn't
  // help.
  expect((await propose('demo', { ...first!, city_code: '000000' })).status).toBe(400);
});

test('whoever has named the places of many years can name further ones', async () => {
  for (let index = 0; index < 300; index++) {
    // The names differ only in their number, so each proposal confirms that it is distinct and
    // can't fail for being similar. 300 stays far below the limit of 5000.
    const place = { name: `第 ${index} 个院子`, city_code: '330100', confirm_distinct: true };
    expect((await propose('demo', place)).status).toBe(200);
  }
});
