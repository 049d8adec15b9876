import type { AppScope } from '../../app-scope.ts';
import type { ErrorRecovery } from '../../state/screen-state.ts';

/** Offers the way on that an error of the tool pages asks for; true when no message is needed. */
export const handleMiniAppApiError =
  (app: Pick<AppScope, 'handleApiErrorWithRecovery'>): ErrorRecovery =>
  (error) =>
    app.handleApiErrorWithRecovery(error, { returnTo: '/mini-apps' });
