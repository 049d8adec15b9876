/*
 * Loads a single article for the reader and puts its own text in place of the service's when the
 * article is gone.
 */
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { PageState } from '../../state/page-state.ts';
import type { JsonObject } from '../../values/json.ts';
import { ContentApi } from '../content-api.ts';

const goneText = '这条资讯不存在或已撤下。';

/** One article. */
export class ArticlePageState extends PageState<JsonObject> {
  readonly #content: ContentApi;
  readonly #id: number;

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>, id: number) {
    // The path goes along with the error, so that the recovery knows which article to return to.
    super((error) => app.handleApiErrorWithRecovery(error, { returnTo: `/articles/${id}` }));
    this.#content = new ContentApi(app.api);
    this.#id = id;
  }

  protected async fetch(signal: AbortSignal): Promise<JsonObject> {
    try {
      return await this.#content.fetchArticle(this.#id, signal);
    } catch (error) {
      const isGone = error instanceof ApiError && error.isGone;
      // The new error keeps the code but carries the text for the reader and the status 404, with
      // which the page offers no retry. Other errors pass through unchanged and keep their own
      // message.
      throw isGone ? new ApiError(404, error.code, goneText) : error;
    }
  }
}
