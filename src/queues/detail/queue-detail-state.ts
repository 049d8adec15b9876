import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onQueueChanged, tellQueueChanged } from '../queue-news.ts';
import { QueuePageState } from '../queue-page-state.ts';
import { QueuesApi, type QueueWithItems } from '../queues-api.ts';
import { groupItemsByType, type ReferenceType, referenceTypes } from '../reference-queue.ts';

export type QueueFilter = 'all' | ReferenceType;

export type QueueDetailScope = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;

/** One queue: its pictures by type, and whether others use it too. */
export class QueueDetailState extends QueuePageState<QueueWithItems> {
  readonly #api: QueuesApi;
  readonly #isShared = signal(false);
  readonly isShared: ReadonlySignal<boolean> = this.#isShared;
  readonly #chosen = signal<QueueFilter>('all');

  /** Type by type: the order in which the pictures are held up against the scene. */
  readonly items = computed(() => groupItemsByType(this.reply.value?.items ?? []));
  /** The pictures of each type that has some. */
  readonly sections = computed(() =>
    referenceTypes
      .map((type) => ({ type, items: this.items.value.filter((item) => item.type === type) }))
      .filter(({ items }) => items.length > 0),
  );
  /** A type of which nothing is left shows all. */
  readonly filter = computed(() =>
    this.sections.value.some(({ type }) => type === this.#chosen.value) ? this.#chosen.value : 'all',
  );
  readonly shownSections = computed(() => {
    const filter = this.filter.value;
    return this.sections.value.filter(({ type }) => filter === 'all' || type === filter);
  });

  constructor(app: QueueDetailScope, queueId: number) {
    super(app, queueId);
    this.#api = new QueuesApi(app.api);
    this.register(onQueueChanged((id) => void (id === queueId && this.follow()), this));
  }

  protected fetch(signal: AbortSignal): Promise<QueueWithItems> {
    return this.#api.fetchReferenceQueue(this.queueId, signal);
  }

  /** When a partner has changed the queue, the list of queues behind this page has to load again too. */
  override async load(): Promise<void> {
    const before = this.reply.peek()?.queue;
    await super.load();
    const now = this.reply.peek()?.queue;
    if (before && now && JSON.stringify(before) !== JSON.stringify(now)) tellQueueChanged(this.queueId, this);
  }

  protected override accept(): void {
    void this.#loadMembers();
  }

  /** Only the badge for shared queues depends on it: after a failure it stays as it was. */
  async #loadMembers(): Promise<void> {
    const reply = await this.newestIfAny('members', (signal) =>
      this.#api.fetchQueueMembers(this.queueId, signal),
    );
    if (!reply) return;
    this.#isShared.value = reply.members.some(({ hasAccepted }) => hasAccepted);
  }

  choose(filter: QueueFilter): void {
    this.#chosen.value = filter;
  }
}
