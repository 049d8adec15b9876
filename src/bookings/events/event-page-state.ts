import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { formatMonthDayWeekday } from '../../values/days.ts';
import { orderStatus } from '../common/ledger-codes.ts';
import type { ListedOrder } from '../common/listed-order.ts';
import { LedgerPageState, type LedgerScope } from '../frame/ledger-page-state.ts';
import { dayFilterOf } from './day-filters.ts';
import { EventsApi, type EventWithOrders } from './events-api.ts';

/** One event with its orders, some of which may be ticked to change their status together. */
export class BookingEventPageState extends LedgerPageState<EventWithOrders> {
  readonly eventId: number;
  readonly #api: EventsApi;
  readonly #dayFilter: Signal<string>;
  readonly #bulkMode = signal(false);
  readonly bulkMode: ReadonlySignal<boolean> = this.#bulkMode;
  /** The ticked orders, each with the status that it had then. */
  readonly #ticked = signal<ReadonlyMap<number, number>>(new Map());
  readonly selectedIds = computed((): ReadonlySet<number> => new Set(this.#ticked.value.keys()));

  readonly event = computed(() => this.reply.value?.event);
  readonly orders = computed(() => this.reply.value?.orders ?? []);
  readonly dates = computed(() => this.event.value?.dates ?? []);
  readonly isArchived = computed(() => this.event.value?.isArchived === true);

  /** The days to filter by. With a single entry the page shows no filter. */
  readonly filterOptions = computed((): readonly (readonly [string, string])[] => {
    const dates = this.dates.value;
    if (dates.length < 2) return [['all', '全部']];
    const hasUndated = this.orders.value.some((order) => !order.date);
    return [
      ['all', '全部'],
      ...dates.map((date) => [date, formatMonthDayWeekday(date)] as const),
      ...(hasUndated ? [['none', '未定日期'] as const] : []),
    ];
  });

  /** The chosen day, or "all" once it is no longer offered: it would go on hiding the other orders. */
  readonly dayFilter = computed(() => {
    const chosen = this.#dayFilter.value;
    return this.filterOptions.value.some(([value]) => value === chosen) ? chosen : 'all';
  });

  readonly shownOrders = computed(() => {
    const filter = this.dayFilter.value;
    if (filter === 'all') return this.orders.value;
    return this.orders.value.filter((order) => order.date === (filter === 'none' ? '' : filter));
  });

  /** The orders shown may lie on more than one day. */
  readonly mixesDays = computed(() => {
    const [first, ...more] = this.dates.value;
    if (this.dayFilter.value !== 'all') return false;
    return more.length > 0 || this.orders.value.some((order) => order.date !== first);
  });

  /** A new order is for the day that the page shows. */
  readonly newOrderRoute = computed(() => {
    const day = this.dayFilter.value;
    const date = this.dates.value.includes(day) ? `&date=${day}` : '';
    return `/mini-apps/bookings/new?event=${this.eventId}${date}`;
  });

  constructor(app: LedgerScope & Pick<AppScope, 'session'>, eventId: number) {
    super(app);
    this.eventId = eventId;
    this.#api = new EventsApi(app.api);
    this.#dayFilter = dayFilterOf(app, eventId);
  }

  protected fetch(signal: AbortSignal): Promise<EventWithOrders> {
    return this.#api.fetchEvent(this.eventId, this.today, signal);
  }

  setDayFilter(filter: string): void {
    this.#dayFilter.value = filter;
  }

  toggleBulkMode(): void {
    this.#setBulkMode(!this.#bulkMode.value);
  }

  /** False when there was nothing to leave. */
  leaveBulkMode(): boolean {
    const wasOn = this.#bulkMode.value;
    this.#setBulkMode(false);
    return wasOn;
  }

  #setBulkMode(isOn: boolean): void {
    batch(() => {
      this.#bulkMode.value = isOn;
      this.#ticked.value = new Map();
    });
  }

  setOrderSelected({ id, status }: Pick<ListedOrder, 'id' | 'status'>, selected: boolean): void {
    const ticked = new Map(this.#ticked.value);
    if (selected) ticked.set(id, status);
    else ticked.delete(id);
    this.#ticked.value = ticked;
  }

  toggleArchive(): Promise<boolean> {
    const wasArchived = this.isArchived.value;
    return this.change(async () => {
      await this.#api.setEventArchived(this.eventId, !wasArchived);
      return wasArchived ? '已取消归档' : '已归档';
    });
  }

  /**
   * Gives the ticked orders one status; the ticks stay when that fails. An order whose status another phone
   * has changed since it was ticked is left out.
   */
  async setStatusForSelection(status: number): Promise<void> {
    const ticked = this.#ticked.value;
    if (ticked.size === 0) return;
    if (status === orderStatus.cancelled && !(await this.#confirmCancelling(ticked))) return;
    const isDone = await this.change(async () => {
      const now = await this.#api.fetchOrderStatuses(this.eventId, [...ticked.keys()], this.today);
      // Orders that have the new status already may have it from a try whose reply was lost: they count as
      // changed.
      const ids = [...ticked]
        .filter(([id, before]) => now.has(id) && [before, status].includes(now.get(id)!))
        .map(([id]) => id);
      const nothing = { updated: 0, skipped: 0 };
      const { updated, skipped } = ids.length > 0 ? await this.#api.setOrdersStatus(ids, status) : nothing;
      const changed = ticked.size - ids.length;
      return [
        `已改 ${updated} 单`,
        ...(skipped ? [`${skipped} 单不需要修图，没有改`] : []),
        ...(changed ? [`${changed} 单状态刚有变化，没有改`] : []),
      ].join('；');
    });
    if (isDone) this.leaveBulkMode();
  }

  /** Cancelling overwrites the present statuses, also of ticked orders that the day filter hides. */
  #confirmCancelling(ticked: ReadonlyMap<number, unknown>): Promise<boolean> {
    const shown = this.shownOrders.peek().filter((order) => ticked.has(order.id)).length;
    const hidden = ticked.size - shown;
    return showConfirmDialog({
      message: `把选中的 ${ticked.size} 单改为“取消”？${hidden > 0 ? `其中 ${hidden} 单不在当前显示的日期里。` : ''}`,
      cancelLabel: '返回',
      confirmLabel: `取消 ${ticked.size} 单`,
      danger: true,
      confirmTestId: 'bk-cancel-ok',
    });
  }
}

export type TimeOfDay = 'am' | 'pm' | 'eve' | 'none';

export const timesOfDay: readonly (readonly [TimeOfDay, string])[] = [
  ['am', '上午'],
  ['pm', '下午'],
  ['eve', '晚上'],
  ['none', '未定时间'],
];

export function timeOfDayBucket({ startTime }: Pick<ListedOrder, 'startTime'>): TimeOfDay {
  if (startTime.length < 2) return 'none';
  const hour = Number(startTime.slice(0, 2)) || 0;
  return hour < 12 ? 'am' : hour < 18 ? 'pm' : 'eve';
}
