import type { ApiClient } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';

/** A place in one of the forms that the service takes: a city, a place, coordinates or a city's name. */
export type CalendarWhere = Readonly<Record<string, string>>;

interface Summary {
  readonly loading: Promise<JsonObject>;
  reply?: JsonObject;
}

/** What was asked for already, by place and day: the sun keeps to it. */
const summaries = new WeakMap<ApiClient, Map<string, Summary>>();
const keyOf = (where: CalendarWhere, date: string) => JSON.stringify([where, date]);
const aborted = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
  });

/** The requests of the photo calendar. */
export class PhotoCalendarApi {
  readonly #client: ApiClient;

  readonly #summaries: Map<string, Summary>;

  constructor(client: ApiClient) {
    this.#client = client;
    this.#summaries = summaries.get(client) ?? new Map();
    summaries.set(client, this.#summaries);
  }

  /** Sunrise, sunset and the good light of one day. */
  fetchSummary(where: CalendarWhere, date: string, signal: AbortSignal): Promise<JsonObject> {
    const key = keyOf(where, date);
    const { loading } = this.#summaries.get(key) ?? this.#ask(key, { ...where, date });
    return Promise.race([loading, aborted(signal)]);
  }

  /** The same, as far as it is there already. */
  knownSummary(where: CalendarWhere, date: string): JsonObject | undefined {
    return this.#summaries.get(keyOf(where, date))?.reply;
  }

  #ask(key: string, query: Readonly<Record<string, string>>): Summary {
    const path = '/api/app/v1/photo-calendar/summary';
    const summary: Summary = { loading: this.#client.requestJson('GET', path, { query }) };
    this.#summaries.set(key, summary);
    summary.loading.then(
      (reply) => {
        summary.reply = reply;
      },
      () => this.#summaries.delete(key),
    );
    return summary;
  }
}
