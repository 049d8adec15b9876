/*
 * Measures the home page on one page object: how soon works show after the reply, how smoothly the
 * list scrolls and what its pictures weigh, and how much a like changes around it. followPage is
 * added before the reloads because an init script runs anew in each document; it leaves its
 * results on window.measured. The scroll and the like use the document of the fifth reload, so the
 * picture bytes count from that load on.
 */
import { longestStep, scrollToEnd } from '../bench-steps.mjs';
import { median } from './first-screen.mjs';

const mib = 2 ** 20;

/** The home page, from its start down to the last work. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 4 });
  await page.addInitScript(followPage);
  const times = [];
  for (let run = 0; run < 5; run++) {
    await page.reload();
    // The value is a promise, and evaluate waits for it, so a run ends once its works have been
    // painted.
    times.push(await page.evaluate(() => window.measured.firstWorks));
  }
  report('home: from the reply until the first works show', median(times), 'ms', 300);

  const grid = page.getByTestId('home-grid-recommended');
  const session = await page.context().newCDPSession(page);
  // The scroll is measured at this full speed as well; the rate of 4 comes back after it.
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  // Lets the app finish the preloading after its start, which is no part of scrolling.
  await page.waitForTimeout(4000);
  const step = await longestStep(page, () => scrollToEnd(page, grid));
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  report('home: longest step while 1,000 works are scrolled and loaded', step, 'ms', 50);
  const bytes = await page.evaluate(() => window.measured.pictureBytes);
  report('home: pictures held after that', bytes / mib, 'MiB', 24);

  const heart = page.locator('[data-testid^="tile-like-"]').last();
  await heart.scrollIntoViewIfNeeded();
  await page.waitForTimeout(1000);
  // Left running so that its second of watching spans the tap.
  const changed = heart.evaluate(changesBeside);
  await heart.tap();
  report('home: what a like redraws beside its heart', await changed, 'elements', 0);
  await page.context().close();
}

/** Runs in the page before the app does. */
function followPage() {
  const measured = { pictureBytes: 0 };
  window.measured = measured;

  const pictures = new Map();
  // The browser's own functions are kept before they are replaced, and called with URL as their
  // object.
  const { createObjectURL, revokeObjectURL } = URL;
  URL.createObjectURL = (blob) => {
    const address = createObjectURL.call(URL, blob);
    // The size is remembered by address, since revoking names the address alone. It is the size of
    // the encoded blob, not of the decoded pixels.
    pictures.set(address, blob.size);
    measured.pictureBytes += blob.size;
    return address;
  };
  URL.revokeObjectURL = (address) => {
    // An address that is unknown or already revoked takes off nothing.
    measured.pictureBytes -= pictures.get(address) ?? 0;
    pictures.delete(address);
    revokeObjectURL.call(URL, address);
  };

  measured.firstWorks = new Promise((resolve) => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector('[data-testid="home-grid-recommended"] [data-testid^="masonry-"]')) return;
      observer.disconnect();
      // After the frame that paints them.
      requestAnimationFrame(() =>
        setTimeout(() => {
          const replies = performance
            .getEntriesByType('resource')
            .filter(({ name }) => /\/api\/(images|home|catalog|app\/v1\/home)/.test(name));
          // Counts from the end of the latest matching reply: with replies ended at 420 and 510
          // and the clock at 640, the result is 130.
          resolve(performance.now() - Math.max(...replies.map(({ responseEnd }) => responseEnd)));
        }),
      );
    });
    observer.observe(document, { childList: true, subtree: true });
  });
}

/** How many elements of the page change within the next second, except the heart and what is in it. */
function changesBeside(heart) {
  const changed = new Set();
  const observer = new MutationObserver((changes) => {
    // The set counts an element once however often it changes. For added or removed children the
    // target is their parent.
    for (const { target } of changes) if (!heart.contains(target)) changed.add(target);
  });
  const list = heart.closest('[data-testid="home-list"]');
  observer.observe(list, { subtree: true, childList: true, attributes: true, characterData: true });
  return new Promise((resolve) => setTimeout(() => resolve(changed.size), 1000));
}
