/*
 * Times the first showing of the overview over five reloads, then the longest steps of a long
 * ledger in that same page. The first part rests on a promise that followOverview plants in each
 * newly loaded document and that the loop collects through page.evaluate. The second part replaces
 * the ledger's replies with those of fillLedger before the ledger is opened, scrolls to the end
 * and touches the button for more.
 */
import { longestStep, scrollToEnd, seenOn } from '../bench-steps.mjs';
import { touch } from './calendar.mjs';
import { median } from './first-screen.mjs';

const rows = 3000;

/** Membership and credits: from the reply until they show, and a ledger with very many movements. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 4, followsRequests: true });
  // An init script runs only in documents loaded after this call, so the page open now has no
  // promise yet. The reload at the start of each run supplies a fresh one.
  await page.addInitScript(followOverview);
  const seen = (testId) => seenOn(page, testId);
  const times = [];
  for (let run = 0; run < 5; run++) {
    await page.reload();
    await seen('top-menu').click();
    await seen('drawer-vip').click();
    // evaluate waits for the promise to resolve, so it makes no difference whether the overview
    // has already shown.
    times.push(await page.evaluate(() => window.overviewShown));
  }
  report('billing: from the reply until the overview shows', median(times), 'ms', 300);

  const session = await page.context().newCDPSession(page);
  // A rate of 1 means a processor that isn't slowed, so the steps below are measured at full
  // speed.
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  await page.route('**/api/billing/records/ledger*', fillLedger);
  await seen('billing-tab-history').click();
  await seen('billing-records-ledger').click();
  await seen('billing-range').click();
  await page.getByTestId('billing-range-0').click();
  const more = seen('billing-records-more');
  await more.waitFor();
  const above = seen('billing-records-ledger');
  const scrolling = await longestStep(page, () => scrollToEnd(page, above));
  report(`billing: longest step while ${rows} movements are scrolled`, scrolling, 'ms', 50);
  // Found before the measurement begins, so that the work of locating the button isn't counted in
  // the step.
  const box = await more.boundingBox();
  const loading = await longestStep(page, async () => {
    await touch(session, box);
    // Looking for the new rows would itself take time in the page.
    await page.waitForTimeout(2000);
  });
  report('billing: longest step while more of them load', loading, 'ms', 50);
  await page.context().close();
}

/** Answers in the service's place: nobody spends so many credits for a measurement. */
async function fillLedger(route) {
  const request = route.request();
  const before = Number(new URL(request.url()).searchParams.get('before') ?? 0);
  // Without a cursor, the answer has ids 1 to 3000 and next_cursor 3000. A request with
  // before=3000 gets ids 3001 to 3020 and next_cursor 3020.
  const items = Array.from({ length: before ? 20 : rows }, (_, index) => ({
    ...{ id: before + index + 1, kind: 'AI_SETTLE', region: '中国大陆', created: 1767225600 - index * 3600 },
    ...{ available_delta: index % 9, frozen_delta: -12 },
  }));
  // The browser lets a page from another origin read the answer only if this header allows it.
  const headers = { 'access-control-allow-origin': await request.headerValue('origin') };
  await route.fulfill({ headers, json: { ok: true, items, next_cursor: before + items.length } });
}

/** Runs in the page before the app does. */
function followOverview() {
  window.overviewShown = new Promise((resolve) => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector('[data-testid="billing-credits"]')) return;
      observer.disconnect();
      // After the frame that paints it.
      requestAnimationFrame(() =>
        setTimeout(() => {
          const replies = performance
            .getEntriesByType('resource')
            .filter(({ name }) => name.includes('/billing/overview'));
          resolve(performance.now() - replies[0].responseEnd);
        }),
      );
    });
    // Observes the document itself, as there may be no body yet when an init script runs.
    observer.observe(document, { childList: true, subtree: true });
  });
}
