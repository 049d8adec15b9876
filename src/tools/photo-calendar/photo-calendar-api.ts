import type { ApiClient } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';

/** A place in one of the forms that the service takes: a city, a place, coordinates or a city's name. */
export type CalendarWhere = Readonly<Record<string, string>>;

/** The requests of the photo calendar. */
export class PhotoCalendarApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  /** Sunrise, sunset and the good light of one day. */
  fetchSummary(where: CalendarWhere, date: string, signal?: AbortSignal): Promise<JsonObject> {
    return this.#client.requestJson('GET', '/api/app/v1/photo-calendar/summary', {
      query: { ...where, date },
      signal,
    });
  }
}
