/*
 * Follows one change, a like or a follow, across the pages that show the same work or person. A
 * shared helper opens the maker's profile, picks the first work there and records the like and
 * follow requests that the page sends. The tests can so compare two things: what the pages show,
 * and what really went to the service. Pages visited earlier stay in the document, which is why
 * one test id can find several hearts.
 */
import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { startTavlo } from './tavlo.ts';

/** 晴空, who follows nobody yet, looks at the page of 林夏. */
async function lookAtMaker() {
  const { openApp, faults } = await startTavlo();
  const page = await openApp({ account: '13800138011' });
  const on = (id: string) => page.getByTestId(id);
  const changes: string[] = [];
  page.on('request', (request) => {
    // The match starts at `/api/`, so an address ending in `/api/user/1001/follow` is noted as
    // `POST /api/user/1001/follow`. For other requests `path` stays undefined.
    const [path] = /\/api\/.*\/(like|follow)$/.exec(request.url()) ?? [];
    if (path) changes.push(`${request.method()} ${path}`);
  });
  /** A tap on what the service refuses once. */
  const tapInVain = async (control: Locator, path: string) => {
    // The fault is used up by one request, so the next tap on the same control gets through. The
    // wait for the 502 is set up before the click, so as not to miss it.
    faults.push({ path, kind: 'gateway', times: 1 });
    const refusal = page.waitForResponse((response) => response.status() === 502);
    await control.click();
    await refusal;
  };
  await on('home-shelf-latest').click();
  await on('home-creator-1001').getByText('林夏').click();
  const first = on('profile-list').locator('[data-testid^=tile-like-]').first();
  // This test id holds the work's own id, so it finds the same work on the other pages too.
  const heart = (await first.getAttribute('data-testid'))!;
  return { openApp, on, changes, tapInVain, heart };
}

test('a like shows on all four pages that hold the work, and a refused change goes back on all', async () => {
  const { on, changes, tapInVain, heart } = await lookAtMaker();
  const like = `/api/image/${heart.replace('tile-like-', '')}/like`;
  await on('tab-search').click();
  await on('sort-time').click();
  await on('search-grid').getByTestId(heart).waitFor();
  await on('tab-ranking').click();
  // Two quick clicks must leave the work liked and send one request: the list at the end has a
  // single POST.
  await on('ranking-list').getByTestId(heart).dblclick();
  const hearts = () => on(heart).evaluateAll((all) => all.map((one) => one.getAttribute('aria-label')));
  // Three hearts are in the document by now: profile, search and ranking. The fourth, on the start
  // page, is checked further down.
  const liked = Array(3).fill('取消点赞');
  await expect.poll(hearts).toEqual(liked);
  await tapInVain(on('ranking-list').getByTestId(heart), like);
  await expect.poll(hearts).toEqual(liked);
  // On the start page it lies too far down to be drawn yet.
  await on('tab-home').click();
  await on('home-shelf-latest').filter({ visible: true }).click();
  const atHome = on('home-grid-latest').filter({ visible: true });
  const tile = atHome.getByTestId(heart.replace('tile-like', 'masonry'));
  // Scrolls again on each poll, since the heart exists only once its tile is near enough to be
  // drawn.
  const drawn = async () => {
    await tile.scrollIntoViewIfNeeded();
    return atHome.getByTestId(heart).evaluateAll((all) => all.map((one) => one.getAttribute('aria-label')));
  };
  await expect.poll(drawn).toEqual(['取消点赞']);
  expect(changes).toEqual([`POST ${like}`, `DELETE ${like}`]);
});

test('a follow changes the buttons, the feed and the counts of both people', async () => {
  const { openApp, on, changes, tapInVain, heart } = await lookAtMaker();
  const path = '/api/user/1001/follow';
  const shown = () =>
    Promise.all(
      ['profile-follow', 'home-follow-1001', 'profile-stat-followers'].map((id) => on(id).textContent()),
    );
  await expect.poll(shown).toEqual(['关注', '关注', '18粉丝']);
  await tapInVain(on('profile-follow'), path);
  await expect.poll(shown).toEqual(['关注', '关注', '18粉丝']);
  await on('profile-follow').dblclick();
  await expect.poll(shown).toEqual(['已关注', '已关注', '19粉丝']);
  // The first POST is the refused one, the second comes from the double click, which counts once:
  // 18 becomes 19.
  expect(changes).toEqual([`POST ${path}`, `POST ${path}`]);

  await on('tab-following').click();
  await on('following-list').getByTestId(heart).waitFor();
  await on('top-menu').click();
  await on('drawer-who').click();
  await on('profile-stat-following').getByText('1').waitFor();
  // Opened without an account, the app signs in as the maker, who must see the new follower too.
  const maker = await openApp();
  await maker.getByTestId('top-menu').click();
  await maker.getByTestId('drawer-who').click();
  await maker.getByTestId('profile-stat-followers').getByText('19').waitFor();
});
