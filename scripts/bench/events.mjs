/*
 * Runs the same measurement for two ledgers of different size, one after the other, so that their
 * times can be compared. Within each, the list of events is opened five times from the calendar,
 * then one order five times from its event, and the median, the third of the sorted times, is
 * reported. timeUntilShown does the timing inside the page and must be started before the tap that
 * it times.
 */
import { seenOn } from '../bench-steps.mjs';
import { median } from './first-screen.mjs';

/** Whose year holds how much. */
const ledgers = { '2,000': undefined, '10,000': '13800138011' };

/** The list of events and an order, from the tap until they show. */
export async function measure(tools) {
  for (const [entries, account] of Object.entries(ledgers)) await measureLedger(tools, entries, account);
}

async function measureLedger({ openSignedIn, report }, entries, account) {
  const page = await openSignedIn({ slowdown: 4, account });
  const seen = (testId) => seenOn(page, testId);
  // Shown once to an account, which another measurement may have used before.
  await page.addLocatorHandler(page.getByTestId('bk-intro-ok'), (ok) => ok.click());
  await seen('tab-miniApps').click();
  await seen('more-tile-bookings').click();
  const times = [];
  for (let run = 0; run < 5; run++) {
    await seen('bk-menu').click();
    // Not awaited here: the promise resolves only after the click below, so waiting for it now
    // would hang.
    const start = page.evaluate(timeUntilShown, '[data-testid="bk-home"] [data-testid^="bk-event-"]');
    await seen('bk-nav-home').click();
    times.push(await start);
    // Leaves for the calendar, so that the next run has to open the list again.
    await seen('bk-menu').click();
    await seen('bk-nav-calendar').click();
  }
  report(`list of events, ${entries} entries: from the tap until it shows`, median(times), 'ms');

  await seen('bk-menu').click();
  await seen('bk-nav-home').click();
  await page.getByText('第 15 场漫展').filter({ visible: true }).click();
  const order = page.locator('[data-testid="bk-event"] [data-testid^="bk-row-"]').first();
  await order.waitFor();
  const orderTimes = [];
  for (let run = 0; run < 5; run++) {
    const start = page.evaluate(timeUntilShown, '[data-testid="bk-order-save"]');
    await order.click();
    orderTimes.push(await start);
    await page.keyboard.press('Escape');
    // The next run must start without the old form, or its tap could meet one that is still
    // closing.
    await seen('bk-order-save').waitFor({ state: 'detached' });
  }
  report(`an order, ${entries} entries: from the tap until it shows`, median(orderTimes), 'ms');
  await page.context().close();
}

/** Milliseconds from the next tap until a new element of that kind has been painted. */
async function timeUntilShown(selector) {
  // Elements already in the document are remembered, so a list left over from an earlier run
  // doesn't pass for the new one.
  const known = new Set(document.querySelectorAll(selector));
  const tapped = await new Promise((resolve) => {
    // Capturing on the window comes before the handlers of the elements inside, so the time that
    // the app spends handling the tap is included.
    addEventListener('click', () => resolve(performance.now()), { once: true, capture: true });
  });
  const isThere = () => [...document.querySelectorAll(selector)].some((element) => !known.has(element));
  while (!isThere()) await new Promise(requestAnimationFrame);
  // The callback runs before its frame is painted; the timeout inside it lets that painting go
  // first.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  return performance.now() - tapped;
}
