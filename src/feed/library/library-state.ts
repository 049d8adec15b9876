import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { listPageOf } from '../../artwork/image-page.ts';
import { WorkList } from '../../artwork/work-list.ts';
import { onMembershipChange } from '../../billing/on-membership-change.ts';
import type { ApiError } from '../../net/api-error.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { textOrEmpty } from '../../values/json.ts';
import { type LibrarySort, ProfileApi } from '../profile-api.ts';
import type { LibraryStatus } from './library-status.ts';

/** "私人图库": works that nobody else sees, until they are released. */
export class LibraryState extends WorkList<LibrarySort> {
  readonly #app: Pick<AppScope, 'api' | 'billingAccount' | 'handleApiErrorWithRecovery' | 'openRoute'>;
  readonly #api: ProfileApi;
  readonly #status = signal<LibraryStatus | undefined>(undefined);
  /** `undefined` until the first load has succeeded. */
  readonly status: ReadonlySignal<LibraryStatus | undefined> = this.#status;
  readonly #isLocked = signal(false);
  /** Only members have a library. */
  readonly isLocked: ReadonlySignal<boolean> = this.#isLocked;
  readonly #endText = signal('');
  /** What happened to a former member's library; empty for users who never had one. */
  readonly endText: ReadonlySignal<string> = this.#endText;
  readonly #wantedSort = signal<LibrarySort>('newest');
  /** The order of the works shown, or of the list that is loading. */
  readonly sort = computed(() =>
    this.loading.value === 'list' ? this.#wantedSort.value : (this.query.value ?? this.#wantedSort.value),
  );
  #isFollowing = false;
  #mayHaveGrown = false;

  constructor(app: Pick<AppScope, 'api' | 'billingAccount' | 'handleApiErrorWithRecovery' | 'openRoute'>) {
    super({
      fetch: async (sort, cursor, signal) => {
        const page = await this.#api.fetchLibraryPage(sort, cursor, signal);
        if (!signal.aborted) this.#takeStatus(page.status);
        return listPageOf(page);
      },
      recover: (error) => this.#recover(error),
    });
    this.#app = app;
    this.#api = new ProfileApi(app.api);
    this.register(onMembershipChange(app.billingAccount, () => void this.load()));
  }

  #takeStatus(status: LibraryStatus): void {
    this.#status.value = status;
    this.#isLocked.value = false;
  }

  async #recover(error: ApiError): Promise<boolean> {
    if (error.code === 'membership_required') {
      this.#endText.value = textOrEmpty(error.details.library_ended);
      this.#isLocked.value = true;
      return true;
    }
    return (await this.#app.handleApiErrorWithRecovery(error, { returnTo: '/library' })) || this.#isFollowing;
  }

  override load(sort: LibrarySort = this.sort.peek()): Promise<void> {
    this.#mayHaveGrown = false;
    this.#wantedSort.value = sort;
    return super.load(sort);
  }

  /**
   * Loads again after a change that the user made. A failure is not told: it would cover the message about
   * the change.
   */
  async follow(): Promise<void> {
    this.#isFollowing = true;
    try {
      await this.load();
    } finally {
      this.#isFollowing = false;
    }
  }

  /** For the button "加载更多", which tells a failure. */
  async loadNext(): Promise<void> {
    await this.loadMore(true);
    if (this.isShown && !this.#isLocked.peek()) showSnackMessage(this.loadError.peek());
  }

  openUpload(): void {
    this.#mayHaveGrown = true;
    this.#app.openRoute('/upload?dest=library');
  }

  /**
   * Loads again after a failure, or when the user may come back from uploading. Otherwise only checks for
   * changes made on other pages or phones.
   */
  async catchUp(leftAt?: number): Promise<void> {
    if (this.loadError.peek() || this.#mayHaveGrown || this.works.peek()?.length === 0) await this.load();
    else await this.comeBack(leftAt);
  }

  /** Which of these works are still in the library, as the service has it now. */
  async stillKept(ids: readonly string[]): Promise<string[]> {
    const kept = new Set<string>();
    let next: string | undefined;
    do {
      const page = listPageOf(await this.#api.fetchLibraryPage(this.sort.peek(), next, this.closed));
      for (const { imageId } of page.items) kept.add(imageId);
      next = page.next;
    } while (next !== undefined && !ids.every((id) => kept.has(id)));
    return ids.filter((id) => kept.has(id));
  }
}
