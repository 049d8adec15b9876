import type { ApiError } from '../net/api-error.ts';
import { type RecoveryKind, recoveryAction } from '../net/recovery-action.ts';
import type { AppController } from './app-controller.ts';
import { normalizedRoutePath } from './navigation/links.ts';
import { showRecoverySheet } from './prompts.tsx';
import { requireSignedIn } from './sign-in-flow.tsx';

/** Where an error has led the user last, and when they came back. */
const lastWays = new WeakMap<AppController, { readonly kind: RecoveryKind; readonly at: number }>();
const triesAgainMs = 3000;

/** Carries out what an error asks for; false when its message is all there is to show. */
export async function recoverFromError(
  controller: AppController,
  error: ApiError,
  returnTo?: string,
): Promise<boolean> {
  const action = recoveryAction(error, returnTo);
  const { kind } = action;
  const { clock } = controller.deps;
  const lastWay = lastWays.get(controller);
  const cameBack = () => {
    lastWays.set(controller, { kind, at: clock.elapsed() });
    // What fails after the next tap was asked for by the user.
    document.addEventListener('click', () => lastWays.delete(controller), { capture: true, once: true });
  };
  // A screen tries again by itself when the user comes back: whoever has just said no is not asked once more.
  const hasSaidNo = kind === lastWay?.kind && clock.elapsed() - lastWay.at < triesAgainMs;
  switch (kind) {
    case 'notice':
      return false;
    case 'session':
      if (controller.isInSteps) await controller.endSessionWithMessage(action.message);
      // The controller itself follows the end of a session, which a new password may still prevent.
      else if (!controller.isGuest.value) return !controller.api.tokens.isSignedIn;
      else if (hasSaidNo) return false;
      else if (!(await askGuest(controller))) cameBack();
      return true;
    case 'update':
      controller.requireUpdate(action.target ?? '');
      return true;
    default:
      if (hasSaidNo) return false;
      if (!(await showRecoverySheet(action)) || !action.target) return true;
      if (kind === 'membership') openAfterRequest(() => controller.openRoute(action.target!, { over: true }));
      else void openTarget(controller, action.target)?.then(cameBack);
      return true;
  }
}

async function askGuest(controller: AppController): Promise<boolean> {
  controller.markResumeHomeOnce();
  const isSignedIn = await requireSignedIn(controller, 'page');
  if (!isSignedIn) controller.takeResumeHomeOnce();
  return isSignedIn;
}

/**
 * Opens the account's own pages over what the user is doing, to which they lead back: "next" in their link is
 * ignored. Resolves when the page has closed.
 */
function openTarget(controller: AppController, path: string): Promise<void> | undefined {
  const closing = controller.opener?.openAccountPage(normalizedRoutePath(path));
  if (!closing) openAfterRequest(() => controller.openPath(path));
  return closing;
}

/** The form that sent the request may have to close. It can ask about its words only once the request has ended. */
const openAfterRequest = (open: () => void) => void setTimeout(open);
