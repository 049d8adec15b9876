import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import type { Tag } from '../../state/tag-catalogue.ts';
import type { ContentApi, TagMatch } from '../content-api.ts';
import type { TagFilterState } from '../tag-filter/tag-filter-state.ts';

/** Tags that others have searched together with the chosen ones. */
export class RelatedTags extends ScreenState {
  readonly #api: ContentApi;
  readonly #filter: TagFilterState;
  readonly #matches = signal<readonly TagMatch[]>([]);
  readonly #isAsking = signal(false);
  /** Related tags may still come: their row keeps its room meanwhile, so that they push nothing down. */
  readonly isAsking: ReadonlySignal<boolean> = this.#isAsking;

  /**
   * The related tags that can still be added: without those of a family that allows only one choice and has
   * it.
   */
  readonly visibleRelatedTags = computed<readonly Tag[]>(() => {
    const { mostSpecificTags, selectedTagIds, tree } = this.#filter;
    const known = tree.value;
    if (!known) return [];
    const taken = new Set(
      mostSpecificTags.value
        .map(({ tagId }) => known.rootTagIdOf(tagId))
        .filter((rootId) => rootId !== undefined && !known.isMultiLeafRoot(rootId)),
    );
    return this.#matches.value
      .flatMap(({ tagId }) => known.tagById(tagId) ?? [])
      .filter(({ tagId }) => !selectedTagIds.value.has(tagId) && !taken.has(known.rootTagIdOf(tagId)));
  });

  constructor(api: ContentApi, filter: TagFilterState) {
    super();
    this.#api = api;
    this.#filter = filter;
  }

  /** Must be called after each change of the chosen tags. If the request fails, there are no related tags. */
  async refreshRelatedTags(): Promise<void> {
    const tagIds = this.#filter.mostSpecificTags.peek().map(({ tagId }) => tagId);
    this.#isAsking.value = tagIds.length > 0;
    const matches = await this.newest('related', (signal) =>
      this.#api.fetchRelatedTags(tagIds, signal).catch((error) => {
        if (!(error instanceof ApiError)) throw error;
        return [];
      }),
    );
    if (!matches) return;
    this.#matches.value = matches;
    this.#isAsking.value = false;
  }
}
