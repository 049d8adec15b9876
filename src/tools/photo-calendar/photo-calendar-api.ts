import type { ApiClient } from '../../net/api-client.ts';
import { perSession } from '../../state/per-session.ts';
import { asJsonMap, asJsonMapList, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { type CalendarDay, readCalendarDay } from './calendar-day.ts';

/** A place in one of the forms that the service takes: a city, a place, coordinates or a city's name. */
export type CalendarWhere = Readonly<Record<string, string>>;

/** A city, or a place of the library, that was found by its name. */
export interface FoundSpot {
  readonly isCity: boolean;
  readonly name: string;
  readonly detail: string;
  /** The place still waits for its review. */
  readonly isPending: boolean;
  readonly where: CalendarWhere;
}

function readSpot(json: JsonObject): FoundSpot {
  const isCity = json.kind === 'city';
  return {
    isCity,
    name: textOrEmpty(json.name),
    detail: textOrEmpty(json.detail),
    isPending: json.pending === true,
    where: isCity ? { city: textOrEmpty(json.code) } : { place: textOrEmpty(json.place_id) },
  };
}

interface Summary {
  readonly loading: Promise<JsonObject>;
  reply?: JsonObject;
}

/**
 * A cache by place and day, as the sun's times never change. Each session has its own: not everybody is told
 * the name of every place.
 */
const summariesOf = perSession(() => new Map<string, Summary>());
const keyOf = (where: CalendarWhere, date: string) => JSON.stringify([where, date]);
const aborted = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
  });

const root = '/api/app/v1/photo-calendar';

/** The requests of the photo calendar. */
export class PhotoCalendarApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  /** Sun, moon and Milky Way of one day. */
  async fetchDay(where: CalendarWhere, date: string, signal: AbortSignal): Promise<CalendarDay> {
    const query = { ...where, date };
    return readCalendarDay(await this.#client.requestJson('GET', `${root}/day`, { query, signal }));
  }

  /** Cities first, then places of the library. */
  async searchLocations(q: string, signal: AbortSignal): Promise<FoundSpot[]> {
    const reply = await this.#client.requestJson('GET', `${root}/locations`, { query: { q }, signal });
    return [...asJsonMapList(reply.cities), ...asJsonMapList(reply.places)].map(readSpot);
  }

  /** The city where the user mostly works; `undefined` when the service doesn't know it. */
  async fetchDefaultLocation(signal: AbortSignal): Promise<CalendarWhere | undefined> {
    const { location } = await this.#client.requestJson('GET', `${root}/default-location`, { signal });
    const city = textOrEmpty(asJsonMap(location).city_code);
    return city ? { city } : undefined;
  }

  /** Sunrise, sunset and the good light of one day. */
  fetchSummary(where: CalendarWhere, date: string, signal: AbortSignal): Promise<JsonObject> {
    const key = keyOf(where, date);
    const { loading } = summariesOf(this.#client).get(key) ?? this.#ask(key, { ...where, date });
    return Promise.race([loading, aborted(signal)]);
  }

  /** The summary, if it is in the cache. */
  knownSummary(where: CalendarWhere, date: string): JsonObject | undefined {
    return summariesOf(this.#client).get(keyOf(where, date))?.reply;
  }

  #ask(key: string, query: Readonly<Record<string, string>>): Summary {
    const summary: Summary = { loading: this.#client.requestJson('GET', `${root}/summary`, { query }) };
    const summaries = summariesOf(this.#client);
    summaries.set(key, summary);
    summary.loading.then(
      (reply) => {
        summary.reply = reply;
      },
      () => summaries.delete(key),
    );
    return summary;
  }
}
