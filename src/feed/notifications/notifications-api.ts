import type { ApiClient } from '../../net/api-client.ts';
import { asJsonMapList, type JsonObject } from '../../values/json.ts';
import { parseUnreadSummary, type UnreadSummary } from './unread-summary.ts';

export interface EventsReply {
  readonly items: readonly JsonObject[];
  /** The same, already gathered into rows; only some services do that. */
  readonly rows: readonly JsonObject[] | undefined;
}

const mostEvents = 120;

/** The requests about what has happened for the user. */
export class NotificationsApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  /** Never ends the session: the bell asks by itself. */
  async fetchSummary(signal?: AbortSignal): Promise<UnreadSummary> {
    const options = { clearSessionOnEnd: false, signal };
    return parseUnreadSummary(await this.#client.requestJson('GET', '/api/notifications', options));
  }

  /** `fresh`: what the user has not seen, by kinds. */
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

  /** `until`: the time of the last event that counts, as the service has written it; without one all do. */
  async markRead(category: string, until?: string): Promise<void> {
    const options = until ? { body: { until } } : {};
    await this.#client.requestJson('POST', `/api/notifications/read/${category}`, options);
  }
}
