/*
 * Runs `FollowingFeedState` against a faked server. It checks that pages join without duplicates,
 * and that a change of follows reloads a list of one page but leaves a longer one alone.
 */
import { expect, test, vi } from 'vitest';
import { tellFollowsChanged } from '../../artwork/follows.ts';
import { testApp } from '../../test-app.ts';
import { FollowingFeedState } from './following-feed-state.ts';

test('works of those one follows come page by page, none twice, and the count once', async () => {
  // The second page repeats `b` and has an empty cursor although `has_more` is true.
  const pages: Record<string, object> = {
    first: { items: [{ image_id: 'a' }, { image_id: 'b' }], next_cursor: '2', has_more: true },
    2: { items: [{ image_id: 'b' }, { image_id: 'c' }], next_cursor: '', has_more: true },
  };
  const { app, phone } = await testApp(({ url }) => {
    if (url.pathname.endsWith('/following')) return { json: { ok: true, following_count: 3 } };
    return { json: { ok: true, ...pages[url.searchParams.get('cursor') ?? 'first'] } };
  });
  const feed = new FollowingFeedState(app);
  await feed.load();
  await feed.loadMore();
  // The empty cursor has ended the list, so this call sends no request.
  await feed.loadMore();
  expect(feed.works.value?.map(({ imageId }) => imageId)).toEqual(['a', 'b', 'c']);
  expect(feed.followingCount.value).toBe(3);
  // The empty search is the request for the count, which goes out with the first page only.
  expect(phone.requests.map(({ url }) => url.search)).toEqual([
    '?lang=zh&feed=following&limit=24',
    '',
    '?lang=zh&feed=following&limit=24&cursor=2',
  ]);
  // Whom the user follows has changed on another page.
  tellFollowsChanged();
  // Three works are within the limit of 24, so the list starts again with the two of the first
  // page.
  await vi.waitFor(() => expect(feed.works.value).toHaveLength(2));
});

test('a follow elsewhere takes nobody away from where they are in a long feed', async () => {
  // Two full pages give 48 works, above the limit of 24 up to which a change reloads.
  const page = (name: string) => Array.from({ length: 24 }, (_, index) => ({ image_id: `${name}${index}` }));
  const { app, phone } = await testApp(({ url }) => {
    const cursor = url.searchParams.get('cursor') ?? '';
    return { json: { ok: true, items: page(`p${cursor}`), next_cursor: `${cursor}n`, has_more: true } };
  });
  const feed = new FollowingFeedState(app);
  await feed.load();
  await feed.loadMore();
  const asked = phone.requests.length;
  tellFollowsChanged();
  // Gives a reload, had one begun, a turn of the event loop to send its request.
  await new Promise((done) => setTimeout(done));
  expect([feed.works.value?.length, phone.requests.length]).toEqual([48, asked]);
});
