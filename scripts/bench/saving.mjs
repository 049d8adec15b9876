import { seenOn } from '../bench-steps.mjs';
import { median } from './first-screen.mjs';

const roundTripMs = 600;

/** How many round trips to the service pass from the tap until the app says that something is saved. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 1, followsRequests: true });
  await measureOrders(page, report);
  await page.context().close();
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

/** From now on each request takes a round trip longer. */
function slowDown(page) {
  return page.route('**/api/**', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, roundTripMs));
    await route.continue();
  });
}

async function countTrips(page, button) {
  const time = page.evaluate(timeUntilSaved);
  await seenOn(page, button).click();
  const trips = (await time) / roundTripMs;
  await seenOn(page, 'snack-message').waitFor({ state: 'detached' });
  return trips;
}

/** Milliseconds from the next tap until a message says that it is saved. */
async function timeUntilSaved() {
  const tapped = await new Promise((resolve) => {
    addEventListener('click', () => resolve(performance.now()), { once: true, capture: true });
  });
  const isSaid = () =>
    document.querySelector('[data-testid="snack-message"]')?.textContent.includes('已保存');
  while (!isSaid()) await new Promise(requestAnimationFrame);
  return performance.now() - tapped;
}
