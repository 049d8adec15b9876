import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onWorkDeleted } from '../../artwork/delete-work.ts';
import { type GuestSearchLimits, listPageOf } from '../../artwork/image-page.ts';
import { openArtworkFromList } from '../../artwork/open-artwork.ts';
import { PlacesApi } from '../../artwork/places/places-api.ts';
import { WorkList } from '../../artwork/work-list.ts';
import { ApiError } from '../../net/api-error.ts';
import { recoveryAction } from '../../net/recovery-action.ts';
import { LiveSearch } from '../../state/live-search.ts';
import { onSignIn } from '../../state/on-sign-in.ts';
import type { SearchBarState, SearchBarUser } from '../../state/search-bar-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { ContentApi, type TagMatch } from '../content-api.ts';
import { anyWorks, type FeedQuery, type FeedSort, newSeed, toQueryParams } from '../feed-query.ts';
import { anyRegion, type RegionChoice } from '../tag-filter/region-choice.ts';
import { TagFilterState } from '../tag-filter/tag-filter-state.ts';
import type { GalleryLink } from './gallery-link.ts';
import { RelatedTags } from './related-tags.ts';

type GalleryApp = Pick<
  AppScope,
  | 'api'
  | 'deps'
  | 'isGuest'
  | 'isNativeFeatureOn'
  | 'openPath'
  | 'openGuestLogin'
  | 'handleApiErrorWithRecovery'
>;

/** The choices for the search beside the tags. */
interface GalleryChoices {
  readonly sort: FeedSort;
  readonly seed: number;
  readonly lighting: boolean;
  readonly region: RegionChoice;
}

const path = '/search';
const nothingMatches = '没有找到匹配的 Tag，请换个关键词。';

/** "例图库": works by their tags, which the panel, keywords and suggestions choose. */
export class ExampleGalleryState extends WorkList<FeedQuery> implements SearchBarUser {
  readonly #app: GalleryApp;
  readonly #api: ContentApi;
  readonly #bar: SearchBarState;
  /** A keyword that has not been turned into a tag yet: the next load tries again. */
  #keyword: string;
  readonly #choices: Signal<GalleryChoices>;
  readonly #limits = signal<GuestSearchLimits | undefined>(undefined);
  readonly #lookUps = signal(0);
  readonly #missedText = signal('');
  readonly #lacksCity = signal(false);

  readonly choices: ReadonlySignal<GalleryChoices>;
  readonly filter: TagFilterState;
  readonly related: RelatedTags;
  readonly suggestions: LiveSearch<TagMatch>;

