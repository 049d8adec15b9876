import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { Clock } from '../../platform/dependencies.ts';
import { PagedList } from '../../state/paged-list.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { type JsonObject, jsonDoubleOrNull } from '../../values/json.ts';
import type { BillingApi } from '../billing-api.ts';
import type { RecordKind } from './describe-record.ts';

export type RecordList = PagedList<JsonObject, undefined, number>;

export const recordKinds = new Map<RecordKind, string>([
  ['orders', '订单'],
  ['ledger', '积分流水'],
  ['tasks', 'AI 消费'],
]);

const daySeconds = 86_400;

/** The records of all kinds, each with a list and a failure of its own. */
export class BillingRecordsState extends ScreenState {
  readonly #clock: Clock;
  readonly #lists: Readonly<Record<RecordKind, RecordList>>;
  readonly #kind = signal<RecordKind>('orders');
  readonly kind: ReadonlySignal<RecordKind> = this.#kind;
  readonly #rangeDays = signal(90);
  /** How far back the first page goes; 0 for all of it. */
  readonly rangeDays: ReadonlySignal<number> = this.#rangeDays;
  /** How many records the first page has brought. */
  readonly #firstPages = new Map<RecordKind, number>();
  /** The lists that were last asked for an older page. */
  readonly #askedForMore = new Set<RecordList>();
  readonly list = computed(() => this.#lists[this.#kind.value]);

  constructor(api: BillingApi, clock: Clock, recover?: ErrorRecovery) {
    super();
    this.#clock = clock;
    const listOf = (kind: RecordKind): RecordList => {
      const list: RecordList = new PagedList({
        recover,
        fetch: async (_, cursor, signal) => {
          const { items, nextCursor } = await api.fetchRecords(kind, cursor, signal);
          if (cursor === undefined) this.#firstPages.set(kind, items.length);
          return { items, next: nextCursor };
        },
      });
      this.register(() => list.close());
      return list;
    };
    this.#lists = { orders: listOf('orders'), ledger: listOf('ledger'), tasks: listOf('tasks') };
  }

  /**
   * The records within the range. Once an older page has been loaded all are shown, so that there is no gap.
   */
  readonly shown = computed(() => {
    const items = this.list.value.items.value;
    const days = this.#rangeDays.value;
    const hasOlder = (items?.length ?? 0) > (this.#firstPages.get(this.#kind.value) ?? 0);
    if (!items || days === 0 || hasOlder) return items;
    const first = this.#clock.now() / 1000 - days * daySeconds;
    return items.filter(({ created }) => (jsonDoubleOrNull(created) ?? 0) >= first);
  });

  /** Loads the shown kind again, from its first page. */
  async load(): Promise<void> {
    const list = this.list.peek();
    this.#askedForMore.delete(list);
    await list.load(undefined);
  }

  async loadMore(): Promise<void> {
    const list = this.list.peek();
    this.#askedForMore.add(list);
    await list.loadMore(true);
  }

  /** What was tried last, once more. */
  retry(): Promise<void> {
    const list = this.list.peek();
    return this.#askedForMore.has(list) && list.items.peek() ? this.loadMore() : this.load();
  }

  selectKind(kind: RecordKind): void {
    this.#kind.value = kind;
    const { items, loading } = this.list.peek();
    if (!items.peek() && !loading.peek()) void this.load();
  }

  setRange(days: number): void {
    this.#rangeDays.value = days;
  }
}
