/*
 * Drags two pages off each of three cards with raw touch events and reports, for each card, the
 * longest step of the two turns. followSteps comes after each navigation because its record,
 * window.longestStep, lives in the page and is lost with the document.
 */
import { followSteps } from '../bench-steps.mjs';

const cards = [
  ['flips', 'qingtuan', { x: -30, y: 0 }],
  ['tears', 'shanlan', { x: 0, y: -30 }],
  ['is pulled off', 'haifeng', { x: 0, y: -30 }],
];

/** Turning the pages of a card by dragging them away, one after another. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 4 });
  const session = await page.context().newCDPSession(page);
  const touch = (type, ...touchPoints) => session.send('Input.dispatchTouchEvent', { type, touchPoints });
  const { origin, pathname } = new URL(page.url());
  for (const [how, name, way] of cards) {
    await page.goto(`${origin}${pathname}?link=https://www.tavlo.test/u/${name}`);
    await page.getByTestId('card-deck').waitFor();
    await followSteps(page);
    let longest = 0;
    for (const next of [2, 3]) {
      // The app draws the next page ahead of time: that doesn't count.
      await page.waitForTimeout(2000);
      // Clears what loading and drawing ahead have left, so that only the coming drag counts.
      await page.evaluate(() => {
        window.longestStep = 0;
      });
      await touch('touchStart', { x: 330, y: 650 });
      for (let step = 1; step <= 10; step++) {
        // Ten moves of 30 pixels: a sideways drag ends at x = 30, an upward one at y = 350.
        await touch('touchMove', { x: 330 + way.x * step, y: 650 + way.y * step });
      }
      await touch('touchEnd');
      await page.locator(`[data-role="shown"] [data-testid="card-page-${next}"]`).waitFor();
      longest = Math.max(longest, await page.evaluate(() => window.longestStep));
    }
    report(`card: longest step while a page ${how}`, longest, 'ms', 50);
  }
  await page.context().close();
}
