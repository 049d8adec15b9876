/*
 * Loads up to 60 of the user's works as the choice offered by the palette, without those that were
 * taken down.
 */
import type { AppScope } from '../../app-scope.ts';
import { readWorks } from '../../artwork/read-works.ts';
import type { Work } from '../../artwork/work.ts';
import { PageState } from '../../state/page-state.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';

export type OwnWorksScope = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;

/** The user's newest works, to choose one from. */
export class OwnWorksState extends PageState<readonly Work[]> {
  readonly #app: OwnWorksScope;

  constructor(app: OwnWorksScope) {
    super(handleMiniAppApiError(app));
    this.#app = app;
  }

  /**
   * The filter runs once per load and `peek` subscribes to nothing, so a work taken down
   * afterwards stays in the list until the next load.
   */
  protected fetch(signal: AbortSignal): Promise<readonly Work[]> {
    const options = { query: { lang: 'zh', limit: '60' }, signal };
    return readWorks(this.#app.api, '/api/profile/works', options, ({ items }, worksIn) =>
      worksIn(items).filter((work) => !work.takenDown.peek()),
    );
  }
}
