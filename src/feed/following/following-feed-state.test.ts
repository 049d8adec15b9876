import { expect, test, vi } from 'vitest';
import { tellFollowsChanged } from '../../artwork/follows.ts';
import { testApp } from '../../test-app.ts';
import { FollowingFeedState } from './following-feed-state.ts';

test('works of those one follows come page by page, none twice, and the count once', async () => {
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
  await feed.loadMore();
  expect(feed.works.value?.map(({ imageId }) => imageId)).toEqual(['a', 'b', 'c']);
  expect(feed.followingCount.value).toBe(3);
  expect(phone.requests.map(({ url }) => url.search)).toEqual([
    '?lang=zh&feed=following&limit=24',
    '',
    '?lang=zh&feed=following&limit=24&cursor=2',
  ]);
  // Whom the user follows has changed on another page.
  tellFollowsChanged();
  await vi.waitFor(() => expect(feed.works.value).toHaveLength(2));
});
