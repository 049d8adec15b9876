import type { ApiClient, RequestOptions, SessionOptions } from '../../net/api-client.ts';
import { asJsonMapList, type JsonObject } from '../../values/json.ts';
import { parseUnreadSummary, type UnreadSummary } from './unread-summary.ts';

export interface EventsReply {
  readonly items: readonly JsonObject[];
  /** The events gathered into rows; `undefined` from services that don't do that. */
  readonly rows: readonly JsonObject[] | undefined;
}

const mostEvents = 120;

/** The requests about what has happened for the user. */
export class NotificationsApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  async fetchSummary(options?: RequestOptions & SessionOptions): Promise<UnreadSummary> {
    return parseUnreadSummary(await this.#client.requestJson('GET', '/api/notifications', options));
  }

  /** `fresh`: how many events of each kind the user has not seen, as `freshCountsText` writes it. */
  async fetchEvents(category: string, fresh: string, signal?: AbortSignal): Promise<EventsReply> {
    const query = {
      limit: String(mostEvents),
      tz_offset: String(new Date(this.#client.clock.now()).getTimezoneOffset()),
      ...(fresh && { fresh }),
    };
    const path = `/api/notifications/events/${category}`;
    const { items, rows } = await this.#client.requestJson('GET', path, { query, signal });
    return { items: asJsonMapList(items), rows: Array.isArray(rows) ? asJsonMapList(rows) : undefined };
  }

  /** Marks the events up to the time `until`, written as the service has sent it; without it all of them. */
  async markRead(category: string, until?: string): Promise<void> {
    const options = until ? { body: { until } } : {};
    await this.#client.requestJson('POST', `/api/notifications/read/${category}`, options);
  }
}
