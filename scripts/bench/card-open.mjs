import { followSteps, scrollToEnd } from '../bench-steps.mjs';

/** The longest sample card: 50 blocks, most of them grids of pictures. */
const longCard = 'jiuyue09';

/** How long the longest card takes to be seen once its data are there. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 4, followsRequests: true });
  await page.addInitScript(noteShowing);
  // Holds back the card's data until the app has finished starting, as the start would slow the card down.
  await page.route(`**/${longCard}/card`, async (route) => {
    await page.waitForTimeout(4000);
    await route.continue();
  });
  const { origin, pathname } = new URL(page.url());
  const waits = [];
  for (let visit = 0; visit < 3; visit++) {
    await page.goto(`${origin}${pathname}?link=https://www.tavlo.test/u/${longCard}`);
    await page.waitForFunction(() => window.cardShownAfter !== undefined);
    waits.push(await page.evaluate(() => window.cardShownAfter));
  }
  report('card of 50 blocks: from its data to the screen', waits.sort((a, b) => a - b)[1], 'ms', 300);
  await page.waitForTimeout(2000);
  await followSteps(page);
  await scrollToEnd(page, page.getByTestId('card-scroll').locator('> *'));
  const step = await page.evaluate(() => window.longestStep);
  report('card of 50 blocks: longest step while it is scrolled', step, 'ms', 50);
  await page.context().close();
}

function noteShowing() {
  const look = () => {
    if (!document.querySelector('[data-testid="card-view"]')) {
      requestAnimationFrame(look);
      return;
    }
    // After the frame that shows it.
    requestAnimationFrame(() =>
      setTimeout(() => {
        const data = performance.getEntriesByType('resource').find(({ name }) => name.endsWith('/card'));
        window.cardShownAfter = performance.now() - data.responseEnd;
      }),
    );
  };
  look();
}
