import { computed, signal } from '@preact/signals';
import type { Work } from '../../artwork/work.ts';
import { ScreenState } from '../../state/screen-state.ts';
import type { ContentApi, TagMatch } from '../content-api.ts';
import type { FeedTabs } from './feed-tabs.ts';
import { buildHighlightSets, type HighlightSet, itemHasTag, pickFeaturedFeedItems } from './highlights.ts';

/** The carousel at the top of the home page. */
export class HighlightsState extends ScreenState {
  readonly #api: ContentApi;
  readonly #tabs: FeedTabs;
  readonly #sets = signal<readonly HighlightSet[] | undefined>(undefined);
  /** `undefined` until the highlights have loaded. */
  readonly sets = computed(() => this.#sets.value?.filter(({ cover }) => !cover.gone.value));

  constructor(api: ContentApi, tabs: FeedTabs) {
    super();
    this.#api = api;
    this.#tabs = tabs;
  }

  /** `works`: the tabs, which are loading at the same time. */
  async load(works: Promise<unknown>): Promise<void> {
    const sets = await this.newest('sets', async (signal) => {
      const [trending] = await Promise.all([
        this.#api.fetchTrendingTags(signal).catch(() => undefined),
        works,
      ]);
      // The request has failed: what is on display stays.
      if (!trending && this.#sets.peek()?.length) return undefined;
      return this.#build(trending ?? [], signal);
    });
    if (sets) this.#sets.value = sets;
  }

  async #build(trending: readonly TagMatch[], signal: AbortSignal): Promise<readonly HighlightSet[]> {
    const { latest, recommended } = this.#tabs;
    const featured = pickFeaturedFeedItems(recommended.firstPage.peek());
    const loaded = [...featured, ...(recommended.works.peek() ?? []), ...(latest.works.peek() ?? [])];
    const unseen = trending.filter(({ tagId }) => !loaded.some((work) => itemHasTag(work, tagId)));
    return buildHighlightSets({
      trending,
      featured,
      loaded,
      covers: await this.#loadTagSamples(unseen, signal),
    });
  }

  /** A work for each tag, none twice. A tag whose works fail to load gets none. */
  async #loadTagSamples(tags: readonly TagMatch[], signal: AbortSignal): Promise<ReadonlyMap<number, Work>> {
    const samples = await Promise.all(
      tags.map(({ tagId }) => this.#api.fetchTagSampleImages(tagId, signal).catch(() => [])),
    );
    const covers = new Map<number, Work>();
    for (const [index, works] of samples.entries()) {
      const taken = new Set(covers.values());
      const cover = works.find((work) => work.isDisplayable && !taken.has(work));
      if (cover) covers.set(tags[index]!.tagId, cover);
    }
    return covers;
  }
}
