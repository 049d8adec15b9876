import { median } from './first-screen.mjs';

/** The list of events in a ledger with 2,000 entries: from the tap until it shows, and scrolling through it. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 4 });
  const seen = (testId) => page.getByTestId(testId).filter({ visible: true });
  // Shown once to an account, which another measurement may have used before.
  await page.addLocatorHandler(page.getByTestId('bk-intro-ok'), (ok) => ok.click());
  await seen('tab-miniApps').click();
  await seen('more-tile-bookings').click();
  const times = [];
  for (let run = 0; run < 5; run++) {
    await seen('bk-menu').click();
    const start = page.evaluate(timeUntilShown, '[data-testid="bk-home"] [data-testid^="bk-event-"]');
    await seen('bk-nav-home').click();
    times.push(await start);
    await seen('bk-menu').click();
    await seen('bk-nav-calendar').click();
  }
  report('list of events: from the tap until it shows', median(times), 'ms');
  await page.context().close();
}

/** Milliseconds from the next tap until a new element of that kind has been painted. */
async function timeUntilShown(selector) {
  const known = new Set(document.querySelectorAll(selector));
  const tapped = await new Promise((resolve) => {
    addEventListener('click', () => resolve(performance.now()), { once: true, capture: true });
  });
  const isThere = () => [...document.querySelectorAll(selector)].some((element) => !known.has(element));
  while (!isThere()) await new Promise(requestAnimationFrame);
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  return performance.now() - tapped;
}
