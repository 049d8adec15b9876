import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../net/api-error.ts';
import { showSnackMessage } from '../ui/layers/messages.tsx';
import { generalFailure } from './page-state.ts';
import { type ErrorRecovery, ScreenState } from './screen-state.ts';

/** One page of a list. `next` leads to the following one; without it the list is whole. */
export interface ListPage<Item, Cursor = string> {
  readonly items: readonly Item[];
  readonly next?: Cursor;
  /** How many there are in all, where the service says it. */
  readonly total?: number;
}

interface PagedListOptions<Item, Query, Cursor> {
  readonly fetch: (
    query: Query,
    from: Cursor | undefined,
    signal: AbortSignal,
  ) => Promise<ListPage<Item, Cursor>>;
  readonly recover?: ErrorRecovery;
}

interface Loaded<Item, Query, Cursor> extends ListPage<Item, Cursor> {
  readonly query: Query;
}

/**
 * Joins numbered pages without repeating items: a new item at the top moves the others on, so that the last one of a
 * page comes again on the next. Items without an id are all kept.
 */
export function joinOnce<Item>(
  held: readonly Item[],
  more: readonly Item[],
  idOf: (item: Item) => number,
): readonly Item[] {
  const known = new Set(held.map(idOf));
  return [...held, ...more.filter((item) => idOf(item) === 0 || !known.has(idOf(item)))];
}

const firstRetryMs = 5_000;
const longestRetryMs = 20_000;

/**
 * A list that loads page by page. Items, query and cursor belong together: they change at once, and only by a
 * reply. So what is shown stays until its successor is there, and the next page always continues it.
 */
export class PagedList<Item, Query = undefined, Cursor = string> extends ScreenState {
  readonly #options: PagedListOptions<Item, Query, Cursor>;
  readonly #loaded = signal<Loaded<Item, Query, Cursor> | undefined>(undefined);
  /** `undefined` until the first load has succeeded. */
  readonly items = computed(() => this.#loaded.value?.items);
  readonly total = computed(() => this.#loaded.value?.total);
  /** The query of the shown items; another one may be loading. */
  readonly query = computed(() => this.#loaded.value?.query);
  /** The cursor of the next page. */
  protected readonly next = computed(() => this.#loaded.value?.next);
  readonly hasMore = computed(() => this.next.value !== undefined);
  readonly #loading = signal<'' | 'list' | 'more'>('');
  readonly loading: ReadonlySignal<'' | 'list' | 'more'> = this.#loading;
  readonly #loadError = signal('');
  /** Why the last load failed; empty while one runs. */
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  /** The query that was asked for last. Its items may still be on their way, or have failed to load. */
  #wanted: Query | undefined;
  #run = 0;
  #retry: ReturnType<typeof setTimeout> | undefined;
  #retryMs = firstRetryMs;

  constructor(options: PagedListOptions<Item, Query, Cursor>) {
    super();
    this.#options = options;
    this.register(() => this.#stopRetry());
  }

  /** Loads the first page. Cancels whatever is loading. */
  load(query: Query): Promise<void> {
    return this.#loadPages(query, 1);
  }

  /** Loads as many items again as are shown, and replaces them at once, so that the scroll position stays. */
  renew(query: Query): Promise<void> {
    return this.#loadPages(query, this.items.peek()?.length ?? 1);
  }

  /** The user is back, and the list may have been changed elsewhere. If that fails to load, it stays as it is. */
  async comeBack(leftAt = performance.now()): Promise<void> {
    const held = this.#loaded.peek();
    if (!held || this.hasJustBegun('page', leftAt)) return;
    const isShown = held.query === this.#wanted;
    await this.#loadPages(this.#wanted as Query, isShown ? held.items.length : 1, isShown);
  }

  async #loadPages(query: Query, atLeast: number, isQuiet = false): Promise<void> {
    this.#wanted = query;
    const error = await this.#load('list', async (signal) => {
      const { fetch } = this.#options;
      let loaded = await fetch(query, undefined, signal);
      while (loaded.next !== undefined && loaded.items.length < atLeast) {
        const page = await fetch(query, loaded.next, signal);
        const items = this.join(loaded.items, page.items);
        // A page without new items ends this: more is loaded when the user scrolls.
        const isIdle = items.length === loaded.items.length;
        loaded = { ...loaded, next: page.next, items };
        if (isIdle) break;
      }
      return { query, ...loaded };
    });
    if (error && isQuiet && !error.isSessionEnded) this.#loadError.value = '';
    else if (error) await this.#tell(error);
  }

  async #tell(error: ApiError): Promise<void> {
    if (await this.#options.recover?.(error)) return;
    // Without items the page shows the error in their place.
    if (this.isShown && this.items.peek()) showSnackMessage(error.message);
  }

  /**
   * Loads the next page, unless something is loading. After a failure it does nothing for a while, except when the
   * user asks `again`: scrolling must not send a request each time. Temporary failures are retried by themselves.
   */
  async loadMore(again = false): Promise<void> {
    const held = this.#loaded.peek();
    if (held?.next === undefined || this.#loading.peek() || (this.#retry && !again)) return;
    const error = await this.#load('more', async (signal) => {
      const page = await this.#options.fetch(held.query, held.next, signal);
      // Not the items of before the request: some may have been changed or removed since.
      return { ...held, next: page.next, items: this.join(this.items.peek() ?? [], page.items) };
    });
    if (!error) return;
    this.#retry = setTimeout(() => {
      this.#stopRetry();
      if (error.mayPass) void this.loadMore();
    }, this.#retryMs);
    this.#retryMs = Math.min(this.#retryMs * 2, longestRetryMs);
    await this.#options.recover?.(error);
  }

  /** How a further page continues the list. */
  protected join(held: readonly Item[], more: readonly Item[]): readonly Item[] {
    return [...held, ...more];
  }

  /** Changes the shown items by what is known without the service, such as a deletion. */
  update(change: (items: readonly Item[]) => readonly Item[]): void {
    const held = this.#loaded.peek();
    if (held) this.#loaded.value = { ...held, items: change(held.items) };
  }

  #stopRetry(): void {
    clearTimeout(this.#retry);
    this.#retry = undefined;
  }

  /** Returns the error of a failed load, unless a newer one has replaced it. */
  async #load(
    kind: 'list' | 'more',
    request: (signal: AbortSignal) => Promise<Loaded<Item, Query, Cursor>>,
  ): Promise<ApiError | undefined> {
    const run = ++this.#run;
    this.#stopRetry();
    batch(() => {
      this.#loading.value = kind;
      this.#loadError.value = '';
    });
    try {
      const loaded = await this.newest('page', request);
      if (!loaded) return undefined;
      this.#loaded.value = loaded;
      this.#retryMs = firstRetryMs;
      return undefined;
    } catch (error) {
      this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      if (!(error instanceof ApiError)) throw error;
      return error;
    } finally {
      if (run === this.#run) this.#loading.value = '';
    }
  }
}
