/*
 * Checks likes, favorites and follows when answers come late, are refused or get lost, and when
 * the user changes in between. The lists and the taps share one work per id through the work
 * store, and `asking`, read before a request, tells the store how old its reply is. `openLists`
 * answers each request with whatever function was set last, so a test can change the service
 * between two steps. Messages to the user are collected in `said`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { testTokens } from '../net/test-client.ts';
import { deferred, type TestAnswer } from '../platform/test-dependencies.ts';
import { testApp } from '../test-app.ts';
import type { JsonObject } from '../values/json.ts';
import { followOf, hearingOfFollows } from './follows.ts';
import { fetchImagePage } from './image-page.ts';
import { toggleFavorite, toggleFollow, toggleLike } from './reactions.ts';
import { worksOf } from './work-store.ts';

// Vitest moves this call above the imports. `said` is read only when a message is shown, by which
// time it has been set.
vi.mock('../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));
const said: string[] = [];
// Emptied in place, as the mock keeps writing to this same array.
beforeEach(() => void said.splice(0));

const sent = { image_id: 'a', is_liked: false, is_favorite: true, like_count: 5 };

/** Two lists with the same work, over a service whose next answer the test gives. */
async function openLists() {
  // Called anew for each request, so `answerWith` also changes what requests of an app that is
  // already open get.
  let answer: (method: string) => TestAnswer | Promise<TestAnswer> = () => ({
    json: { ok: true, items: [sent] },
  });
  const { app, phone } = await testApp(({ method }) => answer(method));
  const load = async () => (await fetchImagePage(app.api, '/api/images', undefined, {})).items[0]!;
  const writes = () => phone.requests.filter(({ method }) => method !== 'GET').map(({ method }) => method);
  return {
    app,
    phone,
    load,
    writes,
    answerWith: (next: typeof answer) => {
      answer = next;
    },
  };
}

test('a like shows at once and everywhere; a second tap meanwhile is the same tap', async () => {
  const { app, load, writes, answerWith } = await openLists();
  const [home, search] = [await load(), await load()];
  const reply = deferred<TestAnswer>();
  answerWith(() => reply.promise);
  const taps = [toggleLike(app, home), toggleLike(app, search)];
  // The count goes from 5 to 6 before any reply. The service's 9 then replaces it, as others may
  // have liked the work meanwhile.
  await vi.waitFor(() => expect(search.reactions).toMatchObject({ liked: true, likeCount: 6 }));
  reply.resolve({ json: { ok: true, is_liked: true, like_count: 9 } });
  await Promise.all(taps);
  expect([home === search, home.likeCount.value, writes()]).toEqual([true, 9, ['POST']]);
});

test('what the service refuses goes back, and only that', async () => {
  const { app, load, answerWith } = await openLists();
  const work = await load();
  answerWith(() => ({ status: 403, json: { ok: false, message: '不能点赞。' } }));
  await toggleLike(app, work);
  // The work was a favorite, so this tap asks to remove it, and the refusal brings it back. Each
  // of the two refusals gives its own message.
  await toggleFavorite(app, work);
  expect(work.reactions).toEqual({ liked: false, favorite: true, likeCount: 5 });
  expect(said).toEqual(['不能点赞。', '不能点赞。']);
});

test('a list that was asked for before the tap does not undo it', async () => {
  const { app, load, answerWith } = await openLists();
  const work = await load();
  const late = deferred<TestAnswer>();
  answerWith((method) =>
    method === 'GET' ? late.promise : { json: { ok: true, is_liked: true, like_count: 6 } },
  );
  const loading = load();
  await toggleLike(app, work);
  // The reply is older than the tap, so its `is_liked: false` is passed over, while
  // `has_lighting`, which no tap has touched, is taken.
  late.resolve({ json: { ok: true, items: [{ ...sent, has_lighting: true }] } });
  await loading;
  expect([work.liked.value, work.likeCount.value, work.hasLighting.value]).toEqual([true, 6, true]);
  // This list is asked for after the like was answered, so its `is_liked: false` counts now.
  expect(await load()).toBe(work);
  expect(work.liked.value).toBe(false);
});

