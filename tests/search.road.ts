/*
 * Drives the search tab by its controls and tells one search from another mostly by the number of
 * works it reports. `hand` wraps a page in short helpers, of which `narrowed` waits for a smaller
 * number and returns it as the mark to compare with later. The first test piles up searches and
 * filters and walks back through them; the second starts as a guest and signs in halfway. Scroll
 * positions are read before leaving the list and compared after the return.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { demoAccount } from '../service/accounts/samples.ts';
import { seen, startTavlo } from './tavlo.ts';

/** Finds controls by their test ids. */
function hand(page: Page) {
  const on = (id: string | RegExp) => seen(page, id);
  // A locator looks the list up anew at each use, so it stays good after the list is drawn again.
  const list = on('search-list');
  // `parseInt` takes the leading digits and drops any text after them. Without a leading digit it
  // gives NaN, which is less than nothing, so `narrowed` goes on waiting.
  const count = async () => Number.parseInt(await on('search-count').innerText(), 10);
  return {
    on,
    tap: (id: string | RegExp) => on(id).first().tap(),
    /** How many works there are, once that is less than before. */
    narrowed: async (before: number) => {
      await expect.poll(count).toBeLessThan(before);
      return count();
    },
    count,
    scrolledTo: () => list.evaluate((element) => element.scrollTop),
    scrollToEnd: () => list.evaluate((element) => element.scrollTo(0, element.scrollHeight)),
    back: () => page.keyboard.press('Escape'),
  };
}

test('keywords, suggestions, related tags and filters find works; back finds each search as it was', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  const { on, tap, narrowed, count, scrolledTo, scrollToEnd, back } = hand(page);
  await tap('tab-search');
  const all = await count();
  await on('search-query').fill('森林');
  await on('search-query').press('Enter');
  // Kept for the last line, where going back has to bring the same number.
  const inForest = await narrowed(all);

  await tap('tab-home');
  await tap('tab-search');
  await on('search-grid').waitFor();
  // Coming back by the tab begins a new search, with all works and an empty field.
  expect([await count(), await on('search-query').inputValue()]).toEqual([all, '']);
  await scrollToEnd();
  // The list starts with fewer works than it has; reaching its end brings more than the first 24.
  await expect.poll(() => on(/^masonry-/).count()).toBeGreaterThan(24);
  // Counted from 0, this is the 25th work, so the list has to restore more than its first load to
  // return to it.
  const far = on(/^masonry-/).nth(24);
  await far.scrollIntoViewIfNeeded();
  // Read after the scroll and before the tap, so that it is the position the user left.
  const place = await scrolledTo();
  await far.tap();
  await tap('detail-close');
  await on('search-list').waitFor();
  expect(await scrolledTo()).toBe(place);

  await on('search-query').fill('海');
  await on(/^suggest-/)
    .getByText('海边')
    .tap();
  const atSea = await narrowed(all);
  // A new search starts at the top, and the field takes the whole suggestion in place of the one
  // character typed.
  expect([await scrolledTo(), await on('search-query').inputValue()]).toEqual([0, '海边']);
  await tap(/^related-/);
  // The related tag may leave the number as it is: with 7 works at sea this waits for fewer than
  // 8, so 7 passes too.
  const related = await narrowed(atSea + 1);
  await tap('filter-open');
  await tap('filter-lighting');
  await tap('region-custom');
  // The city is found by its name in Latin letters.
  await on('region-search').fill('lasa');
  await tap(/^region-hit-/);
  await on('filter-panel').getByText('当前：拉萨市').waitFor();
  // The first step back only closes the filter panel; the filters chosen in it stay in force.
  await back();
  await on('search-empty').waitFor();
  expect(await narrowed(related)).toBe(0);
  await tap('filter-open');
  await tap('filter-reset');
  await tap('filter-close');
  await expect.poll(count).toBe(all);

  await back();
  await back();
  await on(/^chosen-/)
    .getByText('森林')
    .waitFor();
  // The word now stands as a chosen tag, so the field is empty while the number is that of the
  // first search.
  expect([await on('search-query').inputValue(), await count()]).toEqual(['', inForest]);
});

test('a guest sees some works, and after signing in the one that was tapped, with the rest behind it', async () => {
  // `startTavlo` turns browsing as a guest off unless a test asks for it.
  const { openApp } = await startTavlo({ switches: { guest_browse: true } });
  const page = await openApp({ as: 'guest' });
  const { on, tap, scrolledTo, scrollToEnd, back } = hand(page);
  await tap('tab-search');
  await on('search-guest-fade').waitFor();
  // A guest gets no sorting and exactly 24 works, which scrolling to the end doesn't change.
  expect([await on('search-sort').count(), await on(/^masonry-/).count()]).toEqual([0, 24]);
  await scrollToEnd();
  await tap('search-guest-login');
  await tap('login-back');
  // The very last may lie under the card that asks to sign in.
  const work = on(/^masonry-/).nth(19);
  // The test id carries the work's own part: `masonry-x` in the list is `stage-x` on the opened
  // page.
  const title = await work.getAttribute('data-testid');
  await work.tap();
  // Read after the tap, which scrolls the list when something covers the work. The sign-in page may cover the list by
  // now, so that it is found in the document.
  const place = await page.getByTestId('search-list').evaluate((list) => list.scrollTop);
  await on('login-account').fill(demoAccount.account);
  await on('login-password').fill(demoAccount.password);
  await tap('login-agree');
  await tap('login-submit');
  await on(title!.replace('masonry', 'stage')).waitFor();
  await back();
  await on('search-sort').waitFor();
  await expect.poll(() => on(/^masonry-/).count()).toBeGreaterThan(24);
  // The list is drawn again for the account, so the position may differ by less than 100 pixels.
  expect(Math.abs((await scrolledTo()) - place)).toBeLessThan(100);
});
