import type { FeedSort } from '../../src/feed/feed-query.ts';
import type { AccountBook } from '../accounts/account-book.ts';
import { provinceOf } from '../catalog/regions.ts';
import { readerOfLines, tagsOf } from '../catalog/tags.ts';
import type { ServiceContext } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';
import { mix } from './mix.ts';
import { placeFor } from './places.ts';
import type { Deed, Work } from './work.ts';
import type { Placed } from './work-pages.ts';

/** The ids in a text such as "3,5", each once. */
export const idsOf = (list: string | null): ReadonlySet<number> =>
  new Set((list ?? '').split(',').flatMap((text) => wholeOf(text) ?? []));

/** Keeps what a search's parameters ask for: each of the tags, any of the characters, light and region. */
export function searchFilter(
  { store }: ServiceContext,
  accounts: AccountBook,
  query: URLSearchParams,
  userId: number,
): (work: Work) => boolean {
  const linesOf = readerOfLines(tagsOf(store));
  const wanted = [...idsOf(query.get('tags'))];
  const characters = idsOf(query.get('character_tags'));
  const cities = wantedCities(query, accounts.find(userId)?.regions ?? []);

  const citiesOf = ({ placeId, ownerId }: Work): readonly string[] => {
    const place = placeFor(store, placeId, userId);
    if (place) return [place.city_code];
    // The maker's own cities, also when they hide them.
    return accounts.find(ownerId)?.regions ?? [];
  };
  const hasTags = ({ tags }: Work) => {
    const lines = linesOf(tags);
    return (
      wanted.every((id) => lines.has(id)) && (characters.size === 0 || tags.some((id) => characters.has(id)))
    );
  };
  return (work) =>
    hasTags(work) &&
    (query.get('lighting') !== '1' || work.lightingUrl !== '') &&
    (!cities || citiesOf(work).some((city) => cities.includes(city)));
}

/**
 * The cities to search in; `undefined` for all. An empty list finds nothing: the user's own city is unknown.
 */
function wantedCities(query: URLSearchParams, own: readonly string[]): readonly string[] | undefined {
  const code = query.get('region_code');
  switch (query.get('region')) {
    case 'city':
      return own;
    case 'province':
      return own.flatMap(provinceOf);
    case 'custom':
      return code ? [code] : undefined;
    default:
      return undefined;
  }
}

/** The works in the order that the search asks for; `askedAt` is when it began. */
export function inOrder(works: readonly Work[], query: URLSearchParams, askedAt: number): Placed[] {
  const seed = wholeOf(query.get('seed')) ?? 0;
  const until = (deeds: readonly Deed[]) => deeds.filter(({ at }) => at <= askedAt).length;
  const placeOf = {
    time: (work: Work) => -work.createdAt,
    likes: (work: Work) => -until(work.likes),
    favorites: (work: Work) => -until(work.favorites),
    random: (work: Work) => mix(work.id, seed),
  } satisfies Record<FeedSort, (work: Work) => number>;
  const sort = query.get('sort') ?? 'random';
  const place = placeOf[Object.hasOwn(placeOf, sort) ? (sort as keyof typeof placeOf) : 'random'];
  return works.map((work) => [place(work), work]);
}
