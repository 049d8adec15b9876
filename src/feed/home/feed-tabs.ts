import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onFollowsChanged } from '../../artwork/follows.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import type { FeedQuery } from '../feed-query.ts';
import { CappedWorks } from './capped-works.ts';
import { type HomeFeedMode, queryForTab } from './feed-modes.ts';
import { type FeedApp, RecommendedWorks } from './recommended-works.ts';

/** The tabs of works, each with its own list. */
export class FeedTabs extends ScreenState {
  readonly #app: FeedApp & Pick<AppScope, 'isGuest'>;
  readonly recommended: RecommendedWorks;
  readonly latest: CappedWorks;
  readonly following: CappedWorks;
  readonly #selected = signal<HomeFeedMode>('recommended');
  /** Guests follow nobody. */
  readonly effectiveFeedMode: ReadonlySignal<HomeFeedMode> = computed(() =>
    this.#selected.value === 'following' && this.#app.isGuest.value ? 'recommended' : this.#selected.value,
  );
  readonly list = computed<RecommendedWorks | CappedWorks>(() => this[this.effectiveFeedMode.value]);
  /** The list of "关注的人" is outdated: it loads again when its tab is shown. */
  #isFollowingOld = false;

  constructor(app: FeedApp & Pick<AppScope, 'isGuest'>, recover: ErrorRecovery) {
    super();
    this.#app = app;
    this.recommended = new RecommendedWorks(app, recover);
    this.latest = new CappedWorks(app, recover);
    this.following = new CappedWorks(app, recover);
    for (const list of [this.recommended, this.latest, this.following]) this.register(() => list.close());
    this.register(onFollowsChanged(() => void this.#renewFollowing()));
  }

  /** The query with which a tab's list was loaded. */
  queryOf(mode: HomeFeedMode): FeedQuery {
    const seed = this.recommended.seed.peek();
    return queryForTab(mode, { seed, isLowData: this.#app.lowDataMode.peek() });
  }

  /** Works on display stay until the new ones have loaded. */
  async load(): Promise<void> {
    await Promise.all([this.#load('recommended'), this.#load('latest'), this.#renewFollowing()]);
  }

  selectTab(mode: HomeFeedMode): void {
    this.#selected.value = mode;
    const shown = this.effectiveFeedMode.peek();
    const { items, loading } = this[shown];
    const isOld = shown === 'following' && this.#isFollowingOld;
    if ((!items.peek() || isOld) && loading.peek() !== 'list') void this.#load(shown);
  }

  async #renewFollowing(): Promise<void> {
    this.#isFollowingOld = true;
    // A load that is under way may have begun before the change.
    const isLoading = this.following.loading.peek() === 'list';
    if (isLoading || this.effectiveFeedMode.peek() === 'following') await this.#load('following');
  }

  async #load(mode: HomeFeedMode): Promise<void> {
    if (mode === 'recommended') {
      await this.recommended.load(this.recommended.seed.peek());
      return;
    }
    const query = this.queryOf(mode);
    await this[mode].load(query);
    if (mode === 'following') this.#isFollowingOld = this.following.query.peek() !== query;
  }
}
