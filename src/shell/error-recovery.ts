import type { ApiError } from '../net/api-error.ts';
import { recoveryAction } from '../net/recovery-action.ts';
import { showRecoverySheet } from './prompts.tsx';
import { requireSignedIn } from './sign-in-flow.tsx';
import type { AppController } from './startup/app-controller.ts';

/** Carries out what an error asks for; false when its message is all there is to show. */
export async function recoverFromError(
  controller: AppController,
  error: ApiError,
  openTarget: (path: string) => void,
  returnTo?: string,
): Promise<boolean> {
  const action = recoveryAction(error, returnTo);
  switch (action.kind) {
    case 'notice':
      return false;
    case 'session':
      if (!controller.isGuest.value) await controller.endSessionWithMessage(action.message);
      else await requireSignedIn(controller, 'page');
      return true;
    case 'update':
      controller.requireUpdate(action.target ?? '');
      return true;
    default:
      if ((await showRecoverySheet(action)) && action.target) openTarget(action.target);
      return true;
  }
}
