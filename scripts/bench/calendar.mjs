import { seenOn } from '../bench-steps.mjs';
import { median } from './first-screen.mjs';

const views = {
  month: '[data-testid="cal-month"]',
  list: '[data-testid^="cal-list-day-"]',
  day: '[data-testid="cal-timegrid-day"]',
  '3day': '[data-testid="cal-timegrid-3day"]',
  week: '[data-testid="cal-timegrid-week"]',
};

/** The booking calendar and "自动排时" in a ledger with 2,000 entries in the year. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 4 });
  await page.getByTestId('tab-miniApps').click();
  await page.getByTestId('more-tile-bookings').click();
  await page.getByTestId('bk-intro-ok').click();
  for (const [view, shown] of Object.entries(views)) await measureView(page, report, view, shown);
  await measureSchedule(page, report);
  await page.context().close();
}

/** The view opens anew each time, so that nothing of it is known yet. */
async function measureView(page, report, view, shown) {
  const seen = (testId) => seenOn(page, testId);
  await seen('bk-menu').click();
  await seen(`cal-mode-${view}`).click();
  const times = [];
  for (let run = 0; run < 5; run++) {
    await seen('bk-menu').click();
    await seen('bk-drawer-back').click();
    const time = page.evaluate(timeFromData, shown);
    await seen('more-tile-bookings').click();
    times.push(await time);
  }
  report(`calendar, ${view}: from its data until it shows`, median(times), 'ms', 300);
}

/** Milliseconds from the last reply that a new calendar waits for until its view has been painted. */
async function timeFromData(shown) {
  // The browser keeps only so many.
  performance.clearResourceTimings();
  const known = new Set(document.querySelectorAll(shown));
  const isThere = () => [...document.querySelectorAll(shown)].some((element) => !known.has(element));
  await new Promise((resolve) => {
    const observer = new MutationObserver(() => {
      if (!isThere()) return;
      observer.disconnect();
      // After the frame that paints it.
      requestAnimationFrame(() => setTimeout(resolve));
    });
    observer.observe(document.body, { childList: true, subtree: true });
  });
  const replies = performance
    .getEntriesByType('resource')
    .filter(({ name }) => name.includes('/api/bookings/calendar'));
  return performance.now() - Math.max(...replies.map(({ responseEnd }) => responseEnd));
}

async function measureSchedule(page, report) {
  const seen = (testId) => seenOn(page, testId);
  await seen('bk-menu').click();
  await seen('bk-nav-home').click();
  await page.getByText('第 15 场漫展').click();
  await seen('bk-auto-schedule').click();
  await page.getByTestId('as-gen-count').fill('40');
  await page.getByTestId('as-generate').click();
  const guests = await page.getByTestId(/^as-guest-/).count();
  const first = (
    await page
      .getByTestId(/^as-guest-/)
      .first()
      .getAttribute('data-testid')
  ).slice(9);
  const taps = {
    'a slot of a guest': `as-pick-${first}-3`,
    'all slots of a guest': `as-pick-all-${first}`,
    'a guest': `as-include-${first}`,
    'one more slot': 'as-add-slot',
    'one slot less': 'as-slot-x-3',
  };
  const session = await page.context().newCDPSession(page);
  for (const [what, testId] of Object.entries(taps)) {
    const times = [];
    for (let run = 0; run < 5; run++) {
      await page.getByTestId(testId).scrollIntoViewIfNeeded();
      await page.waitForTimeout(1000);
      const time = page.evaluate(timeOfTap);
      await touch(session, await page.getByTestId(testId).boundingBox());
      times.push(await time);
    }
    report(`auto-schedule, ${guests} guests and 40 slots: a tap on ${what}`, median(times), 'ms', 100);
  }
}

/** A finger stays on the glass for a moment; Playwright's own tap does not. */
export async function touch(session, { x, y, width, height }) {
  const touchPoints = [{ x: x + width / 2, y: y + height / 2 }];
  await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  await new Promise((resolve) => setTimeout(resolve, 80));
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

/** Milliseconds from the next tap until the frame that answers it, as the browser counts them. */
export function timeOfTap() {
  return new Promise((resolve) => {
    const observer = new PerformanceObserver((list) => {
      const click = list.getEntries().find(({ name }) => name === 'click');
      if (!click) return;
      observer.disconnect();
      resolve(click.duration);
    });
    observer.observe({ type: 'event', durationThreshold: 16 });
  });
}
