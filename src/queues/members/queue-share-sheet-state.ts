import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onMembershipChange } from '../../billing/on-membership-change.ts';
import { ApiError } from '../../net/api-error.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { tellQueueChanged } from '../queue-news.ts';
import { QueuePageState } from '../queue-page-state.ts';
import { QueuesApi } from '../queues-api.ts';
import type { QueueMembers, QueueUser } from './queue-members.ts';

/** The fans whom the service has found for a text; all fans for an empty one. */
interface FoundFans {
  readonly search: string;
  readonly fans: readonly QueueUser[];
}

type ShareSheetScope = Pick<AppScope, 'account' | 'api' | 'billingAccount' | 'handleApiErrorWithRecovery'>;

const searchPauseMs = 220;

/** The members of a queue. The owner chooses them among their fans; members may leave. */
export class QueueShareSheetState extends QueuePageState<QueueMembers> {
  readonly #api: QueuesApi;
  readonly #account: ShareSheetScope['account'];
  readonly #found = signal<FoundFans | undefined>(undefined);
  readonly found: ReadonlySignal<FoundFans | undefined> = this.#found;
  readonly #changing = signal<number | undefined>(undefined);
  /** The user who is being added or removed. */
  readonly changing = computed(() => (this.busy.value ? this.#changing.value : undefined));
  readonly keyword = signal('');
  #timer: ReturnType<typeof setTimeout> | undefined;

  /**
   * The owner's fans. Before them the members who no longer follow the owner, so that they can be removed
   * too.
   */
  readonly listed = computed((): readonly QueueUser[] => {
    const { search, fans } = this.#found.value ?? { search: '', fans: [] };
    if (search) return fans;
    const ids = new Set(fans.map(({ id }) => id));
    const others = this.reply.value?.members.filter(({ id }) => !ids.has(id)) ?? [];
    return [...others.map((user) => ({ ...user, isShared: true })), ...fans];
  });

  constructor(app: ShareSheetScope, queueId: number) {
    super(app, queueId);
    this.#api = new QueuesApi(app.api);
    this.#account = app.account;
    this.register(onMembershipChange(app.billingAccount, () => void this.load()));
    this.register(() => clearTimeout(this.#timer));
  }

  protected fetch(signal: AbortSignal): Promise<QueueMembers> {
    return this.#api.fetchQueueMembers(this.queueId, signal);
  }

  protected override accept({ isOwner }: QueueMembers): void {
    if (isOwner) void this.loadFans();
  }

  isMe({ id }: QueueUser): boolean {
    return id !== undefined && id === this.#account.value?.uid;
  }

  onSearchChanged(text: string): void {
    this.keyword.value = text;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.loadFans(), searchPauseMs);
  }

  async loadFans(): Promise<void> {
    const search = this.keyword.peek().trim();
    if (!this.#found.peek()) this.showError('');
    try {
      const fans = await this.newest('fans', (signal) =>
        this.#api.fetchQueueFans(this.queueId, search, signal),
      );
      if (fans) this.#found.value = { search, fans };
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      // The list on display already answers this search.
      if (this.#found.peek()?.search !== search) this.showError(error.message);
    }
  }

  /** Shares the queue with somebody, or no longer. */
  async toggleFanShare(user: QueueUser): Promise<void> {
    const { id, name, isShared } = user;
    if (id === undefined || this.busy.peek()) return;
    this.showError('');
    if (isShared && !(await this.#confirmRemoval(name))) return;
    this.#changing.value = id;
    await this.#change(async () => {
      const members = isShared
        ? await this.#api.removeQueueMember(this.queueId, id)
        : await this.#api.addQueueMember(this.queueId, id);
      this.#show({ ...user, isShared: !isShared }, members);
      // Not awaited: the change is done, even if the lists can't be loaded after it. The fans load in any case: an
      // earlier load of them, whose late answer would undo the change, ends with that.
      void this.loadFans();
      if (!members) void this.follow();
      tellQueueChanged(this.queueId);
    });
  }

  /** Shows a change as it was sent, and the members as the reply tells them, if it does. */
  #show(changed: QueueUser, told: QueueMembers | undefined): void {
    const found = this.#found.peek();
    const shown = this.reply.peek();
    const isOther = ({ id }: QueueUser) => id !== changed.id;
    batch(() => {
      if (found)
        this.#found.value = { ...found, fans: found.fans.map((fan) => (isOther(fan) ? fan : changed)) };
      const others = shown?.members.filter(isOther) ?? [];
      const members = changed.isShared ? [...others, changed] : others;
      if (told ?? shown) this.replace(told ?? { ...shown!, members });
    });
  }

  #confirmRemoval(name: string): Promise<boolean> {
    return showConfirmDialog({
      message: `不再共享给 ${name}？对方将无法再查看和编辑这个队列。`,
      confirmLabel: '确定',
    });
  }

  /** True when the user has left the queue. */
  async leaveQueue(): Promise<boolean> {
    const userId = this.#account.peek()?.uid;
    if (userId === undefined || this.busy.peek()) return false;
    const isMeant = await showConfirmDialog({
      message: '退出这个共享队列？退出后将无法再查看它。',
      confirmLabel: '退出共享',
      danger: true,
      confirmTestId: 'rq-leave-ok',
    });
    if (!isMeant) return false;
    return this.#change(async () => {
      await this.#api.leaveQueue(this.queueId, userId);
    });
  }

  #change(change: () => Promise<void>): Promise<boolean> {
    return this.run(change, (error) => {
      // The change may have been made although its reply was lost.
      if (error.fate === 'unknown') {
        void this.follow();
        tellQueueChanged(this.queueId);
      }
      return this.recover(error);
    });
  }
}
