import { effect } from '@preact/signals';
import { useEffect, useLayoutEffect, useState } from 'preact/hooks';
import { AppScopeContext } from '../app-scope.ts';
import type { ImageLoader } from '../images/image-loader.ts';
import { offersUpdate } from '../net/startup-config.ts';
import { whenIdle } from '../platform/idle-time.ts';
import { layers } from '../ui/layers/layer-stack.ts';
import { LayerHost, screenBackHandlers } from '../ui/layers/layers.tsx';
import { lazyView } from '../ui/pages/lazy-view.tsx';
import { useChangeUnderFinger } from '../ui/touch/ignore-taps.ts';
import type { AppController, AppStage } from './app-controller.ts';
import { createAppScope } from './create-app-scope.ts';
import { answerLastBack, LastBack } from './last-back.ts';
import { loadSignInPage } from './sign-in-flow.tsx';
import { ConsentGate } from './startup/consent-gate.tsx';
import { offerUpdate } from './startup/offer-update.ts';
import { showSignOutNotice } from './startup/sign-out-notice.tsx';
import { SplashPage, StartupErrorView, StorageRefusedView } from './startup/start-up-pages.tsx';
import { UnsupportedVersionPage } from './startup/unsupported-version-page.tsx';
import { openTitledPage } from './web/open-titled-page.tsx';

const MainScreen = lazyView(() => import('./main-screen.tsx').then((module) => module.MainScreen));
const SignInPage = lazyView(loadSignInPage);

/** The view under everything: one screen for each stage, and the layers over it. */
export function AppRoot({ controller, images }: { controller: AppController; images: ImageLoader }) {
  const [app] = useState(() => createAppScope(controller, images));
  useEffect(() => followStages(controller, images), [controller, images]);
  useEffect(() => {
    controller.webPageOpener = (title, path) => openTitledPage(controller, title, path);
  }, [controller]);
  useEffect(() => controller.deps.systemBack.onBack(answerBack(controller)), [controller]);
  return (
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <StageView controller={controller} />
      </LayerHost>
    </AppScopeContext.Provider>
  );
}

/** Before the main screen there is nothing to go back to: a second press of back closes the app. */
function answerBack(controller: AppController): () => void {
  const lastBack = new LastBack(controller.deps.clock);
  return () => {
    if (layers.back() || screenBackHandlers.toReversed().some((handler) => handler())) return;
    if (controller.opener) controller.opener.back();
    else answerLastBack(lastBack.press(), controller.deps);
  };
}

const screenFor = (stage: AppStage | undefined) =>
  stage === 'main' ? MainScreen : stage === 'login' ? SignInPage : undefined;

/** Loads the code of the screen that the start leads to. The screen itself shows a failure. */
export const preloadScreen = async (stage: AppStage): Promise<void> => screenFor(stage)?.preload();

/** Whether there is something to read or to do: not while the app starts, nor where the screen's code didn't come. */
export const isScreenThere = (stage: AppStage): boolean =>
  stage === 'consent' || screenFor(stage)?.isLoaded() === true;

/** Whether the code of that screen has come, or has failed to. */
function useScreenCode(screen: ReturnType<typeof screenFor>): boolean {
  const [tried, setTried] = useState<typeof screen>();
  useLayoutEffect(() => void screen?.preload().then(() => setTried(() => screen)), [screen]);
  return !screen || screen.isLoaded() || tried === screen;
}

function StageView({ controller }: { controller: AppController }) {
  const stage = controller.stage.value;
  const isStarting = stage === 'checking' || stage === 'starting';
  const next = isStarting ? controller.lastVisit.stage : stage;
  const isThere = useScreenCode(screenFor(next));
  const isWaiting = isStarting || !isThere;
  // Before the splash the page is blank, and nobody can have aimed a tap at it.
  const isBlank = document.documentElement.classList.contains('quick-start');
  useChangeUnderFinger(isBlank ? undefined : isWaiting || stage);
  const isMain = stage === 'main' || (isStarting && controller.beginsUnseen.value);
  return (
    <>
      {isMain && isThere && <MainStage key={controller.mainScreen.value} controller={controller} />}
      {isWaiting ? <SplashPage /> : <OtherStage controller={controller} />}
    </>
  );
}

/** The main screen may be drawn hidden while the app starts: replies to its requests wait until it shows. */
function MainStage({ controller }: { controller: AppController }) {
  const isSeen = controller.stage.value === 'main';
  const [endTurn] = useState(() => controller.api.turn.hold());
  // An effect comes after the frame: first the screen stands there, then its answers fill it.
  useEffect(() => void (isSeen && endTurn(true)), [isSeen, endTurn]);
  useLayoutEffect(() => () => endTurn(false), [endTurn]);
  // Loads the sign-in page ahead, so that a user who is signed out sees no splash first.
  useEffect(() => void whenIdle().then(SignInPage.preload), []);
  return <MainScreen controller={controller} isSeen={isSeen} />;
}

function OtherStage({ controller }: { controller: AppController }) {
  const startAgain = () => void controller.start();
  switch (controller.stage.value) {
    case 'consent':
      return <ConsentStage controller={controller} />;
    case 'offline':
      return controller.isStorageRefused ? (
        <StorageRefusedView message={controller.offlineMessage} />
      ) : (
        <StartupErrorView message={controller.offlineMessage} onRetry={startAgain} />
      );
    case 'updateRequired':
      return <UnsupportedVersionPage controller={controller} />;
    case 'login':
      return <LoginStage controller={controller} />;
    default:
      return null;
  }
}

function ConsentStage({ controller }: { controller: AppController }) {
  // Loads both screens while the user reads, as either may come next.
  useEffect(() => void whenIdle().then(SignInPage.preload).then(MainScreen.preload), []);
  return (
    <ConsentGate
      onAccept={() => controller.acceptPrivacyConsent()}
      onExit={() => controller.deps.closeApp()}
    />
  );
}

function LoginStage({ controller }: { controller: AppController }) {
  // By the time the user has typed the password, the app stands ready behind it.
  useEffect(() => void whenIdle().then(MainScreen.preload), []);
  return <SignInPage openAuthPage={controller.openWebPage} />;
}

/** What a change of stage brings with it: pages close, and a notice waits for the sign-in page. */
function followStages(controller: AppController, images: ImageLoader): () => void {
  let last: string | undefined;
  return effect(() => {
    images.lowDataMode = controller.lowDataMode.value;
    const stage = controller.stage.value;
    // A session may also end while its user is still on the way from the sign-in page into the app.
    const place = stage === 'login' ? `${stage} ${controller.session.value}` : stage;
    if (place === last) return;
    // Pages that opened together with the first screen stay, such as that of a link.
    if (last) layers.closeAll();
    last = place;
    if (stage !== 'login' && stage !== 'main') return;
    void controller.formerPictures.clear(() => images.clearAll());
    void showNotices(controller);
  });
}

/** Whether there is anything to update to. Otherwise a sheet at each start would only be in the way. */
const canUpdate = async ({ deps: { updateService } }: AppController) =>
  updateService.takesPackages || (await updateService.hasNewBuild());

/** Says why the session has ended, and then offers a newer version. */
async function showNotices(controller: AppController): Promise<void> {
  const notice = controller.stage.peek() === 'login' ? controller.takeSignOutNotice() : '';
  if (notice) await showSignOutNotice(notice);
  const config = controller.config.peek();
  if (!config || !offersUpdate(config) || !(await canUpdate(controller))) return;
  // Without a network the sheet's code may not load, and neither could the update.
  if (controller.shouldOfferUpdate()) await offerUpdate(config).catch(() => {});
}
