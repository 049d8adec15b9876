import { computed } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { ImagePage } from '../../artwork/image-page.ts';
import type { Work } from '../../artwork/work.ts';
import { WorkList } from '../../artwork/work-list.ts';
import { ApiError } from '../../net/api-error.ts';
import type { ErrorRecovery } from '../../state/screen-state.ts';
import { ContentApi } from '../content-api.ts';
import { type FeedQuery, newSeed } from '../feed-query.ts';
import { queryForTab } from './feed-modes.ts';

export type FeedApp = Pick<AppScope, 'api' | 'deps' | 'lowDataMode'>;

/** The top of the page takes its pictures from the first works: the list begins after them. */
const worksLeftOut = 3;
/** How long the list rests after a random order without new works: the next one would hardly bring any. */
const restMs = 30_000;

interface Onward {
  readonly seed: number;
  /** Empty where the order has ended: a new one follows. */
  readonly cursor: string;
  readonly firstPage: readonly Work[];
}

/** Works in a random order, and when it ends in another one, as long as that brings some not shown yet. */
export class RecommendedWorks extends WorkList<number, Onward> {
  readonly #app: FeedApp;
  readonly #firstSeed: number;
  #restsUntil = Number.NEGATIVE_INFINITY;
  /** The seed of the random order in which the list goes on. */
  readonly seed = computed(() => this.next.value?.seed ?? this.#firstSeed);
  readonly firstPage = computed(() => this.next.value?.firstPage ?? []);

  constructor(app: FeedApp, recover: ErrorRecovery) {
    super({
      recover,
      fetch: (seed, from, signal) => (from ? this.#goOn(from, signal) : this.#begin(seed, signal)),
    });
    this.#app = app;
    this.#firstSeed = newSeed(app.deps.random);
  }

  /** Loads the works in another random order. */
  async reshuffle(): Promise<void> {
    if (this.loading.peek() !== 'list') await this.load(newSeed(this.#app.deps.random));
  }

  override async loadMore(again?: boolean): Promise<void> {
    if (this.#app.deps.clock.elapsed() >= this.#restsUntil) await super.loadMore(again);
  }

  async #begin(seed: number, signal: AbortSignal) {
    const { api, lowDataMode } = this.#app;
    const query = queryForTab('recommended', { seed, isLowData: lowDataMode.peek() });
    const { items, nextCursor } = await new ContentApi(api).fetchImagePage(query, undefined, signal);
    const firstPage = items.filter((work) => work.isDisplayable);
    this.#restsUntil = Number.NEGATIVE_INFINITY;
    return { items: firstPage.slice(worksLeftOut), next: { seed, cursor: nextCursor, firstPage } };
  }

  async #goOn({ cursor, firstPage, ...last }: Onward, signal: AbortSignal) {
    const { deps, lowDataMode } = this.#app;
    const seed = cursor ? last.seed : newSeed(deps.random);
    const isLowData = lowDataMode.peek();
    const query = { ...queryForTab('recommended', { seed, isLowData }), limit: isLowData ? 16 : 24 };
    const page = await this.#fetchNext(query, cursor, signal);
    const held = new Set([...firstPage, ...(this.items.peek() ?? [])]);
    const items = page.items.filter((work) => work.isDisplayable && !held.has(work));
    if (items.length === 0 && !cursor) this.#restsUntil = deps.clock.elapsed() + restMs;
    return { items, next: { seed, cursor: items.length > 0 ? page.nextCursor : '', firstPage } };
  }

  /** A page that the service refuses counts as the end of the order, without a message. */
  async #fetchNext(query: FeedQuery, cursor: string, signal: AbortSignal) {
    const ended: Pick<ImagePage, 'items' | 'nextCursor'> = { items: [], nextCursor: '' };
    try {
      return await new ContentApi(this.#app.api).fetchImagePage(query, cursor, signal);
    } catch (error) {
      if (!(error instanceof ApiError) || error.isSessionEnded) throw error;
      // Without a network the order goes on later; a new one that fails is tried again.
      if (cursor ? error.status === 0 : error.mayPass) throw error;
      return ended;
    }
  }
}
