import { regionByCode } from '../catalog/regions.ts';
import type { HasLeft } from '../core/leavers.ts';
import { dropFrom } from '../core/lists.ts';
import type { Store } from '../core/store.ts';

/** Where works were made. */
export interface Place {
  readonly place_id: number;
  readonly name: string;
  readonly city_name: string;
  readonly city_code: string;
  /** The place waits for review: only the user who has proposed it sees it. */
  readonly pending: boolean;
  proposedBy?: number;
  /** The place's id on the map that it was taken from. */
  readonly ref?: string;
}

const demo = 1001;

const samples: readonly (readonly [name: string, cityCode: string])[] = [
  ['西湖 · 曲院风荷', '330100'],
  ['外滩观景平台', '310100'],
  ['平江路', '320500'],
  ['鼓浪屿', '350200'],
  ['翠湖公园', '530100'],
  ['望江楼公园', '510100'],
  ['杭州国际博览中心', '330100'],
  ['老外滩小仓库影棚', '330200'],
  ['西溪湿地', '330100'],
  ['满陇桂雨公园', '330100'],
  ['九号影棚', '330100'],
  ['新天地会展中心', '330100'],
  ['武康路', '310100'],
  ['世博展览馆', '310100'],
];

/** All places that works can name. */
export const placesOf = (store: Store): Place[] =>
  store.section('places', () =>
    samples.map(([name, city_code], index) => ({
      place_id: 501 + index,
      name,
      city_name: regionByCode(city_code)?.short ?? '',
      city_code,
      pending: index === 7,
      ...(index === 7 && { proposedBy: demo }),
    })),
  );

/**
 * Deletes proposed places of users who have left. Those that were reviewed, or that somebody else's plan
 * names, only lose the proposer's id.
 */
export function forgetPlaces(store: Store, hasLeft: HasLeft, isPlanned: (placeId: number) => boolean): void {
  const isLeft = ({ proposedBy = 0 }: Place) => hasLeft(proposedBy);
  dropFrom(placesOf(store), (place) => place.pending && isLeft(place) && !isPlanned(place.place_id));
  for (const place of placesOf(store).filter(isLeft)) delete place.proposedBy;
}

const isShownTo = ({ pending, proposedBy }: Place, userId: number) => !pending || proposedBy === userId;

/** What the user can choose from. */
export const placesFor = (store: Store, userId: number): Place[] =>
  placesOf(store).filter((place) => isShownTo(place, userId));

/** The place with that id, if there is one that the user may see. */
export const placeFor = (store: Store, placeId: number | null, userId: number): Place | undefined =>
  placesFor(store, userId).find((one) => one.place_id === placeId);

/** A place as clients read it. */
export const describePlace = ({ place_id, name, city_name, city_code, pending }: Place) => ({
  place_id,
  name,
  city_name,
  city_code,
  pending,
});
