/*
 * Keeps the loaded articles and fetches further pages into the same list. The paging itself lies
 * in `PagedList`; this class supplies the request, the handling of errors and the way pages are
 * joined.
 */
import type { AppScope } from '../../app-scope.ts';
import { joinOnce, PagedList } from '../../state/paged-list.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { type JsonObject, jsonIdOf } from '../../values/json.ts';
import { ContentApi } from '../content-api.ts';

/** The articles, the newest first, by numbered pages. */
export class ArticlesListState extends PagedList<JsonObject, undefined, number> {
  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>) {
    const content = new ContentApi(app.api);
    super({
      fetch: async (_, from = 1, signal) => {
        const { items, page, hasMore } = await content.fetchArticles(from, signal);
        // The service's page number counts, not the requested one: page 2 with more to come gives
        // 3, and the last page gives undefined, which ends the list.
        return { items, next: hasMore ? page + 1 : undefined };
      },
      recover: (error) => app.handleApiErrorWithRecovery(error, { returnTo: '/articles' }),
    });
  }

  /**
   * The list has no query, so callers need not pass one.
   */
  override load(): Promise<void> {
    return super.load(undefined);
  }

  /** For the button "加载更多", which tells a failure. */
  async showMore(): Promise<void> {
    await this.loadMore(true);
    // A failed page doesn't reject but leaves its text in `loadError`, so it is read after the
    // wait.
    const problem = this.loadError.peek();
    // Nothing is said once the list is no longer shown.
    if (problem && this.isShown) showSnackMessage(problem);
  }

  /**
   * New articles push older ones onto the next page, so a page can repeat what is held. Held 5 and
   * fetched 5, 4 give 5, 4; items without an id are all kept.
   */
  protected override join(held: readonly JsonObject[], more: readonly JsonObject[]): readonly JsonObject[] {
    return joinOnce(held, more, jsonIdOf);
  }
}
