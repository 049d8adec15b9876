/*
 * Plans a shoot through a save whose answer is lost, and hands out links from two phones of one
 * account. In the first test the app is closed and opened again on the same folder: what the
 * service had saved must come back by itself, and what was typed later must come from the draft.
 * In the second, both phones have asked for the same kind of link, and the first phone's must go
 * on working.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { seen, startTavlo } from './tavlo.ts';

const on = (page: Page, id: string) => seen(page, id).first();

async function tapAll(page: Page, ...ids: string[]) {
  for (const id of ids) await on(page, id).tap();
}

/**
 * The taps that lead from the tiles to the plan of queue 303. They need the tiles in front.
 */
const planFromTiles = ['more-tile-reference_queues', 'rq-queue-303', 'rq-plan'];

async function openPlan(page: Page) {
  await tapAll(page, 'tab-miniApps', ...planFromTiles);
  await on(page, 'sp-notes').waitFor();
}

test('a shoot is planned with its light, and nothing typed goes with a lost answer or a closed app', async () => {
  const { openApp, faults } = await startTavlo({ now: '2026-10-02T09:00:00+08:00' });
  // The browser's profile lives here, so the app opened later finds the storage of the first one.
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-phone-'));
  // Runs when the test fails too. The retries are for files that the browser has not let go of
  // yet.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  let page = await openApp({ folder, width: 360 });
  await openPlan(page);
  // The main colours of the first picture.
  await page.locator('[data-testid^="sp-color-1-#"]').first().waitFor();

  await on(page, 'sp-date').tap();
  await on(page, 'day-picker').waitFor();
  await on(page, 'day-2026-10-05').press('Enter');
  await on(page, 'sp-place').tap();
  await on(page, 'sp-place-input').fill('满陇');
  await page.getByText('满陇桂雨公园').last().tap();
  const sunset = await on(page, 'cal-summary-sunset').innerText();
  // The plan must show the same sunset as the calendar for the chosen day and place.
  expect(await on(page, 'sp-cond-sun').innerText()).toContain(`日落 ${sunset}`);
  await on(page, 'sp-prop-input').fill('油纸伞');
  await on(page, 'sp-prop-input').press('Enter');
  await on(page, 'sp-prop-0').getByRole('checkbox').tap();

  // The service saves the plan, but its reply is lost.
  faults.push({ path: '/api/reference-queues/303/plan', method: 'PUT', kind: 'unanswered' });
  await on(page, 'sp-save').tap();
  await on(page, 'sp-error').waitFor();
  // Typed after the save, so at this point the draft alone has it.
  await on(page, 'sp-notes').fill('早上六点集');
  // The draft is written to the phone's storage after a short pause.
  await page.waitForTimeout(600);
  await page.context().close();
  // The same array is emptied, not replaced, so that the save below gets its answer.
  faults.length = 0;

  page = await openApp({ folder, as: 'known', width: 360 });
  await openPlan(page);
  // Read before the draft is restored: the prop comes from the save that had looked like a
  // failure.
  expect(await on(page, 'sp-prop-0').innerText()).toBe('油纸伞');
  await on(page, 'draft-restore').tap();
  expect(await on(page, 'sp-notes').inputValue()).toBe('早上六点集');
  await on(page, 'sp-save').tap();
  await on(page, 'sp-saved').waitFor();
  expect(await on(page, 'sp-date').innerText()).toBe('2026-10-05');
});

test('what one phone has handed out stays good when the other one is asked for a link', async () => {
  const { openApp, host } = await startTavlo();
  const [one, other] = [await openApp(), await openApp()];
  const ledger = ['tab-miniApps', 'more-tile-bookings'];
  // The ledger introduces itself once.
  await tapAll(one, ...ledger, 'bk-intro-ok', 'bk-menu');
  // No intro here: the first phone has confirmed it for the account, so its taps must be done
  // before these.
  await tapAll(other, ...ledger, 'bk-menu');
  // This phone must offer to create the address before the other one does so. Its screen is then
  // out of date when it is tapped, and it must be given the existing address.
  await on(other, 'cal-feed-create').waitFor();
  await on(one, 'cal-feed-create').tap();
  const address = await on(one, 'cal-feed-url').innerText();
  await on(other, 'cal-feed-create').tap();
  expect(await on(other, 'cal-feed-url').innerText()).toBe(address);

  for (const page of [one, other]) {
    // One Escape for the drawer and one for the ledger bring the tiles back, where the next taps
    // begin.
    for (const _ of ['drawer', 'ledger']) await page.keyboard.press('Escape');
    await tapAll(page, ...planFromTiles, 'sp-share');
  }
  await tapAll(one, 'sp-share-create', 'sp-share-copy');
  await one.getByText('已复制').waitFor();
  await on(other, 'sp-share-create').tap();
  await on(other, 'sp-share-revoke').waitFor();
  const link = new URL(await one.evaluate(() => navigator.clipboard.readText()));
  // Only the path of the link is used, since the test's own service answers on the port after
  // `host.port`.
  const plan = await fetch(`http://localhost:${host.port + 1}${link.pathname}`);
  // The first phone's link still opens, and the second phone can revoke it but is not shown it.
  expect([plan.status, await on(other, 'sp-share-link').count()]).toEqual([200, 0]);
});
