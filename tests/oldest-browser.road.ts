/*
 * Walks the app on a phone whose browser had newer functions taken away, and then on one that is
 * too old for it. With `isOldest` the tests sign in from the login page and go on into the
 * bookings, so a step that needs a missing function stops the walk there. Two of them also give an
 * iPhone's user agent and follow the browser's history, which has to agree with the page in front.
 * The last test takes away one required function and expects a plain notice in place of the app.
 */
import { expect, test } from 'vitest';
import { inFront, signIn, startTavlo } from './tavlo.ts';

const iPhone =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 17_4 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.4 Mobile/15E148 Safari/604.1';

// With `isOldest` a phone lacks every function that any of the supported browsers lacks.

test('all shoots of a month show, and a long list to its end', async () => {
  const { openApp } = await startTavlo({
    now: '2026-05-02T09:00:00+08:00',
    switches: { large_ledger: true },
  });
  const page = await openApp({ as: 'login', isOldest: true });
  const tap = (id: string) => inFront(page, id).tap();
  await signIn(page);
  await tap('tab-miniApps');
  await tap('more-tile-bookings');
  await tap('bk-intro-ok');
  await tap('bk-menu');
  await tap('cal-mode-list');
  // `count()` does not wait, so the poll below repeats it for both events until each has its 60
  // shoots.
  const shootsOf = (event: string) =>
    page.locator('[data-testid^="cal-booking-"]').filter({ hasText: event }).count();
  // All of them are there before anybody scrolls.
  await expect.poll(() => Promise.all(['第 14 场漫展', '第 15 场漫展'].map(shootsOf))).toEqual([60, 60]);

  await tap('bk-menu');
  await tap('bk-nav-home');
  await page.getByText('第 15 场漫展').filter({ visible: true }).tap();
  const rows = inFront(page, 'bk-event').locator('[data-testid^="bk-row-"]');
  await expect
    .poll(async () => {
      // The scrolling belongs inside the poll: each round goes to the last row there is by then,
      // so a list that grows on scrolling gets the chance to reach 60.
      await rows.last().scrollIntoViewIfNeeded();
      return rows.count();
    })
    .toBe(60);
});

test("the service's pages open, and the browser's back leads out of them", async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ as: 'login', isOldest: true, userAgent: iPhone });
  // Without this an iPhone zooms in when an input takes the focus.
  expect(await page.locator('meta[name="viewport"]').getAttribute('content')).toContain('maximum-scale=1');
  await page.getByText('《用户协议》').tap();
  await page.frameLocator('[data-web-view]').getByText('请在使用前完整阅读').waitFor();
  await page.goBack();
  await page.getByTestId('titled-page').waitFor({ state: 'detached' });
  await signIn(page);
  await inFront(page, 'tab-miniApps').tap();
  await inFront(page, 'more-tile-bookings').tap();
  await inFront(page, 'bk-intro-ok').tap();
  // One step back leaves the bookings and shows the tiles again, so confirming the intro must not
  // have added a step of its own.
  await page.goBack();
  await inFront(page, 'more-edit').waitFor();
});

test("a client's page that came late leads back to the list, not to the client's page before it", async () => {
  const { openApp } = await startTavlo({ now: '2026-05-02T09:00:00+08:00' });
  const page = await openApp({ as: 'login', isOldest: true, userAgent: iPhone });
  const tap = (id: string) => inFront(page, id).tap();
  // A frame locator is looked up anew at each use, so this one serves for both clients' pages.
  const web = page.frameLocator('[data-web-view]');
  await signIn(page);
  for (const id of ['tab-miniApps', 'more-tile-bookings', 'bk-intro-ok', 'bk-menu', 'cal-mode-list'])
    await tap(id);
  await page.getByText('青柠 · 小青').tap();
  await web.getByText('绿衣').waitFor();
  await tap('feature-back');
  // Set after the first client's page has loaded, so that the delay meets the second one alone.
  await page.route(/shoot-plans/, async (route) => {
    // So long after the tap, the browser lets the app add no step to its history.
    await page.evaluate(() =>
      Object.defineProperty(navigator, 'userActivation', { configurable: true, value: { isActive: false } }),
    );
    // The request goes on once the page has lost its user activation, so the answer cannot come
    // before that.
    await route.continue();
  });
  await page.getByText('桃子 · 嫦娥').tap();
  await web.getByText('QQ 123456').waitFor();
  // As a swipe does. Playwright's own way waits for a page that loads.
  await page.evaluate('history.back()');
  // A trial checks that the row could be tapped and does not tap it. It passes once the list is in
  // front again.
  await page.getByText('桃子 · 嫦娥').tap({ trial: true });
});

test('an older browser reads that it has to be updated, and none of the other scripts', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ as: 'new' });
  // An init script runs in documents that load from now on, before their own scripts. The page
  // that is already open keeps its function, hence the reload.
  await page.context().addInitScript(() => Reflect.deleteProperty(AbortSignal, 'any'));
  await page.reload({ waitUntil: 'commit' });
  await page.getByText('这个浏览器太旧，打不开 Tavlo。请更新浏览器；苹果手机请更新系统。').waitFor();
  // No script element is left in the document and the app's global is not set, so the notice
  // stands without the app.
  expect(await page.evaluate(() => [document.scripts.length, 'tavlo' in window])).toEqual([0, false]);
});
