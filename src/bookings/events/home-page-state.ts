import type { LedgerEvent } from '../common/ledger-event.ts';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import type { ListedOrder } from '../common/listed-order.ts';
import { LedgerPageState, type LedgerScope } from '../frame/ledger-page-state.ts';
import { EventsApi, type LedgerHome } from './events-api.ts';

/** The events home: events by phase, and the orders that belong to none. */
export class BookingsHomePageState extends LedgerPageState<LedgerHome> {
  readonly #api: EventsApi;

  constructor(app: LedgerScope) {
    super(app);
    this.#api = new EventsApi(app.api);
  }

  protected fetch(signal: AbortSignal): Promise<LedgerHome> {
    return this.#api.fetchBookingsHome(this.today, signal);
  }

  /** For a pull to refresh: the earlier years that are open load again too. */
  refresh(): Promise<void> {
    tellLedgerChanged(this);
    return this.load();
  }

  archiveEvent({ id }: LedgerEvent): Promise<boolean> {
    return this.change(async () => {
      await this.#api.setEventArchived(id, true);
      return '已归档';
    });
  }
}

/** The single orders of an earlier year, which load once the user opens it. */
export class EarlierOrdersState extends LedgerPageState<readonly ListedOrder[]> {
  readonly #api: EventsApi;
  readonly #year: string;

  constructor(app: LedgerScope, year: string) {
    super(app);
    this.#api = new EventsApi(app.api);
    this.#year = year;
  }

  protected fetch(signal: AbortSignal): Promise<readonly ListedOrder[]> {
    return this.#api.fetchEarlierOrders(this.#year, this.today, signal);
  }
}

export class ArchivedEventsPageState extends LedgerPageState<readonly LedgerEvent[]> {
  readonly #api: EventsApi;

  constructor(app: LedgerScope) {
    super(app);
    this.#api = new EventsApi(app.api);
  }

  protected fetch(signal: AbortSignal): Promise<readonly LedgerEvent[]> {
    return this.#api.fetchArchivedEvents(signal);
  }

  unarchiveEvent({ id }: LedgerEvent): Promise<boolean> {
    return this.change(async () => {
      await this.#api.setEventArchived(id, false);
      return '已取消归档';
    });
  }
}
