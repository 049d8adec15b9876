/*
 * Builds the object through which screens reach the app, from one controller and an image loader.
 * Many members hand a value or a call straight on to the controller. Others add a small rule or
 * bind the controller to the flows for signing in and for recovering from errors, so that screens
 * need not pass it.
 */
import type { AppScope } from '../app-scope.ts';
import type { ImageLoader } from '../images/image-loader.ts';
import type { AppController } from './app-controller.ts';
import { recoverFromError } from './error-recovery.ts';
import { isAccountStep } from './navigation/links.ts';
import { openGuestLogin, requireSignedIn } from './sign-in-flow.tsx';

/** The app as every screen sees it: the controller, and the questions that the shell asks for them. */
export function createAppScope(controller: AppController, images: ImageLoader): AppScope {
  const { accounts, deps } = controller;
  return {
    deps,
    api: controller.api,
    config: controller.config,
    account: accounts.account,
    billingAccount: accounts.billing,
    isGuest: controller.isGuest,
    lowDataMode: controller.lowDataMode,
    setLowDataMode: (isOn) => controller.setLowDataMode(isOn),
    images,
    session: controller.session,
    isNativeFeatureOn: (area) => controller.isNativeFeatureOn(area),
    openRoute: controller.openRoute,
    openPath: controller.openPath,
    openWebPage: controller.openWebPage,
    // A rejected promise comes out as `false`.
    openExternalUri: (url) => deps.openExternalUrl(url).catch(() => false),
    requireSignedIn: (action) => requireSignedIn(controller, action),
    openGuestLogin: () => openGuestLogin(controller),
    handleApiErrorWithRecovery: (error, options) => recoverFromError(controller, error, options?.returnTo),
    adoptSignIn: (result) =>
      controller.adoptSignIn(result, async (first) => {
        // With no account step to take, nothing is loaded. Otherwise the controller gets a
        // function back, and the steps start when that is called, not here.
        if (!isAccountStep(first)) return undefined;
        const { goThroughAccountSteps } = await import('./account-steps.tsx');
        return () => goThroughAccountSteps(controller, first);
      }),
    requireUpdate: (downloadUrl) => controller.requireUpdate(downloadUrl),
    browseAsGuest: () => controller.browseAsGuest(),
    endSessionWithMessage: (message) => controller.endSessionWithMessage(message),
    logout: () => controller.logout(),
    // Guest or not is looked up at each call, so the same scope stays right after a sign-in or a
    // sign-out. For a guest the promise resolves without a request.
    refreshAccount: (force) => (controller.isGuest.value ? Promise.resolve() : accounts.refresh(force)),
    refreshBillingAccount: () => (controller.isGuest.value ? Promise.resolve() : accounts.refreshBilling()),
  };
}
