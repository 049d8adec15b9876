import { regionByCode } from '../catalog/regions.ts';
import type { Json } from '../core/area.ts';
import { kilometresBetween, type Position } from '../core/position.ts';
import type { Store } from '../core/store.ts';
import { outsidePlaces } from '../works/outside-places.ts';
import { describePlace, placesFor } from '../works/places.ts';

/** The positions of the sample places, by name. */
const positions: Readonly<Record<string, Position>> = {
  '西湖 · 曲院风荷': [30.2524, 120.1286],
  外滩观景平台: [31.2397, 121.4906],
  平江路: [31.3157, 120.6301],
  鼓浪屿: [24.4475, 118.0619],
  翠湖公园: [25.0504, 102.7035],
  望江楼公园: [30.6322, 104.0899],
  杭州国际博览中心: [30.2305, 120.2409],
  老外滩小仓库影棚: [29.8835, 121.5574],
  西溪湿地: [30.2688, 120.0639],
  满陇桂雨公园: [30.2158, 120.1382],
  九号影棚: [30.3012, 120.1205],
  新天地会展中心: [30.3236, 120.1718],
  武康路: [31.2079, 121.4382],
  世博展览馆: [31.1865, 121.4895],
  太子湾公园: [30.2286, 120.1429],
  '西湖 · 曲院风荷（北门）': [30.2543, 120.1291],
  南宋御街: [30.2419, 120.1695],
  江湾国际会展中心: [30.2391, 120.2562],
  白墙影棚: [30.2084, 120.2119],
  徐家汇公园: [31.2008, 121.4418],
  甜爱路: [31.2676, 121.4829],
  星桥会展中心: [31.2214, 121.5447],
  桂花公园: [31.2942, 120.6338],
  山塘街: [31.3203, 120.6031],
  沙坡尾: [24.4386, 118.0862],
  东湖公园: [30.6142, 104.0899],
  文林街: [25.0531, 102.7011],
};

/** `undefined` for places that users have added. */
export const positionOfPlace = (name: string): Position | undefined => positions[name];

function distance(position: Position, name: string): number {
  const place = positionOfPlace(name);
  return place ? kilometresBetween(position, place) : Infinity;
}

/** In kilometres: within `there` the picture was taken at the place, within `near` the place is suggested. */
const [there, near] = [0.3, 10];
const mostOffered = 5;

/**
 * `at` is the place where the picture was taken, if its position is close enough. Otherwise `around` has
 * places nearby.
 */
export function placesNear(
  store: Store,
  userId: number,
  position: Position,
): { at?: ReturnType<typeof describePlace>; around: Json[] } {
  const library = placesFor(store, userId);
  const known = library.map((place) => ({
    away: distance(position, place.name),
    place: { ...describePlace(place), is_new: false, batch: false },
  }));
  const unknown = outsidePlaces
    .filter(({ ref }) => !library.some((place) => place.ref === ref))
    .map((place) => ({
      away: distance(position, place.name),
      place: { ...place, city_name: regionByCode(place.city_code)?.short ?? '', is_new: true, batch: false },
    }));
  const [nearest] = known.sort((a, b) => a.away - b.away);
  if (nearest && nearest.away <= there) return { at: nearest.place, around: [] };
  const around = [...known, ...unknown].filter(({ away }) => away <= near).sort((a, b) => a.away - b.away);
  return { around: around.slice(0, mostOffered).map(({ place }) => place) };
}
