import { effect } from '@preact/signals';
import type { GuestAction } from '../net/guest-prompts.ts';
import { layers } from '../ui/layers/layer-stack.ts';
import { pushPage } from '../ui/layers/layers.tsx';
import { lazyView } from '../ui/pages/lazy-view.tsx';
import type { AppController } from './app-controller.ts';
import { isUnder } from './navigation/links.ts';
import { showGuestLoginSheet } from './prompts.tsx';

export const loadSignInPage = () =>
  import('../account/auth/sign-in-page.tsx').then((module) => module.SignInPage);
const SignInPage = lazyView(loadSignInPage);

/** What a guest wants who opens that path. */
export function guestActionFor(path: string): GuestAction {
  if (isUnder(path, '/following')) return 'following';
  if (isUnder(path, '/mini-apps')) return 'mini_apps';
  return isUnder(path, '/upload') ? 'upload' : 'page';
}

let running: Promise<boolean> | undefined;

/** Two quick taps ask once. */
const once = (ask: () => Promise<boolean>): Promise<boolean> => {
  running ??= ask().finally(() => {
    running = undefined;
  });
  return running;
};

/**
 * Asks a guest to sign in. True when the user is signed in and can go on: not if they have left a step undone
 * that the service asks for first.
 */
export function requireSignedIn(controller: AppController, action: GuestAction): Promise<boolean> {
  if (!controller.isGuest.value) return Promise.resolve(true);
  return once(async () => {
    const asker = layers.top?.id;
    if (await showGuestLoginSheet(controller.guestPrompts.value, action))
      return signInOver(controller, asker);
    return !controller.isGuest.value;
  });
}

/** Opens the sign-in page over the present one, for a guest who asked for it. */
export function openGuestLogin(controller: AppController): Promise<boolean> {
  return once(() => signInOver(controller, layers.top?.id));
}

/** Keeps the link by which the guest has come: if the app reloads meanwhile, its page opens again. */
async function signInOver(controller: AppController, asker: number | undefined): Promise<boolean> {
  if (!controller.isGuest.value) return true;
  const letGoOfLink = controller.holdLink();
  return signInOnPage(controller, asker).finally(letGoOfLink);
}

/** After signing in, everything that came over the asking page closes. */
async function signInOnPage(controller: AppController, asker: number | undefined): Promise<boolean> {
  const signedIn = new Promise<void>((resolve) => {
    const undo = effect(() => {
      if (controller.isGuest.value) return;
      resolve();
      queueMicrotask(() => undo());
    });
  });
  const page = pushPage(
    (close) => <SignInPage onClose={() => close()} openAuthPage={controller.openWebPage} />,
    { label: '登录' },
  );
  await Promise.race([signedIn, page]);
  // In a step the session has ended, or the version was too old: the asking page has gone, and what shows now stays.
  if (controller.stage.value !== 'main') return false;
  if (controller.isGuest.value) {
    // Whoever closes the page has changed their mind, also when the service has just let them in.
    if (controller.api.tokens.isSignedIn && !controller.isInSteps) controller.browseAsGuest();
    return false;
  }
  layers.closeAbove(asker);
  // The shell has to switch to the new user first: it removes the guest's screens, and would remove what the
  // caller opens next.
  await new Promise((resolve) => setTimeout(resolve));
  return !controller.hasOpenStep;
}
