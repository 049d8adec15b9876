/*
 * Checks that a page one returns to shows what has changed meanwhile and has otherwise stayed as
 * it was. One test saves an order above a web page, the other changes a day on a second phone.
 * Both read the scroll position before leaving and compare it at the end, after polling until the
 * new content is there, so a refresh that loses the place is noticed.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { inFront, leaveAndReturn, startTavlo } from './tavlo.ts';

const tapAll = async (page: Page, ...ids: string[]) => {
  for (const id of ids) await inFront(page, id).tap();
};

test('what was saved in the app stands on the web page beneath it, and back leads on from there as before', async () => {
  const { openApp } = await startTavlo({ now: '2026-10-02T09:00:00+08:00' });
  const page = await openApp();
  const web = page.frameLocator('[data-web-view]');
  await tapAll(page, 'tab-miniApps', 'more-tile-bookings', 'bk-intro-ok', 'bk-menu', 'bk-nav-home');
  await page.getByText('未央').tap();
  await web.getByText('（未收）').last().waitFor();
  const place = () => web.locator('html').evaluate((root) => root.scrollTop);
  // So low a window gives the page something to scroll. The browser cuts the 999 below down to the
  // furthest place there is.
  await page.setViewportSize({ width: 412, height: 300 });
  await web.locator('html').evaluate((root) => root.scrollTo(0, 999));
  await web.getByText('打开单子').tap();
  // Read after the tap, which may scroll the page to reach the link.
  const before = await place();
  // From 0 the comparison further down would prove nothing, as a page thrown back to its top would
  // pass it too.
  expect(before).toBeGreaterThan(0);
  await tapAll(page, 'bk-received-balance', 'bk-order-save');
  await page.getByText('已保存').waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => web.locator('dl').innerText()).toMatch(/尾款\s*¥\d+（已收）/);
  expect(await place()).toBe(before);
  await page.keyboard.press('Escape');
  await inFront(page, 'bk-home').waitFor();
});

test('who comes back sees what another phone has changed, where they were and with what they had typed', async () => {
  const { openApp } = await startTavlo({ now: '2026-10-02T09:00:00+08:00' });
  const [mine, other] = await Promise.all([openApp(), openApp()]);
  for (const page of [mine, other]) await tapAll(page, 'tab-miniApps', 'more-tile-availability');
  const day = (page: Page) => inFront(page, 'av-day-2026-12-20');
  // In this test state 3 makes the day read '已满' and state 1 '可约'. The wait for av-bar to go keeps
  // the first phone from looking too early.
  const markDay = async (state: number) => {
    await day(other).tap();
    await tapAll(other, `av-state-${state}`, 'av-apply');
    await other.getByTestId('av-bar').waitFor({ state: 'detached' });
  };
  // This is typed but not saved, so a page that is built anew on return would lose it.
  await inFront(mine, 'av-full-at').fill('17');
  await day(mine).scrollIntoViewIfNeeded();
  const place = () => inFront(mine, 'av-page').evaluate((list) => list.scrollTop);
  const before = await place();

  await markDay(3);
  await leaveAndReturn(mine);
  await expect.poll(() => day(mine).textContent()).toContain('已满');
  // The first change was met after leaveAndReturn; the second is met after another page of the app
  // was opened and closed again.
  await tapAll(mine, 'bk-more', 'bk-more-money');
  await inFront(mine, 'bk-money').waitFor();
  await markDay(1);
  await mine.keyboard.press('Escape');
  await expect.poll(() => day(mine).textContent()).toContain('可约');
  expect([await place(), await inFront(mine, 'av-full-at').inputValue()]).toEqual([before, '17']);
});
