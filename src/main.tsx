import './ui/look/design-tokens.css';
import { effect } from '@preact/signals';
import { render } from 'preact';
import { fetchImageIfChanged, fetchShownImage } from './images/fetch-image.ts';
import { ImageLoader } from './images/image-loader.ts';
import { createChromiumPhone } from './platform/chromium-phone.ts';
import { forgetFailedScripts } from './platform/failed-scripts.ts';
import { AppController } from './shell/app-controller.ts';
import { AppRoot, preloadScreen } from './shell/app-root.tsx';
import { connectImages } from './ui/pictures/images.tsx';

/** This script doesn't wait for the page, which ends with the service's first answer. */
async function findPlace(): Promise<HTMLElement> {
  for (;;) {
    const place = document.getElementById('app');
    const styles = [...document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]')];
    // One that has failed has an empty sheet.
    if (place && styles.every(({ sheet }) => sheet)) return place;
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
}

forgetFailedScripts();
const phone = createChromiumPhone();
const controller = new AppController(phone);
const { api } = controller;
const folder = phone.isTestRun ? undefined : phone.cacheFolder('tavlo_images');
const images = new ImageLoader(
  (url, signal) => fetchShownImage(api, url, signal),
  folder,
  (url, signal, tag) => fetchImageIfChanged(api, url, signal, tag),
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

// A link leads elsewhere than the last visit did.
const started = controller.listenForIncomingLinks().finally(() => controller.start());
// Until then the page itself shows the splash. Where the code doesn't come, the start may have found out why.
const { stage: lastStage } = controller.lastVisit;
const ready = Promise.race(lastStage ? [preloadScreen(lastStage), started] : [started]).catch(() => {});
void Promise.all([findPlace(), ready]).then(([place]) =>
  render(<AppRoot controller={controller} images={images} />, place),
);
// On a slow line the font would hold up the code of the first screen. From the last visit the phone has both: then
// it is there before the text that is set in it.
effect(() => {
  const isStarting = ['starting', 'checking'].includes(controller.stage.value);
  if (!isStarting || lastStage) {
    import('@fontsource-variable/inter/index.css')
      .then(() => document.fonts.load("1em 'Inter Variable'"))
      .catch(() => {});
  }
});
