/*
 * Lets users search places, propose new ones and set the place of a work. A search joins two
 * sources: the library as this user sees it, and the outside places whose ref that library lacks.
 * Proposing an outside place stores its ref, which moves it from the second list to the first for
 * that user. Works hold only a place id, and each read resolves it again for whoever asks.
 */
import { regionByCode } from '../catalog/regions.ts';
import { badRequest, get, type Json, openGet, post, put, Refusal, type Route, remove } from '../core/area.ts';
import { readText, readTrimmed, wholeOf } from '../core/read-fields.ts';
import { areSimilar } from '../core/similar-names.ts';
import type { WorkDesk } from './desk.ts';
import { outsidePlaces } from './outside-places.ts';
import { describePlace, type Place, placeFor, placesFor, placesOf } from './places.ts';

/** The most unreviewed proposals of one user: enough for somebody who adds the places of many years. */
const mostProposals = 5000;

/** The library of places, proposals for it, and where each work was made. */
export const placeRoutes = ({ works, accounts, context }: WorkDesk): Route[] => {
  const { store } = context;
  const inCity = (city: string, userId: number) =>
    placesFor(store, userId).filter((place) => place.city_code === city);

  // The checks run from exact to vague: a known ref returns the stored place, then similar names
  // are refused, and only then is a new place made. Repeating a request with the same ref
  // therefore adds nothing.
  const propose = (body: Json, userId: number): Place => {
    const name = readTrimmed(body, 'name', '地点名称', 40);
    const city = regionByCode(readText(body, 'city_code', '城市', 20));
    if (!name || !city) throw badRequest('请填写地点名称和城市。');
    const ref = readText(body, 'ref', '地点编号', 80);
    const known = inCity(city.code, userId);
    // Two proposals without a ref would both have an empty one, so an empty ref must not count as
    // a match.
    const same = known.find((place) => ref !== '' && place.ref === ref);
    if (same) return same;

    const similar = known.filter((place) => areSimilar(place.name, name));
    // Only the literal `true` confirms. Otherwise the 409 reply carries the similar places, so
    // that the client can offer them instead.
    if (similar.length > 0 && body.confirm_distinct !== true) {
      const candidates = similar.map(describePlace);
      throw new Refusal(409, 'place_similar_exists', '地点库里有相似的地点。', { candidates });
    }
    const all = placesOf(store);
    const isOwn = ({ pending, proposedBy }: Place) => pending && proposedBy === userId;
    if (all.filter(isOwn).length >= mostProposals) throw badRequest('你新增的地点太多了，请使用已有的地点。');
    // One above the highest id in the whole library, including proposals that this user can't see.
    // With the samples at 501 to 514, the first proposal gets 515.
    const place_id = Math.max(...all.map((place) => place.place_id)) + 1;
    const { code: city_code, short: city_name } = city;
    const place = { place_id, name, city_name, city_code, pending: true, proposedBy: userId, ref };
    all.push(place);
    return place;
  };

  return [
    get('/api/places', ({ query, userId }) => {
      const city = query.get('city') ?? '';
      const wanted = (query.get('q') ?? '').trim().toLowerCase();
      // An empty search text is contained in every name, so without this check it would list the
      // whole city.
      if (!city || !wanted) return { library: [], external: [] };
      const fits = ({ name }: { name: string }) => name.toLowerCase().includes(wanted);
      const known = inCity(city, userId);
      // Somebody else's pending proposal isn't in `known`, so its outside place is still offered
      // to this user.
      const isNew = ({ ref }: { ref: string }) => !known.some((place) => place.ref === ref);
      return {
        library: known.filter(fits).map(describePlace),
        external: outsidePlaces.filter((one) => one.city_code === city && fits(one) && isNew(one)),
      };
    }),

    get('/api/places/default-city', ({ userId }) => {
      const city = regionByCode(accounts.get(userId).regions[0] ?? '');
      return { city: city ? { code: city.code, name: city.short } : null };
    }),

    post('/api/places', ({ body, userId }) => ({ place: describePlace(propose(body, userId)) })),

    openGet('/api/image/:id/place', ({ params, userId }) => {
      const place = placeFor(store, works.get(params.id ?? '', userId).placeId, userId);
      return { place: place ? describePlace(place) : null };
    }),
    put('/api/image/:id/place', ({ params, body, userId }) => {
      const work = works.editable(params.id ?? '', userId);
      // Anything that isn't a whole number becomes null, which matches no place, and so ends in
      // the same refusal as an id that this user may not see.
      const place = placeFor(store, wholeOf(body.place_id) ?? null, userId);
      if (!place) throw badRequest('这个地点已经不存在，请重新选择。');
      work.placeId = place.place_id;
      return { place: describePlace(place) };
    }),
    remove('/api/image/:id/place', ({ params, userId }) => {
      works.editable(params.id ?? '', userId).placeId = null;
      return { place: null };
    }),
  ];
};
