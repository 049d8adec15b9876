/*
 * Checks that a change made through one route shows alike wherever the service reports it: in
 * lists, boards, profiles, the start page and notifications. The like and follow tests take a
 * snapshot with their own `seen`, act, compare, undo the act and expect the first snapshot again.
 * The other two check what owners, keepers and strangers get to see of a work that was taken down,
 * and of favourites and history. `tavlo` is opened before each test and closed after it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { idsOf, type ListedWork, openWorks } from './test-works.ts';

let tavlo: Awaited<ReturnType<typeof openWorks>>;
beforeEach(async () => {
  tavlo = await openWorks();
});
afterEach(() => tavlo.service.close());

/** A work of the demo account that is in every list below. */
const sword = '202609180009';

test('one like counts in every list and on every board, and its owner hears of it', async () => {
  const boards = ['likes_new_work', 'likes_day', 'likes_week', 'likes_month'];
  const lists = [
    '/api/images?sort=likes',
    '/api/images?sort=time',
    '/api/app/v1/profile/1001/works',
    ...boards.map((mode) => `/api/ranking?mode=${mode}`),
  ];
  const seen = async () => {
    const shown = await Promise.all(lists.map((path) => tavlo.works('other', path)));
    // A list that lacks the work yields `undefined`, and taking the fields from it below then
    // fails the test.
    const found = shown.map((works) => works.find((work) => work.image_id === sword)!);
    found.push((await tavlo.get('other', `/api/image/${sword}/detail`)).image as ListedWork);
    // A set compares objects by identity, so the pairs become text first. One entry left means
    // that the seven lists and the detail page agree.
    const counts = new Set(found.map(({ is_liked, like_count }) => JSON.stringify({ is_liked, like_count })));
    expect([...counts]).toHaveLength(1);
    // Works without a `rank_score` add nothing here, so the scores are those of the boards, as the
    // length check further down confirms.
    return { ...JSON.parse([...counts][0]!), scores: found.flatMap((work) => work.rank_score ?? []) };
  };
  const unread = async () => (await tavlo.get('demo', '/api/notifications')).stats as Json;
  const events = async () =>
    (await tavlo.get('demo', '/api/notifications/events/engagement')).items as Json[];
  const like = (method: string) => tavlo.call('other', method, `/api/image/${sword}/like`);

  // Brings the count of new likes to 0 as a starting point. The new follow stays at 1, so reading
  // one kind of notification leaves the other alone.
  await tavlo.call('demo', 'POST', '/api/notifications/read/engagement');
  expect(await unread()).toMatchObject({
    new_received_likes: 0,
    new_received_favorites: 0,
    new_received_follows: 1,
  });
  const before = await seen();
  expect(before.scores).toHaveLength(boards.length);

  await like('POST');
  // The second like must change nothing: with 5 likes before, both replies would say 6.
  const reply = (await like('POST')).json;
  const after = await seen();
  expect(reply).toMatchObject({ is_liked: true, like_count: before.like_count + 1 });
  expect(after).toEqual({
    is_liked: true,
    like_count: before.like_count + 1,
    scores: before.scores.map((score: number) => score + 1),
  });
  expect(await unread()).toMatchObject({ new_received_likes: 1 });
  expect((await events())[0]).toMatchObject({ kind: 'like', image_id: sword, actor_name: '九号影棚' });

  await like('DELETE');
  // Taking the like back restores the counts and the scores on all four boards, and below also
  // removes the notice to the owner.
  expect(await seen()).toEqual(before);
  expect(await unread()).toMatchObject({ new_received_likes: 0 });
  expect((await events())[0]).not.toMatchObject({ actor_name: '九号影棚' });
});

test('a follow shows on both sides, in the feed, on the start page and to who is followed', async () => {
  // Here `other` is user 1009, who follows, and `demo` is user 1001, who is followed. The snapshot
  // reads both profiles, the start page, the feed and the list of follows.
  const seen = async () => {
    const theirs = await tavlo.get('other', '/api/app/v1/profile/1001');
    const own = await tavlo.get('other', '/api/app/v1/profile/1009');
    const { creators } = (await tavlo.get('other', '/api/app/v1/home')) as { creators: Json[] };
    // The feed can hold many works of one maker; the set below reduces them to the makers, so
    // `[1001]` means that nobody else's work is in it.
    const { all } = await tavlo.walk('other', '/api/images?feed=following');
    return {
      button: theirs.is_following,
      followers: (theirs.counts as { followers: number }).followers,
      following: (own.counts as { following: number }).following,
      count: (await tavlo.get('other', '/api/app/v1/following')).following_count,
      atHome: creators.find((one) => one.user_id === 1001)?.is_following,
      makers: [...new Set(all.map((work) => work.uploader_id))],
    };
  };
  const before = await seen();
  // Leaves out `followers`, whose starting number isn't fixed here; later only its rise by one is
  // checked.
  expect(before).toMatchObject({ button: false, following: 0, count: 0, atHome: false, makers: [] });

  const path = '/api/user/1001/follow';
  const followers = before.followers + 1;
  await tavlo.call('other', 'POST', path);
  const reply = { is_following: true, is_self: false, follower_count: followers };
  // Following twice gives the same reply, with the follower counted once.
  expect((await tavlo.call('other', 'POST', path)).json).toMatchObject(reply);
  expect(await tavlo.get('other', path)).toMatchObject(reply);
  expect(await seen()).toEqual({
    button: true,
    followers,
    following: 1,
    count: 1,
    atHome: true,
    makers: [1001],
  });

  const event = async () =>
    ((await tavlo.get('demo', '/api/notifications/events/follows')).items as Json[])[0];
  expect(await event()).toMatchObject({ kind: 'follow', actor_id: 1009, followed_back: false });
  await tavlo.call('demo', 'POST', '/api/user/1009/follow');
  // The existing event changes: `followed_back` turns true once user 1001 follows in return.
  expect(await event()).toMatchObject({ actor_id: 1009, followed_back: true });

  await tavlo.call('other', 'DELETE', path);
  // User 1001 still follows 1009, but the snapshot doesn't read the followers of 1009, so it
  // equals the first one.
  expect(await seen()).toEqual(before);
  // The same path called by user 1001 would be a follow of oneself, which is refused.
  expect((await tavlo.call('demo', 'POST', path)).status).toBe(400);
});

