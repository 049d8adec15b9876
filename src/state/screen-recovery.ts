import type { ApiError } from '../net/api-error.ts';
import type { ErrorRecovery, ScreenState } from './screen-state.ts';

interface ErrorHandler {
  handleApiErrorWithRecovery(error: ApiError, options?: { readonly returnTo?: string }): Promise<boolean>;
}

/** For the pages below "/mini-apps": a captcha that an error asks for is answered there. */
export const handleMiniAppApiError =
  (app: ErrorHandler): ErrorRecovery =>
  (error) =>
    app.handleApiErrorWithRecovery(error, { returnTo: '/mini-apps' });

/** In a form the error's message always shows too, at the field that it names. Refused input (400) needs nothing else. */
export const recoverInForm =
  (form: ScreenState, recover: ErrorRecovery): ErrorRecovery =>
  async (error) => {
    form.showError(error.message, error.details.field);
    if (error.status !== 400) await recover(error);

    return true;
  };
