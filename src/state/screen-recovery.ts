import type { ApiError } from '../net/api-error.ts';
import type { ErrorRecovery, ScreenState } from './screen-state.ts';

/** The part of the app that offers the way on which an error asks for. */
interface ErrorHandler {
  handleApiErrorWithRecovery(error: ApiError, options?: { readonly returnTo?: string }): Promise<boolean>;
}

/** Offers the way on that an error of the tool pages asks for; true when no message is needed. */
export const handleMiniAppApiError =
  (app: ErrorHandler): ErrorRecovery =>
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
