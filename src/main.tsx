import { options, render } from 'preact';
import { fetchImageIfChanged, fetchShownImage } from './images/fetch-image.ts';
import { ImageLoader } from './images/image-loader.ts';
import { createBrowserPhone } from './platform/browser-phone.ts';
import { forgetFailedScripts } from './platform/failed-scripts.ts';
import { whenIdle } from './platform/idle-time.ts';
import { renewStartPage, splashAfterMs } from './platform/start-page.ts';
import { keepSizeWhileTyping } from './platform/visible-area.ts';
import { AppController } from './shell/app-controller.ts';
import { AppRoot, isScreenThere, preloadScreen } from './shell/app-root.tsx';
// Imported here so that they are in the first file that loads: every first screen needs them.
import './account/auth/auth-pages.tsx';
import './ui/inputs/choices.tsx';
import './ui/inputs/text-inputs.tsx';
import { BrandSplash } from './ui/look/brand-splash.tsx';
import { afterFrame } from './ui/pages/use-drawing-steps.ts';
import { connectImages } from './ui/pictures/images.tsx';

forgetFailedScripts();
keepSizeWhileTyping();
const phone = createBrowserPhone();
const controller = new AppController(phone);
const { api } = controller;
const folder = phone.isTestRun ? undefined : phone.cacheFolder('tavlo_images');
const images = new ImageLoader(
  (url, signal) => fetchShownImage(api, url, signal),
  folder,
  (url, signal, tag) => fetchImageIfChanged(api, url, signal, tag),
  controller.formerPictures,
);
connectImages({
  addressInMemory: (url) => images.addressInMemory(url),
  load: (url, priority) => images.load(url, priority),
  retain: (url) => images.retain(url),
  release: (url) => images.release(url),
  drop: (url, address) => images.drop(url, address),
  resolveLink: (link) => api.hosts.parseTrustedUrl(link),
  isGuest: controller.isGuest,
  lowDataMode: controller.lowDataMode,
});

// Looks first for a link that has opened the app: it decides what shows.
const started = controller.listenForIncomingLinks().finally(() => controller.start());
// index.html shows the splash until `ready`: when the code has loaded for the screen of the last visit, or
// for the one that the start leads to, such as the offline page.
const { stage: lastStage } = controller.lastVisit;
const found = started.then(() => preloadScreen(controller.stage.peek()));
const ready = Promise.race(lastStage ? [preloadScreen(lastStage), found] : [found]);
// The main screen is drawn unseen while the service answers. Its effects wait for the frame that shows it, or until the
// splash has come.
holdEffects(Promise.race([started, new Promise((resolve) => setTimeout(resolve, splashAfterMs))]));
const place = document.getElementById('app')!;
const drawn = ready
  .catch(() => {})
  .then(() => render(<AppRoot controller={controller} images={images} />, place));
void drawn.then(whenIdle).then(() => renewStartPage(beginAnew));
// On a first visit the font loads once the screen is drawn; later the start page brings it along.
void (lastStage ? Promise.resolve() : drawn)
  .then(() => import('./ui/look/inter-font.css'))
  .then(() => document.fonts.load("1em 'Inter Variable'"))
  .catch(() => {});

function holdEffects(end: Promise<unknown>): void {
  const ended = end.catch(() => {});
  // In a hidden window there are no frames.
  const release = (run: () => void) => (document.hidden ? run() : afterFrame(run));
  options.requestAnimationFrame = (run) => void ended.then(() => release(run));
  void ended.then(() => delete options.requestAnimationFrame);
}

/** Reloads the page to get the host's newer build, unless a screen already shows. */
function beginAnew(): Promise<void> {
  return api.tokens.betweenRefreshes(async () => {
    if (isScreenThere(controller.stage.peek())) return;
    location.reload();
    // The first screen may still be drawn before the reload: the splash covers it, as it would show only for
    // a moment.
    void drawn.then(() => render(<BrandSplash />, place));
    // Never resolves: the reload ends this page.
    await new Promise(() => {});
  });
}