  /** Says of the last search that no tag fits it: the works shown are those of before. */
  readonly missedText: ReadonlySignal<string> = this.#missedText;
  /** Nothing was found because the search is for the user's own city, and the user has set none. */
  readonly lacksCity: ReadonlySignal<boolean> = this.#lacksCity;
  /** Other works are about to come, or words are still being turned into tags for them. */
  readonly isSearching = computed(() => this.loading.value === 'list' || this.#lookUps.value > 0);
  /** What guests can't do with the works shown; `undefined` for signed-in users. */
  readonly guestLimits = computed(() => (this.#app.isGuest.value ? this.#limits.value : undefined));
  /** There are more works, which only signed-in users see. */
  readonly endsForGuests = computed(() => {
    const count = this.works.value?.length ?? 0;
    return !!this.guestLimits.value?.more && count > 0 && count < (this.total.value ?? 0);
  });
  /** The first page tells whether guests are held to the random order. */
  readonly canSort = computed(
    () => !this.#app.isGuest.value || (!!this.items.value && !this.guestLimits.value?.sort),
  );

  readonly sort = computed<FeedSort>(() =>
    this.guestLimits.value?.sort ? 'random' : this.#choices.value.sort,
  );

  constructor(app: GalleryApp, bar: SearchBarState, link: GalleryLink) {
    super({
      fetch: async (query, cursor, signal) => {
        const page = await this.#api.fetchImagePage(query, cursor, signal);
        // A further page without works ends the list, even if it names a next one.
        if (cursor !== undefined) return page.items.length > 0 ? listPageOf(page) : { items: [] };
        const lacksCity = page.items.length === 0 && (await this.#needsCity(query, signal));
        if (!signal.aborted) {
          this.#limits.value = page.guestSearchLimits;
          this.#lacksCity.value = lacksCity;
        }
        return listPageOf(page);
      },
      recover: (error) => app.handleApiErrorWithRecovery(error, { returnTo: path }),
    });
    this.#app = app;
    this.#api = new ContentApi(app.api);
    this.#bar = bar;
    this.#keyword = link.keyword;
    this.#choices = signal({ sort: link.sort, seed: this.#newSeed(), lighting: false, region: anyRegion });
    this.choices = this.#choices;
    this.filter = new TagFilterState(app, link.tagIds, path);
    this.related = new RelatedTags(this.#api, this.filter);
    this.suggestions = new LiveSearch({
      find: async (text, signal) => (await this.#api.searchKeywords(text, signal)).matched,
    });
    for (const part of [this.filter, this.related, this.suggestions]) this.include(part);
    this.#keyword = bar.connect(this) ?? this.#keyword;
    this.register(onSignIn(app.isGuest, () => void this.reload()));
    this.register(onWorkDeleted(() => void this.comeBack()));
  }

  async #needsCity({ regionScope }: FeedQuery, signal: AbortSignal): Promise<boolean> {
    if (regionScope !== 'city' && regionScope !== 'province') return false;
    if (this.#app.isGuest.peek()) return true;
    try {
      return !(await new PlacesApi(this.#app.api).fetchDefaultCity(signal))?.code;
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      // Without a profile there is no city either: the settings ask for the profile first.
      return recoveryAction(error).kind === 'profile';
    }
  }

  #newSeed(): number {
    return newSeed(this.#app.deps.random);
  }

  buildQuery(): FeedQuery {
    const { region, seed, lighting } = this.#choices.peek();
    const tags = this.filter.splitForQuery();
    const place = { regionScope: region.scope, regionCode: region.code };
    return { ...anyWorks, ...tags, ...place, sort: this.sort.peek(), seed, lighting };
  }

  /**
   * For opening, pulling down and "重试": also looks up the link's tags and keyword, if that has not worked
   * yet.
   */
  override async load(): Promise<void> {
    const tags = this.filter.ready();
    if (this.filter.isAwaited) await this.#lookingUp(() => tags);
    const failure = await this.#followKeyword();
    void this.related.refreshRelatedTags();
    await this.reload();
    if (failure && this.items.peek()) await this.#tell(failure);
  }

  /** Loads the works for the present choice. With an unchanged query the list keeps its scroll position. */
  async reload(): Promise<void> {
    const query = this.buildQuery();
    await super.load(this.#isShown(query) ? this.query.peek()! : query);
  }

  #isShown(query: FeedQuery): boolean {
    return JSON.stringify(query) === JSON.stringify(this.query.peek());
  }

  /**
   * Loads again after a failure, or when the user may have set a city meanwhile. Not for a further page that
   * has failed: scrolling loads that.
   */
  async catchUp(): Promise<void> {
    const lacksPage = this.hasMore.peek() && this.#isShown(this.buildQuery());
    if (this.#lacksCity.peek() || (this.loadError.peek() && !lacksPage)) await this.load();
  }

  async #lookingUp<T>(action: () => Promise<T>): Promise<T> {
    this.#lookUps.value++;
    try {
      return await action();
    } finally {
      this.#lookUps.value--;
    }
  }

  /** Runs a change of the chosen tags, then loads the works for them. */
  async #choosing(change: () => unknown): Promise<void> {
    this.#missedText.value = '';
    const before = this.filter.selectedTagIds.peek();
    await change();
    if (this.filter.selectedTagIds.peek() === before) return;
    void this.related.refreshRelatedTags();
    await this.reload();
  }

  applyTagSelection(tagId: number): Promise<void> {
    return this.#choosing(() => this.filter.toggle(tagId));
  }

  clearRoot(rootId: number): Promise<void> {
    return this.#choosing(() => this.filter.clearRoot(rootId));
  }

  resetFilters(): Promise<void> {
    this.#choices.value = { ...this.#choices.peek(), lighting: false, region: anyRegion };
    return this.#choosing(() => this.filter.clear());
  }

  async #change(change: Partial<GalleryChoices>): Promise<void> {
    this.#missedText.value = '';
    this.#choices.value = { ...this.#choices.peek(), ...change };
    await this.reload();
  }

  /** "随机" mixes anew each time. */
  changeSort(sort: FeedSort): Promise<void> {
    return this.#change(sort === 'random' ? { sort, seed: this.#newSeed() } : { sort });
  }

  changeLighting(lighting: boolean): Promise<void> {
    return this.#change({ lighting });
  }

  changeRegion(region: RegionChoice): Promise<void> {
    return this.#change({ region });
  }

  onQueryChanged(text: string): void {
    this.#keyword = '';
    this.suggestions.type(text);
  }

  async selectSuggestion({ tagId, name }: TagMatch): Promise<void> {
    this.suggestions.clear();
    this.#bar.text.value = name;
    await this.#choosing(async () => {
      await this.filter.ready(tagId);
      this.#toggleFound(tagId);
    });
  }

  async submitKeyword(text: string): Promise<void> {
    this.suggestions.clear();
    this.#keyword = text.trim();
    await this.#choosing(async () => {
      const failure = await this.#followKeyword();
      if (failure) await this.#tell(failure);
    });
  }

  /** Chooses the tag that the keyword means; gives the failure of a request. */
  async #followKeyword(): Promise<ApiError | undefined> {
    const keyword = this.#keyword;
    if (!keyword) return undefined;
    const before = this.filter.selectedTagIds.peek();
    try {
      const found = await this.newest('keyword', (signal) =>
        this.#lookingUp(async () => {
          const result = await this.#api.searchKeywords(keyword, signal);
          // Waits inside the look-up, so that a second one meanwhile replaces this one. Otherwise both would
          // toggle the tag, which would then be off again.
          if (result.bestTagId !== undefined) await this.filter.ready(result.bestTagId);
          return result;
        }),
      );
      if (!found) return undefined;
      const { bestTagId } = found;
      const isSwitched = (id: number) => before.has(id) !== this.filter.selectedTagIds.peek().has(id);
      if (bestTagId === undefined) this.#missedText.value = nothingMatches;
      // Unless the user has tapped that tag meanwhile.
      else if (!isSwitched(bestTagId)) this.#toggleFound(bestTagId);
      // The tags tell what is chosen: the same word sent again would take its tag away.
      if (bestTagId !== undefined && isSwitched(bestTagId)) this.#bar.empty(keyword);
      if (bestTagId === undefined || this.filter.tree.peek()) this.#keyword = '';
      return undefined;
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      return error;
    }
  }

  /** The tag may be newer than the catalogue, or the catalogue may have failed to load. */
  #toggleFound(tagId: number): void {
    if (this.filter.tree.peek()?.tagById(tagId)) this.filter.toggle(tagId);
    else this.#missedText.value = this.filter.loadError.peek() || nothingMatches;
  }

  async #tell(error: ApiError): Promise<void> {
    const isHandled = await this.#app.handleApiErrorWithRecovery(error, { returnTo: path });
    if (!isHandled && this.isShown) showSnackMessage(error.message);
  }

  /** Opens a work. Guests who may not open works sign in first, and then see the work they tapped. */
  async openResult(index: number): Promise<void> {
    const works = this.works.peek() ?? [];
    const query = toQueryParams(this.query.peek() ?? this.buildQuery(), false);
    if (this.guestLimits.peek()?.detail && !(await this.#app.openGuestLogin())) return;
    openArtworkFromList(this.#app, works, index, { source: 'search', query });
  }
}
