import { followSteps } from './home.mjs';

const cards = [
  ['flips', 'qingtuan', { x: -30, y: 0 }],
  ['tears', 'shanlan', { x: 0, y: -30 }],
  ['is pulled off', 'haifeng', { x: 0, y: -30 }],
];

/** Pages of a card under a finger that drags them away one after another. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 4 });
  const session = await page.context().newCDPSession(page);
  const touch = (type, ...touchPoints) => session.send('Input.dispatchTouchEvent', { type, touchPoints });
  const { origin, pathname } = new URL(page.url());
  for (const [how, name, way] of cards) {
    await page.goto(`${origin}${pathname}?link=https://www.tavlo.test/u/${name}`);
    await page.getByTestId('card-deck').waitFor();
    await page.waitForTimeout(2000);
    await followSteps(page);
    for (let turn = 0; turn < 2; turn++) {
      await touch('touchStart', { x: 330, y: 650 });
      for (let step = 1; step <= 10; step++) {
        await touch('touchMove', { x: 330 + way.x * step, y: 650 + way.y * step });
      }
      await touch('touchEnd');
      await page.waitForTimeout(2000);
    }
    await page.locator('[data-role="shown"] [data-testid="card-page-3"]').waitFor();
    report(`card: longest step while a page ${how}`, await page.evaluate(() => window.longestStep), 'ms', 50);
  }
  await page.context().close();
}
