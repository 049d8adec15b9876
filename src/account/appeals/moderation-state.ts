/*
 * Connects the paged loading of PageState to the moderation request. The base class gets an error
 * handler bound to the app and a fetch method to call, so this class holds only the API object.
 */
import type { AppScope } from '../../app-scope.ts';
import { PageState } from '../../state/page-state.ts';
import { AppealsApi, type ModerationOverview } from './appeals-api.ts';

/** What became of the user's reports and appeals. */
export class ModerationState extends PageState<ModerationOverview> {
  readonly #api: AppealsApi;

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>) {
    super((error) => app.handleApiErrorWithRecovery(error));
    this.#api = new AppealsApi(app.api);
  }

  /**
   * Passes the signal on to the request, so that aborting it can reach the network call.
   */
  protected fetch(signal: AbortSignal): Promise<ModerationOverview> {
    return this.#api.fetchModeration(signal);
  }
}
