import { type ReadonlySignal, signal } from '@preact/signals';
import { onSettingsChanged } from '../../account/settings/settings-news.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { PageState } from '../../state/page-state.ts';
import type { ErrorRecovery } from '../../state/screen-state.ts';
import { loadTagTree, type TagTree } from '../../state/tag-catalogue.ts';
import { ContentApi } from '../content-api.ts';
import type { FeaturedTag, HomeSections } from './home-sections.ts';

interface SectionsReply extends HomeSections {
  readonly featuredTags: readonly FeaturedTag[];
  readonly tagTree: TagTree;
}

/** The sections of the home page between the carousel and the works. */
export class SectionsState extends PageState<SectionsReply> {
  readonly #client: ApiClient;
  readonly #hasAnswer = signal(false);
  /** The first load has ended or failed: the works below the sections won't be moved any more. */
  readonly hasAnswer: ReadonlySignal<boolean> = this.#hasAnswer;

  constructor(client: ApiClient, recover: ErrorRecovery) {
    super(recover);
    this.#client = client;
    // One of the settings hides the announcements.
    this.register(onSettingsChanged(() => void this.follow()));
  }

  protected async fetch(signal: AbortSignal): Promise<SectionsReply> {
    const api = new ContentApi(this.#client);
    try {
      const [sections, featuredTags, tagTree] = await Promise.all([
        api.fetchHomeSections(signal),
        api.fetchFeaturedTags(signal),
        loadTagTree(this.#client),
      ]);
      return { ...sections, featuredTags, tagTree };
    } finally {
      if (!signal.aborted) this.#hasAnswer.value = true;
    }
  }
}