test('a work that was taken down stays with its owner and those who keep it, without its picture', async () => {
  const gone = '202609190002';
  // The owner is neither `demo` nor `other`, so this test signs in a third account and passes its
  // token by hand.
  const { access_token: owner } = await tavlo.service.signIn('13800138004');
  const { all } = await tavlo.walk('demo', '/api/images?sort=time&limit=60');
  expect(idsOf(all)).not.toContain(gone);
  // To others the work seems not to exist, while its owner is told below why it can't be changed.
  expect((await tavlo.call('demo', 'GET', `/api/image/${gone}/detail`)).status).toBe(404);
  expect((await tavlo.call('other', 'POST', `/api/image/${gone}/like`)).status).toBe(404);

  for (const action of ['rotate', 'place']) {
    // One body serves both actions: `degrees` for the rotation, `place_id` for the place.
    const options = { token: owner, body: { degrees: 90, place_id: 501 } };
    const method = action === 'place' ? 'PUT' : 'POST';
    const { json } = await tavlo.service.call(method, `/api/image/${gone}/${action}`, options);
    expect(json.message).toBe('作品已下架，不能再修改。');
  }

  const mine = (await tavlo.service.call('GET', '/api/app/v1/profile/1005/works', { token: owner })).json;
  // The entry remains, but its picture addresses are empty. The same shape is expected in the
  // owner's works and in the favourites of `demo`.
  const tile = { image_id: gone, taken_down: true, thumb_url: '', image_url: '' };
  expect(mine.items).toContainEqual(expect.objectContaining(tile));
  expect(idsOf(await tavlo.works('demo', '/api/app/v1/profile/1005/works'))).toEqual(['202609190004']);

  const favorites = '/api/app/v1/profile/1001/favorites';
  expect(await tavlo.works('demo', favorites)).toContainEqual(expect.objectContaining(tile));
  // The second round removes a favourite that is already gone and must succeed too. Unlike the
  // detail page, this route still accepts the work from `demo`.
  for (let time = 0; time < 2; time++) {
    const reply = await tavlo.call('demo', 'DELETE', `/api/image/${gone}/favorite`);
    expect(reply.json).toMatchObject({ ok: true, is_favorite: false });
  }
  expect(idsOf(await tavlo.works('demo', favorites))).not.toContain(gone);
});

test('favourites and history show to whom they belong', async () => {
  const list = (name: string) => `/api/app/v1/profile/1009/${name}`;
  const [kept, seen] = ['202609180020', '202609180030'];
  await tavlo.call('other', 'POST', `/api/image/${sword}/favorite`);
  await tavlo.call('other', 'POST', `/api/image/${kept}/favorite`);
  // The latest favourite comes first, so the order is the reverse of the two calls.
  expect(idsOf(await tavlo.works('other', list('favorites')))).toEqual([kept, sword]);
  // Opening `kept` again moves it to the front instead of adding a third entry.
  for (const id of [kept, seen, kept]) await tavlo.get('other', `/api/image/${id}/detail`);
  expect(idsOf(await tavlo.works('other', list('history')))).toEqual([kept, seen]);

  expect((await tavlo.get('demo', '/api/app/v1/profile/1009')).tabs).toEqual(['works']);
  for (const name of ['favorites', 'history']) {
    // A list that is private answers 404, as if it weren't there.
    expect((await tavlo.call('demo', 'GET', list(name))).status).toBe(404);
  }
  // Opens the favourites alone: the tabs gain one entry, and history still isn't among them.
  await tavlo.call('other', 'PATCH', '/api/user/settings', { favorites_private: false });
  expect((await tavlo.get('demo', '/api/app/v1/profile/1009')).tabs).toEqual(['works', 'favorites']);
  expect(idsOf(await tavlo.works('guest', list('favorites')))).toEqual([kept, sword]);

  await tavlo.call('other', 'POST', '/api/user/history/clear');
  expect(await tavlo.works('other', list('history'))).toEqual([]);
});
