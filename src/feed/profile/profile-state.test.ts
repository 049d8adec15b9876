/*
 * Checks the profile page's state, and the reading of a reply, against a service whose answers
 * each test can change while it runs. A helper builds the app, loads the state for user 7 and
 * returns short views of it: the requests sent and the image ids of the open tab. Reading the
 * requests also empties their record, so many tests read them once just before the step they
 * check. Loads that nobody awaits are waited for with vi.waitFor.
 */
import type { Signal } from '@preact/signals';
import { expect, onTestFinished, test, vi } from 'vitest';
import { deleteWork } from '../../artwork/delete-work.ts';
import { followOf, tellFollowsChanged } from '../../artwork/follows.ts';
import { tellWorksPublished } from '../../artwork/published-works.ts';
import { toggleFavorite } from '../../artwork/reactions.ts';
import { worksOf } from '../../artwork/work-store.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { readProfile } from './profile-record.ts';
import { ProfileState } from './profile-state.ts';

/**
 * The history path climbs out of /api with "..", so readProfile must not keep it. "drafts" is a
 * tab that ownOrder doesn't name, and favorites stands before works, so that sorting has something
 * to change.
 */
const record: JsonObject = {
  ok: true,
  user: { user_id: 7, username: 'lin' },
  is_own: true,
  counts: { works: 3, followers: 5, likes: '9' },
  tabs: ['favorites', 'works', 'drafts', 'history'],
  lists: {
    works: '/api/p/works',
    favorites: '/api/p/favorites',
    drafts: '',
    history: '/api/../pages/history',
  },
};
/**
 * The id "gone" stands for a work that was taken down; every item starts as a favourite.
 */
const items = (...ids: string[]) =>
  ids.map((image_id) => ({ image_id, is_favorite: true, taken_down: image_id === 'gone' }));

/** A service with one profile; a test changes what it answers. */
async function openProfile(userId?: number, tab?: string, profile: JsonObject = {}) {
  // An answer may be a promise, which lets a test hold a reply back and decide when it arrives.
  const answers: Record<string, TestAnswer | Promise<TestAnswer>> = {
    '/api/user/handle': { json: { ok: true, uid: 7 } },
    '/api/app/v1/profile/7': { json: { ...record, ...profile } },
    '/api/p/works': { json: { items: items('a', 'b'), next_cursor: '2', has_more: true } },
    '/api/p/favorites': { json: { items: items('c', 'gone', 'e') } },
  };
  const { app, phone, ...seen } = await testApp(({ url }) => {
    // The key with the cursor is tried first, so '/api/p/works 2' answers only the page after
    // cursor 2. Next comes the plain path, and any other request gets a bare ok.
    const page = answers[`${url.pathname} ${url.searchParams.get('cursor')}`];
    return page ?? answers[url.pathname] ?? { json: { ok: true } };
  });
  const state = new ProfileState(app, userId, tab);
  await state.load();
  // splice(0) takes the requests out, so each call tells only what was sent since the last one.
  const asked = () =>
    phone.requests.splice(0).map(({ method, url }) => `${method} ${url.pathname}${url.search}`);
  // Undefined until the open tab has loaded, and an empty string for a loaded tab without works.
  const shown = () => state.shown.value.works.value?.map(({ imageId }) => imageId).join(' ');
  return { app, state, answers, asked, shown, ...seen };
}

test('the own page asks who the user is, and each tab loads when it is opened', async () => {
  const { state, asked, shown } = await openProfile();
  expect(asked()).toEqual(['GET /api/user/handle', 'GET /api/app/v1/profile/7', 'GET /api/p/works?lang=zh']);
  // The three tabs that ownOrder names come first in its order, and "drafts" follows them.
  expect(state.orderedTabs.value).toEqual(['works', 'history', 'favorites', 'drafts']);
  // Without a path, or with one that leads away from the service's requests, a tab is empty.
  for (const tab of ['drafts', 'history', 'works']) {
    state.selectTab(tab);
    await vi.waitFor(() => expect(state.shown.value.isLoading.value).toBe(false));
    expect([tab, shown()]).toEqual([tab, tab === 'works' ? 'a b' : '']);
  }
  // The empty tabs have no path to ask for, and the works still belong to the current reply, so
  // going back to them loads nothing.
  expect(asked()).toEqual([]);
});

