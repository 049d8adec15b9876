import { longestStep } from '../bench-steps.mjs';
import { touch } from './calendar.mjs';
import { median } from './first-screen.mjs';

const pictures = 1000;
const picks = 200;

/** Choosing pictures for a queue among very many. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 1 });
  const session = await page.context().newCDPSession(page);
  const seen = (testId) => page.getByTestId(testId).filter({ visible: true }).first();
  for (const id of ['tab-miniApps', 'more-tile-reference_queues', 'rq-queue-303', 'rq-edit', 'rq-add-pose'])
    await seen(id).tap();
  const tiles = seen('rq-picker').locator('[data-testid^="masonry-"]');
  await tiles.first().waitFor();
  for (let count = 0; count < pictures; count = await tiles.count()) {
    if (count > 0) await seen('rq-picker-more').evaluate((button) => button.click());
    while ((await tiles.count()) === count) await page.waitForTimeout(50);
  }
  await tiles.evaluateAll((all, wanted) => {
    for (const tile of all.filter((one) => one.ariaPressed === 'false').slice(0, wanted)) tile.click();
  }, picks);
  const box = await tiles.first().boundingBox();
  const tap = async () => {
    await page.waitForTimeout(500);
    return longestStep(page, async () => {
      await touch(session, box);
      await page.waitForTimeout(300);
    });
  };
  const times = { back: [], pick: [] };
  for (let run = 0; run < 7; run++) {
    times.back.push(await tap());
    times.pick.push(await tap());
    // The next run begins with the first pick again: all others change their numbers.
    await tiles.evaluateAll((all, wanted) => {
      for (const tile of all.slice(1, wanted)) for (const _ of 'ab') if (tile.ariaPressed) tile.click();
    }, picks);
  }
  report(`queues: a pick among ${pictures} pictures with ${picks} picks`, median(times.pick), 'ms', 50);
  report('queues: the first of them taken back', median(times.back), 'ms', 50);
  await page.context().close();
}
