import type { ApiError } from '../net/api-error.ts';
import { recoveryAction } from '../net/recovery-action.ts';
import type { AppController } from './app-controller.ts';
import { normalizedRoutePath } from './navigation/links.ts';
import { showRecoverySheet } from './prompts.tsx';
import { requireSignedIn } from './sign-in-flow.tsx';

/** Carries out what an error asks for; false when its message is all there is to show. */
export async function recoverFromError(
  controller: AppController,
  error: ApiError,
  returnTo?: string,
): Promise<boolean> {
  const action = recoveryAction(error, returnTo);
  switch (action.kind) {
    case 'notice':
      return false;
    case 'session':
      if (!controller.isGuest.value || controller.isInSteps)
        await controller.endSessionWithMessage(action.message);
      else await askGuest(controller);
      return true;
    case 'update':
      controller.requireUpdate(action.target ?? '');
      return true;
    default:
      if (!(await showRecoverySheet(action)) || !action.target) return true;
      if (action.kind === 'membership') controller.openRoute(action.target);
      else openTarget(controller, action.target);
      return true;
  }
}

async function askGuest(controller: AppController): Promise<void> {
  controller.markResumeHomeOnce();
  if (!(await requireSignedIn(controller, 'page'))) controller.takeResumeHomeOnce();
}

/**
 * The account's own pages open over what the user is doing, and lead back to it: where the service would
 * send someone who has just signed in plays no part.
 */
function openTarget(controller: AppController, path: string): void {
  if (!controller.opener?.openAccountPage(normalizedRoutePath(path))) controller.openPath(path);
}
