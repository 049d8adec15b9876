import { median } from './first-screen.mjs';

const roundTripMs = 600;

/** How long the form of a new block takes to come on a slow line, in round trips. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 1, followsRequests: true });
  await page.goto(`${page.url()}?link=https://www.tavlo.test/u/linxia`);
  await page.getByTestId('card-edit').tap();
  await page.getByTestId('editor-add').waitFor();
  // The editor loads the code of its forms once it has nothing else to do.
  await page.waitForTimeout(3000);
  await page.route('**/api/**', async (route) => {
    await new Promise((done) => setTimeout(done, roundTripMs));
    await route.continue();
  });
  const waits = [];
  for (let run = 0; run < 5; run++) {
    await page.getByTestId('editor-add').tap();
    const tile = page.getByTestId('add-copy_text');
    await tile.waitFor();
    // A tap would wait until the sheet stands still.
    await page.waitForTimeout(1000);
    const begin = performance.now();
    await tile.tap();
    await page.getByTestId('block-form').waitFor();
    waits.push(performance.now() - begin);
    await page.getByTestId('block-done').tap();
    await page.getByTestId('block-form').waitFor({ state: 'detached' });
    await page.waitForTimeout(2000);
  }
  report('adding a block to a card', median(waits) / roundTripMs, 'round trips');
  await page.context().close();
}
