import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { generalFailure, PageState } from '../../state/page-state.ts';
import { asJsonMapList, type JsonObject, jsonIntOrNull } from '../../values/json.ts';
import { CreatorCardApi } from '../service/creator-card-api.ts';

interface StatsPeriod {
  readonly days: number;
  /** The longer ones are for members. */
  readonly isAllowed: boolean;
}

const usualPeriods: readonly StatsPeriod[] = [7, 30, 90].map((days) => ({ days, isAllowed: days === 7 }));

/** The start page of the user's own card: its address, and how often it was visited. */
export class CardHomeState extends PageState<JsonObject> {
  readonly #api: CreatorCardApi;
  readonly #days = signal(7);
  readonly days: ReadonlySignal<number> = this.#days;
  readonly #stats = signal<JsonObject | undefined>(undefined);
  /** Of the last period that has loaded. */
  readonly stats: ReadonlySignal<JsonObject | undefined> = this.#stats;
  readonly #statsError = signal('');
  readonly statsError: ReadonlySignal<string> = this.#statsError;
  readonly periods: ReadonlySignal<readonly StatsPeriod[]> = computed(() => {
    const stats = this.#stats.value;
    if (!stats) return usualPeriods;
    return asJsonMapList(stats.options).map(({ days, allowed }) => ({
      days: jsonIntOrNull(days) ?? 7,
      isAllowed: allowed === true,
    }));
  });

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>) {
    super((error) => app.handleApiErrorWithRecovery(error));
    this.#api = new CreatorCardApi(app.api);
  }

  protected fetch(signal: AbortSignal): Promise<JsonObject> {
    return this.#api.fetchHome(signal);
  }

  override async load(): Promise<void> {
    await Promise.all([super.load(), this.loadStats(this.#days.peek())]);
  }

  /** When new figures fail to load, those shown stay. The error is only shown while there are none. */
  protected override async follow(): Promise<void> {
    const days = this.#days.peek();
    if (!this.#stats.peek()) {
      await Promise.all([this.loadStats(days), super.follow()]);
      return;
    }
    const figures = this.newestIfAny('stats', (signal) => this.#api.fetchStats(days, signal));
    const [stats] = await Promise.all([figures, super.follow()]);
    if (!stats) return;
    batch(() => {
      this.#stats.value = stats;
      this.#statsError.value = '';
    });
  }

  /** The figures of another period; those shown stay until the new ones are there. */
  async loadStats(days: number): Promise<void> {
    batch(() => {
      this.#days.value = days;
      this.#statsError.value = '';
    });
    try {
      const stats = await this.newest('stats', (signal) => this.#api.fetchStats(days, signal));
      if (stats) this.#stats.value = stats;
    } catch (error) {
      this.#statsError.value = error instanceof ApiError ? error.message : generalFailure;
      if (!(error instanceof ApiError)) throw error;
    }
  }
}
