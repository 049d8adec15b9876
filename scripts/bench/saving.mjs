import { seenOn } from '../bench-steps.mjs';
import { median } from './first-screen.mjs';

const roundTripMs = 600;

/** How many round trips to the service pass from the tap until the app says that something is saved. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 1, followsRequests: true });
  await measureOrders(page, report);
  await page.context().close();
  await measureCard(await openSignedIn({ slowdown: 1, followsRequests: true }), report);
}

async function measureOrders(page, report) {
  const seen = (testId) => seenOn(page, testId);
  await page.addLocatorHandler(page.getByTestId('bk-intro-ok'), (ok) => ok.click());
  await seen('tab-miniApps').click();
  await seen('more-tile-bookings').click();
  await seen('bk-menu').click();
  await seen('bk-nav-home').click();
  await page.getByText('第 15 场漫展').filter({ visible: true }).click();
  await seen('bk-event-new').waitFor();
  await slowDown(page);

  const write = (label, text) => page.getByLabel(label, { exact: true }).filter({ visible: true }).fill(text);
  const trips = { new: [], changed: [] };
  for (let run = 0; run < 3; run++) {
    await seen('bk-event-new').click();
    await write('CN', `客人 ${run}`);
    trips.new.push(await countTrips(page, 'bk-order-save'));
    await page.getByText(`客人 ${run}`).filter({ visible: true }).click();
    await write('备注', '带伞');
    trips.changed.push(await countTrips(page, 'bk-order-save'));
    await page.keyboard.press('Escape');
  }
  report('a new order: from the tap until "已保存"', median(trips.new), 'round trips', 1.6);
  report('a changed order: from the tap until "已保存"', median(trips.changed), 'round trips', 2.6);
}

async function measureCard(page, report) {
  const seen = (testId) => seenOn(page, testId);
  await page.goto(`${page.url()}?link=https://www.tavlo.test/u/linxia`);
  await seen('card-edit').tap();
  await seen('editor-add').waitFor();
  // The editor loads the code of its forms once it has nothing else to do.
  await page.waitForTimeout(3000);
  await slowDown(page);
  const trips = [];
  for (let run = 0; run < 3; run++) {
    await seen('editor-add').tap();
    // The tap waits until the sheet stands still: the time counts from then on.
    const time = page.evaluate(timeFromTap, { testId: 'block-form' });
    await seen('add-copy_text').tap();
    trips.push((await time) / roundTripMs);
    await seen('block-done').tap();
    await page.getByTestId('block-form').waitFor({ state: 'detached' });
    await page.waitForTimeout(3 * roundTripMs);
  }
  report('adding a block to a card: from the tap until its form', median(trips), 'round trips');
}

/** From now on each request takes a round trip longer. */
function slowDown(page) {
  return page.route('**/api/**', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, roundTripMs));
    await route.continue();
  });
}

async function countTrips(page, button) {
  const time = page.evaluate(timeFromTap, { testId: 'snack-message', text: '已保存' });
  await seenOn(page, button).click();
  const trips = (await time) / roundTripMs;
  await seenOn(page, 'snack-message').waitFor({ state: 'detached' });
  return trips;
}

/** Milliseconds from the next tap until the element with this test id shows, with the text in it. */
async function timeFromTap({ testId, text = '' }) {
  const tapped = await new Promise((resolve) => {
    addEventListener('click', () => resolve(performance.now()), { once: true, capture: true });
  });
  const isShown = () => document.querySelector(`[data-testid="${testId}"]`)?.textContent.includes(text);
  while (!isShown()) await new Promise(requestAnimationFrame);
  return performance.now() - tapped;
}
