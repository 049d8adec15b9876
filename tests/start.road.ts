/*
 * Checks what happens in the first moments of a start: when the configuration is asked for, and
 * what is on the screen until the app is ready. Each test opens the app once, signed in, then
 * changes something and starts it again, by a reload or by a link. The evidence is gathered inside
 * the page, from the browser's own timing entries or from a script that looks at the screen in
 * every frame.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { startTavlo } from './tavlo.ts';

/** When the start-up configuration was asked for: before the page was read to its end, or by the app. */
const whenAsked = (page: Page) =>
  page.evaluate(() => {
    const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
    const asked = performance.getEntriesByType('resource').filter(({ name }) => name.includes('/bootstrap?'));
    // One word for each request, so the list shows their number too. A request begun at 40 ms on a
    // page interactive at 180 ms is 'ahead'.
    return asked.map(({ startTime }) => (startTime < visit!.domInteractive ? 'ahead' : 'by the app'));
  });

test('a later start asks for its configuration once, before its code has come, where the user has agreed', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  const startAnew = async () => {
    await page.reload();
    // The shell is inert as long as something lies over it, so this waits until it can be used.
    await page.getByTestId('main-shell').and(page.locator(':not([inert])')).waitFor();
    return whenAsked(page);
  };
  expect(await startAnew()).toEqual(['ahead']);
  // Without a shield over the screen the first tap counts.
  expect(await page.locator('[class*="shield"]').count()).toBe(0);
  // Takes the mark of the agreement out of what the start page reads, and nothing else. The
  // configuration must then wait for the app.
  await page.evaluate(() => {
    localStorage.tavlo_start = localStorage.tavlo_start.replace('privacy_consent_v1', 'another text');
  });
  expect(await startAnew()).toEqual(['by the app']);
});

test('a request that the start page sent before the phone had its network does not count as failed', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  await page.context().addInitScript(() => {
    const { fetch } = window;
    window.fetch = () => {
      // Put back before the rejection, so that only the first request of each load fails.
      window.fetch = fetch;
      return Promise.reject(new TypeError('Failed to fetch'));
    };
  });
  await page.reload();
  await page.getByTestId('main-shell').and(page.locator(':not([inert])')).waitFor();
  const asked = await page.evaluate(() =>
    performance.getEntriesByType('resource').flatMap(({ name }) => /relay\/([^/]+)/.exec(name)?.[1] ?? []),
  );
  // As a set, repeated requests don't matter, but a single one to another host fails the test.
  expect(new Set(asked)).toEqual(new Set(['www.tavlo.test']));
});

/** Runs in the page before the app does. */
function watchScreen() {
  // A set keeps the order in which its values first came and ignores repeats, so it tells the
  // sequence of screens however many frames each lasted.
  const seen = new Set<string>();
  const look = () => {
    const isMain = document.querySelector('[data-testid="tab-upload"]')?.checkVisibility();
    const isSplash = document.querySelector('.brand-splash')?.checkVisibility();
    // While the splash is visible it counts, even with the main page already drawn beneath it.
    seen.add(isSplash ? 'splash' : isMain ? 'main' : 'nothing');
    Object.assign(window, { seen: [...seen] });
    requestAnimationFrame(look);
  };
  look();
}

test('until the service has answered, nothing shows but the splash', async () => {
  const { openApp, service } = await startTavlo();
  const page = await openApp();
  await page.context().addInitScript(watchScreen);
  // The original has to be taken out first; the late version would otherwise call itself.
  const { handle } = service;
  // Each answer comes 1.5 seconds late, long enough for a main page shown too early to be
  // recorded.
  const handleLate: typeof handle = (...args) => setTimeout(() => handle(...args), 1500);
  Object.assign(service, { handle: handleLate });
  await page.reload();
  await page.getByTestId('main-shell').and(page.locator(':not([inert])')).waitFor();
  // 'nothing' comes first because the script runs before the page has any content.
  expect(await page.evaluate('seen')).toEqual(['nothing', 'splash', 'main']);
});

test('a start by a link shows the page that it leads to, and no other before', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  await page.context().addInitScript(() => {
    const look = () => {
      const isThere = document.querySelector('[data-testid="main-shell"]');
      const over = document.querySelector('[data-below="page"] ~ div');
      // The main page counts as seen if no page lies over it, or if that page isn't yet at the
      // left edge, as while it slides in.
      if (isThere && over?.getBoundingClientRect().left !== 0) Object.assign(window, { isMainSeen: true });
      requestAnimationFrame(look);
    };
    look();
  });
  await page.goto(`${page.url()}?link=https://www.tavlo.test/u/linxia`);
  await page.getByTestId('card-view').waitFor();
  // The mark is set only when the main page was seen, so it has to be missing altogether.
  expect(await page.evaluate('window.isMainSeen')).toBeUndefined();
});
