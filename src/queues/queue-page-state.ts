import type { AppScope } from '../app-scope.ts';
import type { ApiError } from '../net/api-error.ts';
import type { Session } from '../net/session.ts';
import { tellWhoLeft } from '../state/form-state.ts';
import { PageState } from '../state/page-state.ts';
import { handleMiniAppApiError } from '../state/screen-recovery.ts';
import { tellQueueChanged } from './queue-news.ts';

/**
 * A page or sheet of one queue. When its own load or save finds that the queue is gone, it tells the other
 * screens, which load again. News from them isn't passed on, or they would wake each other without end.
 */
export abstract class QueuePageState<Reply> extends PageState<Reply> {
  readonly queueId: number;
  readonly #session: Session;

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>, queueId: number) {
    const recover = handleMiniAppApiError(app);
    super((error) => {
      if (error.status === 404) tellQueueChanged(queueId, this);
      return recover(error);
    });
    this.queueId = queueId;
    this.#session = app.api.tokens.session;
  }

  protected override failedBehind(error: Pick<ApiError, 'message'>): void {
    tellWhoLeft(this.#session, error);
  }
}