test('a detail stands in the place of what the list has told; a guest who signs in keeps the work and learns anew', async () => {
  const { app, phone } = await openLists();
  await app.api.tokens.clear();
  const guests = worksOf(app.api);
  const work = guests.put(sent, guests.asking);
  const asGuest = guests.asking;
  const told: JsonObject = { image_id: 'a', original_url: '/o', is_liked: true };
  // The detail replaces the whole record, but its `is_liked: true` is not taken over for a guest.
  guests.put(told, asGuest, { isDetail: true });
  expect([work.liked.value, work.json.value]).toEqual([false, told]);

  await app.api.tokens.startSession(testTokens(phone, 'first'));
  const works = worksOf(app.api);
  const detail: JsonObject = { image_id: 'a', is_liked: true, like_count: 7 };
  expect(works.put(detail, works.asking, { isDetail: true })).toBe(work);
  // A reply to a request from before the sign-in changes nothing: `is_favorite: true` and the
  // older record would show otherwise.
  works.put(sent, asGuest);
  expect([work.liked.value, work.favorite.value, work.json.value]).toEqual([true, false, detail]);

  await app.api.tokens.clear();
  // Signing out ends the sharing: the same id gives a new object, so nothing of the user stays on
  // a work that a guest sees.
  expect(worksOf(app.api).put(sent, worksOf(app.api).asking)).not.toBe(work);
});

test('a like that a guest signs in for and that is refused leaves what the service knows of the user', async () => {
  const { app, phone, answerWith } = await openLists();
  await app.api.tokens.clear();
  const works = worksOf(app.api);
  const work = works.put(sent, works.asking);
  const signIn = async () => {
    await app.api.tokens.startSession(testTokens(phone, 'mine'));
    // The service's word on this user arrives in the middle of the tap. The refusal has to go back
    // to these values, true and 9, and not to the guest's false and 5 from before.
    works.put({ ...sent, is_liked: true, like_count: 9 }, worksOf(app.api).asking);
    return true;
  };
  answerWith(() => ({ status: 429, json: { ok: false, message: '太快了。' } }));
  await toggleLike({ ...app, requireSignedIn: signIn }, work);
  expect(work.reactions).toMatchObject({ liked: true, likeCount: 9 });
});

test('who has signed in since hears nothing of what another one has tapped', async () => {
  const { app, phone, load, answerWith } = await openLists();
  const work = await load();
  const late = deferred<TestAnswer>();
  answerWith(() => late.promise);
  const tap = toggleLike(app, work);
  // The tap has to be under way before the session changes, or it would belong to the next user.
  await vi.waitFor(() => expect(work.liked.value).toBe(true));
  await app.api.tokens.clear();
  await app.api.tokens.startSession(testTokens(phone, 'another'));
  late.resolve({ status: 403, json: { ok: false, message: '不能点赞。' } });
  await tap;
  expect(said).toEqual([]);
});

test('after a lost answer the next word on likes counts, and a record without one takes none away', async () => {
  const { app, load, answerWith } = await openLists();
  const work = await load();
  answerWith(() => ({ fault: 'socket' }));
  await toggleLike(app, work);
  const works = worksOf(app.api);
  // A record without like fields says nothing about them, so false and 5 stay. The detail below
  // does speak of them and is asked for after the tap, so it counts, even though the tap seemed to
  // fail.
  works.put({ image_id: 'a', image_url: '/cover' }, works.asking);
  expect(work.reactions).toEqual({ liked: false, favorite: true, likeCount: 5 });
  works.put({ ...sent, is_liked: true, like_count: 6 }, works.asking, { isDetail: true });
  expect(work.reactions).toEqual({ liked: true, favorite: true, likeCount: 6 });
});

test('a follow counts for every button of that user, and its answer for older replies', async () => {
  const { app, answerWith } = await openLists();
  const follow = followOf(app.api, 8);
  follow.take({ isFollowing: false, followerCount: 0 });
  answerWith(() => ({ json: { ok: true, is_following: true, follower_count: 12 } }));
  // Taken before the tap, so what it hears later counts as older than the tap's answer, and
  // `isFollowing: false` is passed over.
  const hear = hearingOfFollows(app.api);
  await toggleFollow(app, follow);
  hear(8, { isFollowing: false });
  expect([follow.isFollowing.value, follow.followerCount.value]).toEqual([true, 12]);
});

// Without a flag in the answer the wish stands; a flag that is there wins over it. `ok: false` is
// a refusal, which goes back to the state before and gives one message.
test.each([
  [true, {}, true],
  [false, {}, false],
  [true, { is_following: false }, false],
  [true, { ok: false }, false],
])('following %s, answered with %o, is %s then', async (wanted, json, isFollowing) => {
  const { app, answerWith } = await openLists();
  const follow = followOf(app.api, 9);
  // Starts from the opposite, so that the toggle asks for `wanted`.
  follow.take({ isFollowing: !wanted });
  answerWith(() => ({ json }));
  await toggleFollow(app, follow);
  expect([follow.isFollowing.value, said.length]).toEqual([isFollowing, 'ok' in json ? 1 : 0]);
});
