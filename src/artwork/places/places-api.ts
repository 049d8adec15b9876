import type { ApiClient } from '../../net/api-client.ts';
import { asJsonMapList, isJsonObject, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { type ImagePlace, readImagePlace } from './image-place.ts';

export interface City {
  readonly code: string;
  readonly name: string;
}

/** A place that an outside map knows and the library does not: it can be proposed. */
export interface OutsidePlace {
  readonly name: string;
  readonly cityCode: string;
  readonly district: string;
  readonly category: string;
  readonly categoryLabel: string;
  /** The place's id on the outside map. */
  readonly ref: string;
}

export interface PlaceSearchResult {
  readonly library: readonly ImagePlace[];
  readonly external: readonly OutsidePlace[];
}

export const readOutsidePlace = (json: JsonObject, searchedCity = ''): OutsidePlace => ({
  name: textOrEmpty(json.name),
  cityCode: textOrEmpty(json.city_code ?? searchedCity),
  district: textOrEmpty(json.district),
  category: textOrEmpty(json.category),
  categoryLabel: textOrEmpty(json.category_label),
  ref: textOrEmpty(json.ref),
});

/** The library of places: each city has its own. */
export class PlacesApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  /** The city in which the user is at work, as far as the service knows it. */
  async fetchDefaultCity(signal?: AbortSignal): Promise<City | undefined> {
    const options = { requireOk: false, signal };
    const { city } = await this.#client.requestJson('GET', '/api/places/default-city', options);
    return isJsonObject(city) ? { code: textOrEmpty(city.code), name: textOrEmpty(city.name) } : undefined;
  }

  /** The service's own places for a keyword, and those of an outside map that could be added. */
  async searchPlaces(cityCode: string, keyword: string, signal?: AbortSignal): Promise<PlaceSearchResult> {
    const reply = await this.#client.requestJson('GET', '/api/places', {
      query: { city: cityCode, q: keyword },
      requireOk: false,
      signal,
    });
    return {
      // A place without an id can't be chosen.
      library: asJsonMapList(reply.library).flatMap((json) => {
        const place = readImagePlace(json);
        return place?.placeId === undefined ? [] : [place];
      }),
      external: asJsonMapList(reply.external).map((place) => readOutsidePlace(place, cityCode)),
    };
  }

  /** Proposes an outside place. Where there are similar ones the service asks first: `isDistinct` is the answer. */
  async createPlace(place: OutsidePlace, { isDistinct = false } = {}): Promise<ImagePlace | null> {
    const { name, cityCode, category, ref } = place;
    const body = {
      city_code: cityCode,
      name,
      source: 'tianditu',
      ...(category && { category }),
      ...(ref && { ref }),
      ...(isDistinct && { confirm_distinct: true }),
    };
    const reply = await this.#client.requestJson('POST', '/api/places', { body });
    return readImagePlace(reply.place);
  }
}
