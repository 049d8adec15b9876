import { type ReadonlySignal, signal } from '@preact/signals';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMapList, jsonIntOrNull } from '../../net/json.ts';
import { onChange } from '../../state/on-change.ts';
import { LedgerPageState, type LedgerScope } from '../frame/ledger-page-state.ts';
import { EventsApi } from './events-api.ts';

/** The events home: events by phase, and the orders that belong to none. */
export class BookingsHomePageState extends LedgerPageState<JsonObject> {
  readonly #api: EventsApi;
  readonly #refreshes = signal(0);
  /** Counts how often the user asked for everything anew: the years that stand open load again too. */
  readonly refreshes: ReadonlySignal<number> = this.#refreshes;

  constructor(app: LedgerScope) {
    super(app);
    this.#api = new EventsApi(app.api);
  }

  protected fetch(signal: AbortSignal): Promise<JsonObject> {
    return this.#api.fetchBookingsHome(this.today, signal);
  }

  refresh(): Promise<void> {
    this.#refreshes.value++;
    return this.load();
  }

  archiveEvent(event: JsonObject): Promise<boolean> {
    return this.change(async () => {
      await this.#api.setEventArchived(jsonIntOrNull(event.event_id) ?? 0, true);
      return '已归档';
    });
  }
}

/** The single orders of a year that the home page does not show by itself. */
export class EarlierOrdersState extends LedgerPageState<readonly JsonObject[]> {
  readonly #api: EventsApi;
  readonly #year: string;

  constructor(app: LedgerScope, year: string, home: BookingsHomePageState) {
    super(app);
    this.#api = new EventsApi(app.api);
    this.#year = year;
    this.register(onChange(home.refreshes, () => void this.follow()));
  }

  protected fetch(signal: AbortSignal): Promise<readonly JsonObject[]> {
    return this.#api.fetchEarlierOrders(this.#year, this.today, signal);
  }
}

export class ArchivedEventsPageState extends LedgerPageState<readonly JsonObject[]> {
  readonly #api: EventsApi;

  constructor(app: LedgerScope) {
    super(app);
    this.#api = new EventsApi(app.api);
  }

  protected async fetch(signal: AbortSignal): Promise<readonly JsonObject[]> {
    return asJsonMapList((await this.#api.fetchArchivedEvents(signal)).events);
  }

  unarchiveEvent(event: JsonObject): Promise<boolean> {
    return this.change(async () => {
      await this.#api.setEventArchived(jsonIntOrNull(event.event_id) ?? 0, false);
      return '已取消归档';
    });
  }
}
