import { computed, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { PageState } from '../../state/page-state.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { onQueueChanged } from '../queue-news.ts';
import { type QueueLists, QueuesApi } from '../queues-api.ts';
import type { ReferenceQueue } from '../reference-queue.ts';
import { readQueueQuota } from './queue-quota.ts';

type Order = readonly number[];

const orderOf = (queues: readonly ReferenceQueue[]): Order => queues.map(({ id }) => id);

export type QueueListScope = Pick<
  AppScope,
  'api' | 'billingAccount' | 'refreshBillingAccount' | 'handleApiErrorWithRecovery'
>;

/** The user's queues in their order, and those that others share with him. */
export class QueueListState extends PageState<QueueLists> {
  readonly #app: QueueListScope;
  readonly #api: QueuesApi;
  /** The order that the service has, as far as is known. */
  readonly #saved = signal<Order>([]);
  /** The order that the user wants, until the service has saved it. */
  readonly #wanted = signal<Order | undefined>(undefined);
  #isSaving = false;
  /** How often a changed order was saved. */
  #saves = 0;
  #savesBeforeLoad = 0;

  /** The user's own queues; `undefined` until the first load has succeeded. */
  readonly own = computed(() => {
    const queues = this.reply.value?.own;
    const order = this.#wanted.value ?? this.#saved.value;
    const placeOf = ({ id }: ReferenceQueue) => {
      const place = order.indexOf(id);
      return place < 0 ? order.length : place;
    };
    return queues?.toSorted((a, b) => placeOf(a) - placeOf(b));
  });

  /** How many queues the user may have; nothing while that is unknown. */
  readonly quota = computed(() => {
    const account = this.#app.billingAccount.value;
    return account && this.reply.value && readQueueQuota(account, this.reply.value.own);
  });

  constructor(app: QueueListScope) {
    super(handleMiniAppApiError(app));
    this.#app = app;
    this.#api = new QueuesApi(app.api);
    this.register(onQueueChanged(() => void this.follow(), this));
  }

  protected fetch(signal: AbortSignal): Promise<QueueLists> {
    this.#savesBeforeLoad = this.#saves;
    return this.#api.fetchReferenceQueues(signal);
  }

  protected override accept({ own }: QueueLists): void {
    // This reply may be older than an order that was being saved meanwhile.
    const isNewest = !this.#isSaving && this.#savesBeforeLoad === this.#saves;
    if (isNewest) this.#saved.value = orderOf(own);
  }

  override async load(): Promise<void> {
    await super.load();
    if (this.isShown) await this.#app.refreshBillingAccount();
  }

  /** The moved queue takes the place of the other; those between make room. */
  moveQueue(id: number, targetId: number): void {
    const order = orderOf(this.own.peek() ?? []);
    const to = order.indexOf(targetId);
    if (id === targetId || to < 0 || !order.includes(id)) return;
    this.#wanted.value = order.filter((one) => one !== id).toSpliced(to, 0, id);
    showSnackMessage('正在保存队列顺序…');
    if (!this.#isSaving) void this.#saveOrders();
  }

  /** Saves one order at a time: queues that are moved meanwhile are saved after it. */
  async #saveOrders(): Promise<void> {
    this.#isSaving = true;
    try {
      for (let wanted = this.#wanted.peek(); wanted; wanted = this.#wanted.peek()) {
        await this.#saveOrder(wanted);
        this.#saved.value = wanted;
        this.#saves++;
        if (this.#wanted.peek() === wanted) this.#wanted.value = undefined;
      }
      this.#isSaving = false;
      if (this.isShown) showSnackMessage('队列顺序已保存。');
    } catch (error) {
      this.#isSaving = false;
      this.#wanted.value = undefined;
      await this.#tellRefusal(error);
    }
  }

  async #tellRefusal(error: unknown): Promise<void> {
    if (this.isShown) {
      showSnackMessage('排序保存失败，已恢复原顺序，请刷新后重试。');
      void this.follow();
    }
    if (!(error instanceof ApiError)) throw error;
    const isExpected = error.status === 400 || error.status === 409;
    if (!isExpected && this.isShown) await this.recover(error);
  }

  /** The answer to an earlier attempt may have been lost: the service then has the order already. */
  async #saveOrder(wanted: Order): Promise<void> {
    try {
      await this.#api.saveQueueOrder(wanted, this.#saved.peek());
    } catch (error) {
      if (!(error instanceof ApiError) || error.isSessionEnded) throw error;
      const now = await this.#api.fetchReferenceQueues().catch(() => undefined);
      if (!now || String(orderOf(now.own)) !== String(wanted)) throw error;
    }
  }
}