test('who comes back from where works are deleted sees what is left, as far down as before', async () => {
  const { state, answers, shown } = await openProfile();
  answers['/api/p/works 2'] = { json: { items: items('c', 'd'), next_cursor: '3', has_more: true } };
  await state.works.loadMore();
  const seen: unknown[] = [];
  // A subscription calls back at once, so seen begins with "a b c d". As the whole list is
  // compared at the end, a half-loaded "b c" between the two pages would fail the test.
  onTestFinished(state.works.works.subscribe(() => void seen.push(shown())));
  answers['/api/p/works'] = { json: { items: items('b', 'c'), next_cursor: '2', has_more: true } };
  answers['/api/p/works 2'] = { json: { items: items('d', 'e'), next_cursor: '3', has_more: true } };
  await state.comeBack();
  await vi.waitFor(() => expect(seen).toEqual(['a b c d', 'b c d e']));
});

test.each([
  ['the own page', undefined],
  ['the own page as others see it', 7],
])(
  'on %s a deleted work counts no longer; a new favourite comes first, and goes when it is taken back',
  async (_, userId) => {
    const { app, state, answers, shown } = await openProfile(userId, 'favorites');
    // The first favourite is c. Its deletion loads only the profile again, for the new count.
    const [first] = state.shown.value.works.value!;
    answers['/api/app/v1/profile/7'] = { json: { ...record, counts: { works: 2 } } };
    await deleteWork(app.api, first!);
    await vi.waitFor(() => expect([state.reply.value?.counts.works, shown()]).toEqual([2, 'gone e']));
    // This work is in none of the loaded lists, so its place at the front can come only from the
    // change of favourite.
    const work = worksOf(app.api).ofId('new');
    for (const [is_favorite, left] of [
      [true, 'new gone e'],
      [false, 'gone e'],
    ] as const) {
      answers['/api/image/new/favorite'] = { json: { ok: true, is_favorite } };
      await toggleFavorite(app, work);
      expect(shown()).toBe(left);
    }
  },
);

test('what was looked at meanwhile stands in the history as soon as that is chosen', async () => {
  const lists = { ...(record.lists as JsonObject), history: '/api/p/history' };
  const { state, answers, shown } = await openProfile(undefined, 'history', { lists });
  // The history has no answer of its own yet; the bare ok has no items and gives an empty list.
  expect(shown()).toBe('');
  state.selectTab('works');
  answers['/api/p/history'] = { json: { items: items('a') } };
  // The profile hasn't loaded again, so the list doesn't count as outdated. It is asked for only
  // because selectTab treats the history differently from other tabs.
  state.selectTab('history');
  await vi.waitFor(() => expect(shown()).toBe('a'));
});

test('a favourite that is taken back while the list is renewed does not come again with it', async () => {
  const { app, state, answers, shown } = await openProfile(undefined, 'favorites');
  const before = deferred<TestAnswer>();
  answers['/api/p/favorites'] = before.promise;
  // Waits for the profile but not for the lists, whose renewal is merely started. The request for
  // the favourites now hangs on the promise above.
  await state.comeBack();
  answers['/api/p/favorites'] = { json: { items: items('gone', 'e') } };
  answers['/api/image/c/favorite'] = { json: { ok: true, is_favorite: false } };
  await toggleFavorite(app, worksOf(app.api).ofId('c'));
  // The answer from before the change still holds c. It must not win over the renewal that the
  // change has started.
  before.resolve({ json: { items: items('c', 'gone', 'e') } });
  await vi.waitFor(() => expect(state.favorites.loading.value).toBe(''));
  expect(shown()).toBe('gone e');
});

test("the page that others see keeps the service's order, and a tab that is gone leads to the works", async () => {
  const { state, answers, shown } = await openProfile(7, 'favorites');
  // The reply says that the profile is the user's own, but it was opened by id. It therefore
  // counts as the view of others, and favorites stays first.
  expect([state.isOwnView.value, state.orderedTabs.value[0], shown()]).toEqual([
    false,
    'favorites',
    'c gone e',
  ]);
  // A reply without tabs is read as having only "works". The open favourites are no longer among
  // them, so accept moves to the works.
  answers['/api/app/v1/profile/7'] = { json: { ...record, tabs: undefined } };
  await state.load();
  await vi.waitFor(() => expect(shown()).toBe('a b'));
  expect(state.orderedTabs.value).toEqual(['works']);
});

test('a list that fails to load anew stays, goes on where it was, and concerns no other tab', async () => {
  const { state, answers, asked, shown } = await openProfile();
  const page = answers['/api/p/works']!;
  answers['/api/p/works'] = { status: 500, json: { ok: false, message: '忙' } };
  // The new reply makes the list outdated, so load asks for it again and meets the error. The
  // works that were there stay, and the message is kept in this tab alone.
  await state.load();
  expect([shown(), state.shown.value.loadError.value]).toEqual(['a b', '忙']);
  state.selectTab('favorites');
  expect(state.shown.value.loadError.value).toBe('');
  await vi.waitFor(() => expect(shown()).toBe('c gone e'));
  answers['/api/p/works'] = page;
  asked();
  await state.works.loadMore();
  // The failed load must not reset the cursor: the next page is still the one after 2.
  expect(asked()).toEqual(['GET /api/p/works?lang=zh&cursor=2']);
});

