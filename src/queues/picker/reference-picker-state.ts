import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onMembershipChange } from '../../billing/on-membership-change.ts';
import { anyWorks, newSeed, toQueryParams } from '../../feed/feed-query.ts';
import { FilterDrawerState } from '../../feed/tag-filter/filter-drawer-state.ts';
import { TagFilterState } from '../../feed/tag-filter/tag-filter-state.ts';
import { ApiError } from '../../net/api-error.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { onQueueChanged, tellQueueChanged } from '../queue-news.ts';
import { QueuePageState } from '../queue-page-state.ts';
import { QueuesApi, type QueueWithItems } from '../queues-api.ts';
import { type PickerItem, queuePath, type ReferenceType } from '../reference-queue.ts';
import { PickedPictures } from './picked-pictures.ts';
import { PickerList } from './picker-list.ts';

/** Where the pictures come from. */
export type PickerSource = 'search' | 'favorites' | 'works';

type PickerScope = Pick<
  AppScope,
  'api' | 'billingAccount' | 'deps' | 'handleApiErrorWithRecovery' | 'openRoute'
>;

/** Chooses pictures for a queue. The picks stay when another source or filter is chosen. */
export class ReferencePickerState extends QueuePageState<QueueWithItems> {
  readonly #app: PickerScope;
  readonly #api: QueuesApi;
  readonly #source = signal<PickerSource>('search');
  readonly source: ReadonlySignal<PickerSource> = this.#source;
  readonly type = signal<ReferenceType>('pose');
  readonly #list = signal(this.#newList());
  /**
   * A new list for each choice of source and filter, so that no late reply for the former choice gets into
   * it.
   */
  readonly list: ReadonlySignal<PickerList> = this.#list;
  readonly picks = new PickedPictures();
  readonly #room = signal<number | undefined>(undefined);
  /** How many more pictures the queue takes beside the picks, when the service says so. */
  readonly room = computed(() => {
    const room = this.#room.value;
    return room === undefined ? undefined : Math.max(room - this.picks.ids.value.length, 0);
  });
  readonly #isAdded = signal(false);
  readonly canAdd = computed(() => this.picks.ids.value.length > 0 && !this.#isAdded.value);
  /** The reply to adding the picks was lost: some may be in the queue. */
  #wasLost = false;

  readonly filter: TagFilterState;
  readonly drawer = new FilterDrawerState();
  readonly lighting = signal(false);
  #seed: number;

  constructor(app: PickerScope, queueId: number, source: PickerSource, type: ReferenceType) {
    super(app, queueId);
    this.#app = app;
    this.#api = new QueuesApi(app.api);
    this.#source.value = source;
    this.type.value = type;
    this.#seed = newSeed(app.deps.random);
    this.filter = new TagFilterState(app, [], '/mini-apps');
    this.include(this.filter);
    this.register(() => this.#list.peek().close());
    this.register(onMembershipChange(app.billingAccount, () => void this.showChosen()));
    this.register(onQueueChanged((id) => void (id === queueId && this.follow()), this));
    this.register(this.#followDrawer());
  }

  /** Loads the pictures for the filter each time its panel closes, however it was closed. */
  #followDrawer(): () => void {
    let wasOpen = false;
    return this.drawer.isOpen.subscribe((isOpen) => {
      if (wasOpen && !isOpen) void this.showChosen();
      wasOpen = isOpen;
    });
  }

  protected fetch(signal: AbortSignal): Promise<QueueWithItems> {
    return this.#api.fetchReferenceQueue(this.queueId, signal);
  }

  protected override accept({ items }: QueueWithItems): void {
    if (!this.#wasLost) {
      void this.showChosen();
      return;
    }
    // The pictures stay where they are under the finger: only their marks change.
    const held = new Set(items.map(({ id }) => id));
    this.#list.peek().update((shown) => shown.map((item) => ({ ...item, isInQueue: held.has(item.id) })));
  }

  #newList(): PickerList {
    return new PickerList({
      // Not `this.recover`, which tells other screens when the queue is gone: this list also loads after such
      // news, and they would wake each other without end.
      recover: (error) => handleMiniAppApiError(this.#app)(error),
      fetch: async (query, cursor, signal) => {
        const asked = { ...query, ...(cursor && { cursor }) };
        const { items, next, room } = await this.#api.fetchPickerPage(this.queueId, asked, signal);
        // `room` leaves out the picks that are in the queue already: they must not be subtracted twice.
        const held = new Set(this.reply.peek()?.items.map(({ id }) => id));
        const counted = this.picks.ids.peek().filter((id) => held.has(id)).length;
        if (!signal.aborted) this.#room.value = room === undefined ? undefined : room + counted;
        return { items, next };
      },
    });
  }

  #replaceList(): PickerList {
    this.#list.peek().close();
    this.#list.value = this.#newList();
    return this.#list.peek();
  }

  #query(source: PickerSource): Record<string, string> {
    const query = { source, lang: 'zh' };
    if (source !== 'search' || !this.filter.tree.peek()) return query;
    const tags = this.filter.splitForQuery();
    const search = { ...anyWorks, ...tags, seed: this.#seed, lighting: this.lighting.peek() };
    return { ...query, ...toQueryParams(search, false) };
  }

  /** Loads the first page for the chosen source and filter. */
  async showChosen(): Promise<void> {
    const source = this.#source.peek();
    // The search also works when the tag catalogue fails to load.
    if (source === 'search') await this.filter.ready();
    if (!this.isShown || source !== this.#source.peek()) return;
    const query = this.#query(source);
    const held = this.#list.peek();
    const isSame = JSON.stringify(query) === JSON.stringify(held.query.peek());
    await (isSame ? held : this.#replaceList()).load(query);
  }

  chooseSource(source: PickerSource): void {
    if (source === this.#source.peek()) return;
    this.#source.value = source;
    this.#replaceList();
    void this.showChosen();
  }

  /** The panel's own button also shuffles the pictures. */
  closeFilter(): void {
    this.#seed = newSeed(this.#app.deps.random);
    this.drawer.closeFilterPanel();
  }

  togglePick({ id, isInQueue }: PickerItem): void {
    if (isInQueue) return;
    if (this.room.peek() === 0 && !this.picks.ids.peek().includes(id)) {
      showSnackMessage('已到这个队列的上限，先取消几张再选。');
      return;
    }
    this.picks.toggle(id);
  }

  async confirmAdd(): Promise<void> {
    if (!this.canAdd.peek()) return;
    const ids = this.picks.ids.peek();
    const isDone = await this.run(async () => {
      const { added, skipped } = await this.#add(ids);
      this.#isAdded.value = true;
      tellQueueChanged(this.queueId, this);
      showSnackMessage(
        skipped > 0
          ? `已加入 ${added} 张；${skipped} 张已下架或不可用，已跳过。`
          : `已加入 ${added} 张图片。`,
      );
    }, this.recover);
    if (isDone) this.#app.openRoute(queuePath(this.queueId), { replace: true });
  }

  async #add(ids: readonly string[]): Promise<{ added: number; skipped: number }> {
    try {
      const reply = await this.#api.addQueueItems(this.queueId, ids, this.type.peek());
      // Pictures that an earlier try has added, whose reply was lost, count too.
      return this.#wasLost ? { ...reply, added: ids.length - reply.skipped } : reply;
    } catch (error) {
      if (error instanceof ApiError && error.fate === 'unknown') {
        this.#wasLost = true;
        // Tells this screen too: pictures that were added all the same must show as held.
        tellQueueChanged(this.queueId);
      }
      throw error;
    }
  }
}
