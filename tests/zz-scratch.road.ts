/*
 * Checks what the app does when its session ends in the middle of something. Each case brings a
 * page to some screen while the service still works, then has every API request of that page
 * answered with 401, and then takes one more step. Whatever that step was, exactly one notice
 * about the session must show. Screenshots and logged texts are left for a person to look at.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { inFront, seen, startTavlo } from './tavlo.ts';

const end = async (page: Page) => {
  await page.route('**/api/**', async (route) => {
    // The headers let the app's script read the status and the body of an answer from another
    // origin. Without them the browser would report a mere network failure.
    const origin = (await route.request().headerValue('origin')) ?? '*';
    await new Promise((d) => setTimeout(d, 60));
    await route.fulfill({ status: 401, headers: { 'access-control-allow-origin': origin, 'access-control-expose-headers': '*', 'content-type': 'application/json' }, body: JSON.stringify({ ok: false, code: 'session_revoked', message: '在别处登录了' }) });
  });
};
const on = (page: Page, id: string) => inFront(page, id);
const linkToCard = '?link=https://www.tavlo.test/u/linxia';

/**
 * Each case has a name, a path to open, the steps before the session ends and the step after it.
 * The name also goes into the screenshots' file names.
 */
const cases: [string, string, (page: Page) => Promise<void>, (page: Page) => Promise<void>][] = [
  ['settings', '', async () => {}, async (p) => { await p.getByTestId('top-menu').tap(); await p.getByTestId('drawer-settings').tap(); }],
  ['devices', '', async (p) => { await p.getByTestId('top-menu').tap(); await p.getByTestId('drawer-settings').tap(); await p.getByTestId('settings-tab-account').tap(); await p.getByTestId('set-devices').getByText('台').waitFor(); }, async (p) => { await p.getByTestId('set-devices').tap(); }],
  ['bell', '', async () => {}, async (p) => { await p.getByTestId(/bell|notifications/).first().tap(); }],
  ['card-typed', linkToCard, async (p) => { await on(p, 'card-edit').tap(); await on(p, 'edit-header').tap(); }, async (p) => { await on(p, 'field-headline').fill('外景'); }],
  ['card-add', linkToCard, async (p) => { await on(p, 'card-edit').tap(); await on(p, 'editor-add').tap(); await p.waitForTimeout(600); }, async (p) => { await on(p, 'add-copy_text').tap(); }],
  ['ledger', '', async (p) => { await on(p, 'tab-miniApps').tap(); await on(p, 'more-tile-bookings').tap(); await on(p, 'bk-fab').tap(); await on(p, 'bk-fab-shoot').tap(); await p.getByLabel('CN', { exact: true }).filter({ visible: true }).fill('阿柚'); }, async (p) => { await on(p, 'bk-order-save').tap(); }],
  ['more', '', async (p) => { await on(p, 'tab-miniApps').tap(); await on(p, 'more-tile-bookings').waitFor(); }, async (p) => { await on(p, 'more-tile-bookings').tap(); }],
];
test.each(cases)('%s', async (name, path, before, after) => {
  const { openApp } = await startTavlo({});
  const page = await openApp({ width: 390, path });
  await before(page);
  await end(page);
  // A failure here is only logged, so the check of the notice below still runs and decides.
  await after(page).catch((e) => console.log(name, String(e).slice(0, 200)));
  // The waits add up: the second picture is taken about 1450 ms after the step, not 1200.
  for (const ms of [250, 1200]) { await page.waitForTimeout(ms); await page.screenshot({ path: `/tmp/card/shots/end-${name}-${ms}.png` }); }
  await expect.poll(() => seen(page, 'session-notice').count(), { timeout: 8000 }).toBe(1);
  console.log(name, 'snacks', await page.getByTestId('snack-message').allInnerTexts());
});
