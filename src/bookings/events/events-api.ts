import { type ApiClient, recordOf } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMapList, jsonIntOrNull } from '../../net/json.ts';
import { savesEnded } from '../../state/saves-under-way.ts';

export const orderIdOf = (order: JsonObject): number => jsonIntOrNull(order.booking_id) ?? 0;

const root = '/api/bookings';

/** The requests of events and of the lists that hold them. */
export class EventsApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  fetchBookingsHome(today: string, signal?: AbortSignal): Promise<JsonObject> {
    return this.#client.requestJson('GET', `${root}/home`, { query: { today }, signal });
  }

  /** The single orders of one of the `earlier_years` that the home reply names. */
  async fetchEarlierOrders(year: string, today: string, signal?: AbortSignal): Promise<JsonObject[]> {
    const options = { query: { today }, signal };
    return asJsonMapList((await this.#client.requestJson('GET', `${root}/home/${year}`, options)).standalone);
  }

  fetchArchivedEvents(signal?: AbortSignal): Promise<JsonObject> {
    return this.#client.requestJson('GET', `${root}/archived`, { signal });
  }

  setEventArchived(eventId: number, archived: boolean): Promise<JsonObject> {
    return this.#client.requestJson('POST', `${root}/events/${eventId}/archive`, { body: { archived } });
  }

  /** The `event` and its `bookings`. */
  async fetchEvent(eventId: number, today: string, signal?: AbortSignal): Promise<JsonObject> {
    const options = { query: { today }, signal };
    const reply = await this.#client.requestJson('GET', `${root}/events/${eventId}`, options);
    recordOf(reply, 'event');
    return reply;
  }

  /** Adds an event, or changes the one with that id; gives it as the service keeps it now. */
  async saveEvent(eventId: number | undefined, body: JsonObject): Promise<JsonObject> {
    const [method, path] = eventId === undefined ? ['POST', 'events'] : ['PUT', `events/${eventId}`];
    return recordOf(await this.#client.requestJson(method!, `${root}/${path}`, { body }), 'event');
  }

  deleteEvent(eventId: number): Promise<JsonObject> {
    return this.#client.requestJson('DELETE', `${root}/events/${eventId}`);
  }

  /** The status of each order of the event, once what is being saved of these has arrived. */
  async fetchOrderStatuses(
    eventId: number,
    ids: readonly number[],
    today: string,
  ): Promise<ReadonlyMap<number, number | undefined>> {
    await savesEnded(this.#client, 'order', ids);
    const { bookings } = await this.fetchEvent(eventId, today);
    return new Map(asJsonMapList(bookings).map((order) => [orderIdOf(order), jsonIntOrNull(order.status)]));
  }

  /** The orders that took the status, and those that cannot have it. */
  async setOrdersStatus(ids: readonly number[], status: number): Promise<JsonObject> {
    await savesEnded(this.#client, 'order', ids);
    return this.#client.requestJson('POST', `${root}/orders/status`, { body: { ids, status } });
  }

  /** One day's orders as a text to post. */
  fetchEventSheet(eventId: number, date: string, mode: string, signal?: AbortSignal): Promise<JsonObject> {
    return this.#client.requestJson('GET', `${root}/events/${eventId}/sheet`, {
      query: { date, mode },
      signal,
    });
  }
}
