import type { AppScope } from '../../app-scope.ts';
import type { ErrorRecovery, ScreenState } from '../../state/screen-state.ts';

/** Offers the way on that an error of the tool pages asks for; true when no message is needed. */
export const handleMiniAppApiError =
  (app: Pick<AppScope, 'handleApiErrorWithRecovery'>): ErrorRecovery =>
  (error) =>
    app.handleApiErrorWithRecovery(error, { returnTo: '/mini-apps' });

/** In a form the message stands too, whatever way on the error offers; words that were refused have none. */
export const recoverInForm =
  (form: ScreenState, recover: ErrorRecovery): ErrorRecovery =>
  async (error) => {
    form.showError(error.message);
    if (error.status !== 400) await recover(error);

    return true;
  };
