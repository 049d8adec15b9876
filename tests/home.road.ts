/*
 * Goes through the start page as a member and as a guest: hearts, following, refreshing without a
 * network, articles, and tiles under a mouse. startPage gathers the locators, and its idsOf turns
 * a tab's tiles into a list of work ids, which the tests compare before and after an action. Lists
 * that go on loading are polled.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { pullDown, seen, signInAsGuest, startTavlo } from './tavlo.ts';

/** The start page and its tabs of works. */
function startPage(page: Page) {
  const on = (id: string) => page.getByTestId(id);
  const list = on('home-list');
  const tilesOf = (tab: string) => on(`home-grid-${tab}`).getByTestId(/^masonry-/);
  const idsOf = async (tab: string) => {
    // evaluateAll does not wait and would give an empty list while the tab is still loading.
    await tilesOf(tab).first().waitFor();
    // 'masonry-' has 8 characters, so 'masonry-1103' becomes '1103'.
    return tilesOf(tab).evaluateAll((tiles) => tiles.map((tile) => tile.dataset.testid!.slice(8)));
  };
  return { on, list, tilesOf, idsOf, top: () => list.evaluate((element) => element.scrollTop) };
}

test('works on the start page take hearts, change with those one follows, and are found again', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  const { on, list, tilesOf, idsOf, top } = startPage(page);
  await on('home-shelf-latest').tap();
  const [newest] = await idsOf('latest');
  await on(`tile-like-${newest}`).tap();
  // The list is brought to its top first, from where the pull is to refresh it.
  await list.evaluate((element) => element.scrollTo(0, 0));
  await pullDown(page, 120);
  await on('home-shelf-following').tap();
  const before = await idsOf('following');
  // Without `exact` the name would also match '已关注', the button of somebody who is followed
  // already.
  await list.getByRole('button', { name: '关注', exact: true }).first().tap();
  // Only ids that were not there before count, so the tab may drop or reorder works without
  // failing this.
  const added = async () => (await idsOf('following')).filter((id) => !before.includes(id));
  await expect.poll(added).not.toEqual([]);
  await on('home-shelf-latest').tap();
  // `and` asks for one element with both the id and the label, so it is the heart of this very
  // work that must still be set.
  await on(`tile-like-${newest}`).and(page.getByLabel('取消点赞')).waitFor();

  await on('home-shelf-recommended').tap();
  // Each call scrolls to the present end and returns the height, so polling it is what makes the
  // list load further until it is longer than 12,000 pixels.
  const length = () =>
    list.evaluate((element) => {
      element.scrollTo(0, element.scrollHeight);
      return element.scrollHeight;
    });
  await expect.poll(length).toBeGreaterThan(12_000);
  // More works may still load below it: the one that is last now is remembered by its id.
  const tile = on((await tilesOf('recommended').last().getAttribute('data-testid'))!);
  // The scrolling is done here, so that the tap need not move the list after its place was read.
  await tile.scrollIntoViewIfNeeded();
  const place = await top();
  await tile.tap();
  await on('detail-close').tap();
  await list.waitFor();
  expect(await top()).toBe(place);
});

test('without a network the start page stays as it is and says so', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  const { on, idsOf } = startPage(page);
  const before = await idsOf('recommended');
  await page.context().setOffline(true);
  await pullDown(page, 120);
  await on('snack-message').getByText('网络连接失败，请检查网络后重试。').waitFor();
  await on('home-more-为你推荐').tap();
  // toEqual compares the order too, so the same works in another order would fail.
  expect(await idsOf('recommended')).toEqual(before);
  await page.context().setOffline(false);
  await on('home-more-为你推荐').tap();
  // The same tap with a network does change the works, which shows that the button was not simply
  // idle before.
  await expect.poll(() => idsOf('recommended')).not.toEqual(before);
});

test('a guest who signs in to follow somebody stays on the page, and follows them', async () => {
  const { openApp } = await startTavlo({ switches: { guest_browse: true } });
  const page = await openApp({ as: 'guest' });
  const { on, list } = startPage(page);
  await list.waitFor();
  // Found by its id, because its text changes once the person is followed.
  const follow = on('home-follow-1103');
  await follow.tap();
  await signInAsGuest(page);
  // Nothing is tapped again after signing in: the first tap has to be carried out by itself.
  await follow.getByText('已关注').waitFor();
  await on('home-shelf-following').tap();
  await on('home-grid-following').waitFor();
});

test('an article leads on to a work, and back to the list where it was left', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  const on = (id: string) => seen(page, id);
  await on('home-more-本周热点').tap();
  await on('articles-more').tap();
  await on('article-card-1').waitFor();
  await expect.poll(() => on('articles-more').count()).toBe(0);
  await on('article-card-12').tap();
  const text = on('article-page').getByText('剪影好看');
  await text.dblclick({ position: { x: 20, y: 12 } });
  // A double click marks a word, so an empty selection would mean that the text cannot be marked.
  expect(await page.evaluate(() => String(getSelection()))).not.toBe('');
  await on('article-page').getByRole('link', { name: '《月下持剑》' }).tap();
  await on('detail-close').tap();
  await on('article-back').tap();
  await on('article-card-1').waitFor();
  // Back leads to where the list was opened, not into the article again.
  await page.getByRole('button', { name: '返回' }).filter({ visible: true }).tap();
  await on('home-list').waitFor();
});

test('a tile under a mouse answers it, and its text keeps the ground on which it can be read', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ hasMouse: true });
  const { on } = startPage(page);
  const groundOf = (id: string) => on(id).evaluate((tile) => getComputedStyle(tile).backgroundImage);
  await on('home-banner-queue').hover();
  expect(await groundOf('home-banner-queue')).toContain('gradient');

  await on('top-menu').click();
  const before = await groundOf('drawer-vip');
  await on('drawer-vip').hover();
  const under = await groundOf('drawer-vip');
  // CSS lists background layers from the top down. If 'B' turns into 'A, B', a layer was laid over
  // the old ground, which is still there. The first check is needed because an unchanged value
  // also ends with itself.
  expect([under !== before, under.endsWith(before)]).toEqual([true, true]);
});
