import { findRegions, regionByCode, regionByName } from '../catalog/regions.ts';
import { badRequest, type Call, notFound } from '../core/area.ts';
import type { Position } from '../core/position.ts';
import { wholeOf } from '../core/read-fields.ts';
import type { Store } from '../core/store.ts';
import { positionOfPlace } from '../uploads/nearby-places.ts';
import { placeFor, placesFor, placesOf } from '../works/places.ts';
import { positionOfCity } from './city-positions.ts';
import { chinaClock, clockAt, type ZoneClock } from './zone-clock.ts';

/** A point on earth whose sky is asked for. */
export interface Spot {
  readonly position: Position;
  readonly clock: ZoneClock;
  readonly location: {
    readonly name: string;
    readonly kind: 'city' | 'place';
    /** The city of a place; empty for a city. */
    readonly city_name: string;
  };
  /** How a request names it. */
  readonly where: Readonly<Record<string, string>>;
}

export const calendarPage = '/mini-apps/photo-calendar';

/** The link that opens the photo calendar on that spot and day. */
export const calendarPath = ({ where }: Spot, date: string): string =>
  `${calendarPage}?${new URLSearchParams({ ...where, date })}`;

type Where = Spot['where'];

function cityOf(code: string | undefined, where: Where): Spot {
  const region = regionByCode(code ?? '');
  const found = region && positionOfCity(region.code);
  if (!found) throw notFound('暂时没有这个城市的日照时间。');
  const name = found.capital ? `${region.short}（${found.capital}）` : region.short;
  const clock = region.level === 2 ? chinaClock : clockAt(found.position);
  return { position: found.position, clock, location: { name, kind: 'city', city_name: '' }, where };
}

export const spotOfCity = (code: string): Spot => cityOf(code, { city: code });

function placeOf(store: Store, id: string, userId: number): Spot {
  const place = placesOf(store).find((one) => one.place_id === wholeOf(id));
  if (!place) throw notFound('这个地点已经不存在，请重新选择。');
  const city = cityOf(place.city_code, { place: id });
  // A shared plan may name a place that only its proposer sees yet: partners get the light of its city.
  if (!placeFor(store, place.place_id, userId)) return city;
  // A place that was only proposed has the sky of its city.
  const position = positionOfPlace(place.name) ?? city.position;
  return { ...city, position, location: { name: place.name, kind: 'place', city_name: place.city_name } };
}

function degreesOf(text: string, most: number): number {
  const degrees = text.trim() === '' ? Number.NaN : Number(text);
  if (!(Math.abs(degrees) <= most)) throw badRequest('经纬度不对：纬度 -90 到 90，经度 -180 到 180。');
  return degrees;
}

function pointOf(lat: string, lon: string, name: string): Spot {
  const [latitude, longitude] = [degreesOf(lat, 90), degreesOf(lon, 180)];
  const written = (degrees: number) => `${Number(Math.abs(degrees).toFixed(4))}°`;
  const north = `${latitude < 0 ? '南纬' : '北纬'} ${written(latitude)}`;
  const east = `${longitude < 0 ? '西经' : '东经'} ${written(longitude)}`;
  const position = [latitude, longitude] as const;
  return {
    position,
    clock: clockAt(position),
    location: { name: name || `${north}，${east}`, kind: 'place', city_name: '' },
    where: { lat, lon, ...(name && { name }) },
  };
}

/** The point that a request names: by coordinates, a place of the library, a city's code or its name. */
export function readSpot({ query, userId }: Pick<Call, 'query' | 'userId'>, store: Store): Spot {
  const given = (key: string) => (query.get(key) ?? '').trim();
  const [lat, lon, place, city, name] = ['lat', 'lon', 'place', 'city', 'city_name'].map(given);
  if (lat && lon) return pointOf(lat, lon, given('name').slice(0, 40));
  if (place) return placeOf(store, place, userId);
  if (city) return spotOfCity(city);
  if (name) return cityOf(regionByName(name)?.code, { city_name: name });
  throw badRequest('请先选择城市或地点。');
}

/** Cities and places of the library whose name fits. */
export function findSpots(text: string, store: Store, userId: number) {
  const wanted = text.trim().toLowerCase();
  if (wanted === '') return { cities: [], places: [] };
  const places = placesFor(store, userId).filter((place) => place.name.toLowerCase().includes(wanted));
  return {
    cities: findRegions(wanted).map(({ code, short, parent_name }) => ({
      kind: 'city',
      name: short,
      detail: parent_name,
      code,
    })),
    places: places.map(({ place_id, name, city_name, pending }) => ({
      kind: 'place',
      name,
      detail: city_name,
      pending,
      place_id,
    })),
  };
}