test.each([
  ['works', true, 'works', {}],
  ['works', false, 'profile', { uid: '7' }],
  ['favorites', true, 'favorites', {}],
  ['favorites', false, 'single', {}],
])('a work of "%s" (own: %s) opens among those that can be seen', async (tab, is_own, source, query) => {
  // Starts on the history, so that the tab under test loads only after its answer has been set.
  const { state, answers } = await openProfile(7, 'history', { is_own });
  answers[`/api/p/${tab}`] = { json: { items: items('c', 'gone', 'e') } };
  state.selectTab(tab);
  await vi.waitFor(() => expect(state.shown.value.works.value).toHaveLength(3));
  // The work in the middle is "gone". Without it, e moves from index 2 to index 1.
  const [first, , last] = state.shown.value.works.value!;
  expect(state.openingOf(last!)).toEqual({ works: [first, last], index: 1, source, query });
});

test('a favourite that was taken down goes once the service has let it go', async () => {
  const { state, answers, asked, shown, recovered } = await openProfile(undefined, 'favorites');
  const gone = state.shown.value.works.value![1]!;
  const path = '/api/image/gone/favorite';
  answers[path] = { status: 500, json: { ok: false, message: '忙' } };
  await state.unfavorite(gone);
  // On failure nothing changes on the screen: the work stays a favourite in the list, and the
  // error has been handed over for recovery once.
  expect([shown(), gone.favorite.value, recovered.length]).toEqual(['c gone e', true, 1]);
  answers[path] = { json: { ok: true, is_favorite: false } };
  asked();
  await state.unfavorite(gone);
  expect([shown(), asked()]).toEqual(['c e', [`DELETE ${path}`]]);
});

// What counts for signed-in users is whether the reply has is_following at all, not its value:
// false still brings the button. On one's own profile it never appears.
test.each([
  ['a guest', {}, false, true],
  ['a user whom the service tells nothing', {}, true, false],
  ['a user who does not follow', { is_following: false }, true, true],
  ['oneself', { is_own: true, is_following: false }, true, false],
])('%s finds the button to follow, or not', (_, reply, isSignedIn, canFollow) => {
  expect(readProfile(reply, isSignedIn).canFollow).toBe(canFollow);
});

test('the button to follow knows what the page has heard', async () => {
  const { app } = await openProfile(7, 'works', { is_own: false, is_following: true });
  const { isFollowing, followerCount } = followOf(app.api, 7);
  // The 5 is counts.followers of the record above.
  expect([isFollowing.value, followerCount.value]).toEqual([true, 5]);
});

test('what changed elsewhere shows without touching the works, and whoever signs in finds all anew', async () => {
  const { state, app, answers, asked } = await openProfile();
  asked();
  // The account is read-only by its type, so the test casts it to set a value.
  for (const [bio, tell] of [
    ['new settings', () => ((app.account as Signal).value = {})],
    ['another follow', tellFollowsChanged],
  ] as const) {
    answers['/api/app/v1/profile/7'] = { json: { ...record, bio } };
    tell();
    await vi.waitFor(() => expect(state.reply.value?.bio).toBe(bio));
    // No request for a list may appear here: a changed account or follow renews the profile only.
    expect(asked()).toEqual(['GET /api/user/handle', 'GET /api/app/v1/profile/7']);
  }
  // Becoming a guest and then signing in again is what makes the whole page load, its list
  // included.
  for (const isGuest of [true, false]) (app.isGuest as Signal).value = isGuest;
  await vi.waitFor(() => expect(asked().at(-1)).toBe('GET /api/p/works?lang=zh'));
});

test('works that were published show up with the next reply, however late that comes', async () => {
  // The profile is tried again after a delay; with fake timers the test can step over it. The real
  // ones return even if the test fails.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { answers, asked } = await openProfile();
  const profile = answers['/api/app/v1/profile/7']!;
  // A failed load never reaches accept, so the note that the works have changed stays set until a
  // reply comes.
  answers['/api/app/v1/profile/7'] = { fault: 'socket' };
  tellWorksPublished();
  await vi.advanceTimersByTimeAsync(5_000);
  answers['/api/app/v1/profile/7'] = profile;
  // Drops what was asked during the failure, so that the request for the list must come after the
  // good reply.
  asked();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(asked()).toContain('GET /api/p/works?lang=zh');
});
