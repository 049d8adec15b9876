/*
 * Runs `RankingState` against a faked service and counts the requests, to show when a board is
 * loaded and when its earlier reply is used. The first test goes through choosing boards, the
 * second through signing in.
 */
import { expect, test, vi } from 'vitest';
import { testApp } from '../../test-app.ts';
import { RankingState } from './ranking-state.ts';

test('each board keeps its own works and its own failure, and loads once', async () => {
  const { app, phone } = await testApp(({ url }) => {
    const mode = url.searchParams.get('mode');
    if (mode === 'likes_day') return { status: 500, json: { ok: false, message: '忙' } };
    // A work's score differs from board to board.
    const rank_score = { likes_new_work: 12_000, likes_week: '7', likes_month: 3.9 }[mode!];
    // The second item is not an object and must be dropped: the expected lists hold one score
    // each.
    return { json: { ok: true, items: [{ image_id: 'a', rank_score }, 'none'] } };
  });
  const ranking = new RankingState(app);
  await ranking.load();
  // The last mode was loaded before the loop, so choosing it again sends nothing.
  for (const mode of ['likes_day', 'likes_week', 'likes_month', 'likes_new_work']) {
    ranking.choose(mode);
    await vi.waitFor(() => expect(ranking.shown.value.isLoading.value).toBe(false));
  }
  const scores = () => ranking.shown.value.ranked.value.map(({ score }) => score);
  // The scores are brought into range: 12,000 becomes 9999, 3.9 becomes 3, and the text '7' counts
  // as 0.
  expect([scores(), ranking.shown.value.loadError.value]).toEqual([[9999], '']);
  ranking.choose('likes_month');
  expect(scores()).toEqual([3]);
  ranking.choose('likes_week');
  expect(scores()).toEqual([0]);
  expect(phone.requests).toHaveLength(4);
  // A board that failed to load is loaded again when it is chosen.
  ranking.choose('likes_day');
  await vi.waitFor(() => expect(ranking.shown.value.loadError.value).toBe('忙'));
  expect([ranking.shown.value.ranked.value, phone.requests.length]).toEqual([[], 5]);
});

test('whoever signs in finds the boards anew, and an unasked one is never called empty', async () => {
  const { app, phone } = await testApp(() => ({ json: { ok: true, items: [] } }));
  const ranking = new RankingState(app);
  expect(ranking.shown.value.isLoading.value).toBe(true);
  await ranking.load();
  ranking.choose('likes_week');
  await vi.waitFor(() => expect(ranking.shown.value.isLoading.value).toBe(false));
  // Forgets the requests so far, so that only those caused by the sign-in are compared.
  phone.requests.splice(0);
  // Going from guest to signed in is what renews the boards. Only the shown board and the one
  // loaded before are asked for, in the order of the boards.
  for (const isGuest of [true, false]) (app.isGuest as { value: boolean }).value = isGuest;
  await vi.waitFor(() =>
    expect(phone.requests.map(({ url }) => url.searchParams.get('mode'))).toEqual([
      'likes_new_work',
      'likes_week',
    ]),
  );
});
