import { type ApiClient, recordOf } from '../../net/api-client.ts';
import { savesEnded } from '../../state/saving/saves-under-way.ts';
import { noteListed } from '../../state/saving/seen-records.ts';
import {
  asJsonMapList,
  asStringList,
  type JsonObject,
  jsonIntOrNull,
  tells,
  textOrEmpty,
} from '../../values/json.ts';
import { type LedgerEvent, readLedgerEvent } from '../common/ledger-event.ts';
import { type ListedOrder, readListedOrder } from '../common/listed-order.ts';

const root = '/api/bookings';

/** What the events home shows. */
export interface LedgerHome {
  readonly events: readonly LedgerEvent[];
  /** The orders that belong to no event, without those of `earlierYears`. */
  readonly singleOrders: readonly ListedOrder[];
  readonly earlierYears: readonly { readonly year: string; readonly count: number }[];
  readonly archivedCount: number;
}

export interface EventWithOrders {
  readonly event: LedgerEvent;
  readonly orders: readonly ListedOrder[];
}

/** The requests of events and of the lists that hold them. */
export class EventsApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  #fetchHome(today: string, signal?: AbortSignal): Promise<JsonObject> {
    return this.#client.requestJson('GET', `${root}/home`, { query: { today }, signal });
  }

  async #fetchEarlierYear(year: string, today: string, signal?: AbortSignal): Promise<JsonObject[]> {
    const options = { query: { today }, signal };
    return asJsonMapList((await this.#client.requestJson('GET', `${root}/home/${year}`, options)).standalone);
  }

  #readOrders(orders: readonly JsonObject[]): ListedOrder[] {
    return noteListed(this.#client, 'order', orders.map(readListedOrder));
  }

  async #fetchEventPage(eventId: number, today: string, signal?: AbortSignal) {
    const options = { query: { today }, signal };
    const reply = await this.#client.requestJson('GET', `${root}/events/${eventId}`, options);
    return { event: recordOf(reply, 'event'), bookings: asJsonMapList(reply.bookings) };
  }

  async fetchBookingsHome(today: string, signal?: AbortSignal): Promise<LedgerHome> {
    const reply = await this.#fetchHome(today, signal);
    return {
      events: noteListed(this.#client, 'event', asJsonMapList(reply.events).map(readLedgerEvent)),
      singleOrders: this.#readOrders(asJsonMapList(reply.standalone)),
      earlierYears: asJsonMapList(reply.earlier_years).map(({ year, count }) => ({
        year: textOrEmpty(year),
        count: jsonIntOrNull(count) ?? 0,
      })),
      archivedCount: jsonIntOrNull(reply.archived_count) ?? 0,
    };
  }

  /** The single orders of one of the `earlierYears`. */
  async fetchEarlierOrders(year: string, today: string, signal?: AbortSignal): Promise<ListedOrder[]> {
    return this.#readOrders(await this.#fetchEarlierYear(year, today, signal));
  }

  async fetchArchivedEvents(signal?: AbortSignal): Promise<LedgerEvent[]> {
    const { events } = await this.#client.requestJson('GET', `${root}/archived`, { signal });
    return asJsonMapList(events).map(readLedgerEvent);
  }

  setEventArchived(eventId: number, archived: boolean): Promise<JsonObject> {
    return this.#client.requestJson('POST', `${root}/events/${eventId}/archive`, { body: { archived } });
  }

  async fetchEvent(eventId: number, today: string, signal?: AbortSignal): Promise<EventWithOrders> {
    const { event, bookings } = await this.#fetchEventPage(eventId, today, signal);
    return { event: readLedgerEvent(event), orders: this.#readOrders(bookings) };
  }

  /** The event with all its fields, for its form. */
  async fetchEventRecord(eventId: number, today: string, signal?: AbortSignal): Promise<JsonObject> {
    return (await this.#fetchEventPage(eventId, today, signal)).event;
  }

  /** The events that are not archived, as the ledger's first page lists them. */
  async fetchEventRecords(today: string): Promise<JsonObject[]> {
    return asJsonMapList((await this.#fetchHome(today)).events);
  }

  /**
   * The orders of an event, with all their fields; without an id those of no event. Of earlier years it loads
   * only the year of `date`.
   */
  async fetchOrderRecords(eventId: number | undefined, date: string, today: string): Promise<JsonObject[]> {
    if (eventId !== undefined) return (await this.#fetchEventPage(eventId, today)).bookings;
    const year = date.slice(0, 4);
    const { standalone, earlier_years } = await this.#fetchHome(today);
    const isEarlier = asJsonMapList(earlier_years).some((one) => one.year === year);
    return [...asJsonMapList(standalone), ...(isEarlier ? await this.#fetchEarlierYear(year, today) : [])];
  }

  /**
   * Adds an event, or changes the one with that id. Gives it as it is now; `undefined` when the reply to a change says
   * only that it is done.
   */
  async saveEvent(eventId: number | undefined, body: JsonObject): Promise<JsonObject | undefined> {
    const [method, path] = eventId === undefined ? ['POST', 'events'] : ['PUT', `events/${eventId}`];
    const reply = await this.#client.requestJson(method!, `${root}/${path}`, { body });
    return eventId === undefined || tells(reply, 'event') ? recordOf(reply, 'event') : undefined;
  }

  deleteEvent(eventId: number): Promise<JsonObject> {
    return this.#client.requestJson('DELETE', `${root}/events/${eventId}`);
  }

  /** The status of each order of the event. Waits for forms that are saving one of `ids`. */
  async fetchOrderStatuses(
    eventId: number,
    ids: readonly number[],
    today: string,
  ): Promise<ReadonlyMap<number, number>> {
    await savesEnded(this.#client, 'order', ids);
    const { orders } = await this.fetchEvent(eventId, today);
    return new Map(orders.map(({ id, status }) => [id, status]));
  }

  /** How many orders took the status, and how many cannot have it. */
  async setOrdersStatus(ids: readonly number[], status: number) {
    await savesEnded(this.#client, 'order', ids);
    const reply = await this.#client.requestJson('POST', `${root}/orders/status`, { body: { ids, status } });
    return { updated: asStringList(reply.updated).length, skipped: asStringList(reply.skipped).length };
  }

  /** One day's orders as a text to post. */
  async fetchEventSheet(eventId: number, date: string, mode: string, signal?: AbortSignal): Promise<string> {
    const options = { query: { date, mode }, signal };
    return textOrEmpty(
      (await this.#client.requestJson('GET', `${root}/events/${eventId}/sheet`, options)).text,
    );
  }
}
