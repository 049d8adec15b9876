import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { joinOnce, PagedList } from '../../state/paged-list.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { AlertOptions, PhotoAlert } from './photo-alert.ts';
import { type AlertQuery, PhotoAlertsApi } from './photo-alerts-api.ts';
import { onAlertsChanged } from './subscription-news.ts';

/** The alerts of the user's cities or of all, by numbered pages. */
export class AlertListState extends PagedList<PhotoAlert, AlertQuery, number> {
  readonly #api: PhotoAlertsApi;
  readonly #wanted = signal<AlertQuery>({ scope: 'mine' });
  /** The scope and the group that the user has chosen. */
  readonly wanted: ReadonlySignal<AlertQuery> = this.#wanted;
  /** The loaded alerts; nothing while they still belong to a former choice. */
  readonly alerts = computed(() => (this.query.value === this.#wanted.value ? this.items.value : undefined));
  /** Whether the user subscribes to anything, as the last page said. */
  readonly isSubscribed: ReadonlySignal<boolean>;
  #retry = () => this.refresh();
  readonly #options = signal<AlertOptions | undefined>(undefined);
  readonly options: ReadonlySignal<AlertOptions | undefined> = this.#options;

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>) {
    const api = new PhotoAlertsApi(app.api);
    const isSubscribed = signal(true);
    super({
      fetch: async (query, from = 1, signal) => {
        const { items, page, hasMore, ...reply } = await api.fetchPage(query, from, signal);
        isSubscribed.value = reply.isSubscribed;
        return { items, next: hasMore ? page + 1 : undefined };
      },
      recover: async (error) => {
        await handleMiniAppApiError(app)(error);
        // Counts as handled in any case: the page shows the message above the list.
        return true;
      },
    });
    this.#api = api;
    this.isSubscribed = isSubscribed;
    this.register(onAlertsChanged(() => void this.refresh()));
  }

  override async load(): Promise<void> {
    await Promise.all([this.refresh(), this.loadMissing()]);
  }

  refresh(): Promise<void> {
    this.#retry = () => this.refresh();
    return super.load(this.#wanted.peek());
  }

  override async loadMore(again = false): Promise<void> {
    this.#retry = () => this.loadMore(true);
    await super.loadMore(again);
    // The user is at the end of the list and can't see the message above it.
    const problem = this.loadError.peek();
    if (again && problem && this.isShown) showSnackMessage(problem);
  }

  /** Repeats the load that failed. */
  async retry(): Promise<void> {
    await Promise.all([this.#retry(), this.loadMissing()]);
  }

  /** Loads the options beside the list, unless they are there. */
  async loadMissing(): Promise<void> {
    if (this.#options.peek()) return;
    const options = await this.newestIfAny('options', (signal) => this.#api.fetchOptions(signal));
    if (options) this.#options.value = options;
  }

  /** Choosing the present scope or group again reloads the alerts. */
  choose(change: Partial<AlertQuery>): Promise<void> {
    const former = this.#wanted.peek();
    const next = { ...former, ...change };
    if (next.scope !== former.scope || next.group !== former.group) this.#wanted.value = next;
    return this.refresh();
  }

  protected override join(held: readonly PhotoAlert[], more: readonly PhotoAlert[]): readonly PhotoAlert[] {
    return joinOnce(held, more, ({ id }) => id);
  }
}
