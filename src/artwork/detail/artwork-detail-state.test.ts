/*
 * Tests the state behind the page of a work without drawing anything: which requests go out, what
 * ends up on the shared `Work` objects and which messages the user gets. A service in memory
 * answers each request, and a test replaces single answers, often with a deferred one that it
 * releases after the user has swiped on, signed in or changed something. The log of requests and
 * the list of messages are emptied between steps, so an expectation covers just what came since.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { testTokens } from '../../net/test-client.ts';
import { deferred, type TestAnswer, type TestService } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import type { JsonObject } from '../../values/json.ts';
import { followOf } from '../follows.ts';
import { worksOf } from '../work-store.ts';
import { ArtworkDetailState } from './artwork-detail-state.ts';
import { PoseAnalysisSheetState } from './pose-analysis-state.ts';

// Mocks are hoisted above the imports, yet `said` may be declared below them: the inner function
// reads it when a message is shown, and by then the module has run.
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));
vi.mock('../../ui/layers/image-source-sheet.tsx', () => ({ showImageSourceSheet: async () => false }));
// Every question is answered with yes, so deletions go straight on to their request.
vi.mock('../../ui/layers/dialogs.tsx', () => ({ showConfirmDialog: async () => true }));
const said: string[] = [];
// Empties the array in place, because the mock keeps pushing into this same one.
beforeEach(() => void said.splice(0));

const listed = (image_id: string, more: JsonObject = {}): JsonObject => ({
  image_id,
  image_url: '/a.webp',
  uploader_id: 7,
  is_liked: false,
  is_favorite: false,
  like_count: 3,
  ...more,
});

/** The page over three works of one person. `answer` replaces single replies of the service. */
async function openPage(
  answer: (key: string) => TestAnswer | Promise<TestAnswer> | undefined = () => undefined,
  isGuest = false,
) {
  const usual: TestService = ({ url, method, headers }) => {
    // "/api/image/a/like" gives the kind "image", the id "a" and the action "like".
    const [, , kind, id, what] = url.pathname.split('/');
    if (kind === 'user')
      return { json: { ok: true, is_following: true, is_self: false, follower_count: 12 } };
    if (kind === 'profile') return { json: { ok: true, user: { username: 'yun' } } };
    if (what === 'place') return { json: { ok: true, place: { place_id: 4, name: '断桥' } } };
    if (what === 'like') return { json: { ok: true, is_liked: method === 'POST', like_count: 4 } };
    // The personal marks depend on who asks: true with a token, false for a guest. The rows of the
    // list say false, so a mark that turns true came with a later reply.
    const isMine = headers.authorization !== undefined;
    const image = listed(id!, { is_liked: isMine, is_favorite: isMine, original_url: '/o' });
    return { json: { ok: true, image } };
  };
  const asked: string[] = [];
  const { app, phone, session, recovered } = await testApp((request) => {
    // Makes keys such as "GET image/a/detail", which the tests match and compare.
    const key = `${request.method} ${request.url.pathname.replace('/api/', '')}`;
    asked.push(key);
    return answer(key) ?? usual(request);
  });
  if (isGuest) await app.api.tokens.clear();
  const works = worksOf(app.api);
  // Put in as rows of a list and not as details, so the page still has to ask for the details.
  const images = ['a', 'b', 'c'].map((id) => works.put(listed(id), works.asking));
  const onClose = vi.fn();
  const state = new ArtworkDetailState(app, {
    images,
    initialIndex: 0,
    onClose,
    // Runs at once, since no frames are drawn here.
    afterDrawing: (listener) => listener(),
  });
  /** The requests since the last call. */
  const news = () => asked.splice(0).sort();
  return { app, phone, session, recovered, works, images, state, onClose, news };
}

/**
 * Gives the replies, and the requests that follow from them, time to run through.
 */
const tick = () => new Promise((resolve) => setTimeout(resolve, 5));

test('a work is asked for once, its maker once for all; only what has failed is asked again', async () => {
  let isDown = true;
  const { state, images, news } = await openPage((key) =>
    isDown && key.includes('profile') ? { status: 500, json: { ok: false } } : undefined,
  );
  const [a, b] = images;
  await state.load();
  await tick();
  expect(news()).toEqual(['GET image/a/detail', 'GET image/a/place', 'GET profile/7', 'GET user/7/follow']);
  // The detail reply says true for both marks. The favourite is taken over, while the like stays
  // as the row of the list had it; the maker is missing because the profile failed.
  expect([a!.liked.value, a!.favorite.value, a!.place.value?.name, state.loader.uploaderOf(a!)]).toEqual([
    false,
    true,
    '断桥',
    undefined,
  ]);
  isDown = false;
  state.show(1);
  await tick();
  // The second work has the same maker, 7: the follow state is there already, but the failed
  // profile is asked for once more.
  expect(news()).toEqual(['GET image/b/detail', 'GET image/b/place', 'GET profile/7']);
  expect(state.loader.uploaderOf(b!)?.displayName).toBe('@yun');
  state.show(-1);
  await tick();
  // Back on the first work all is known, so nothing is sent and nothing is said.
  expect([news(), said]).toEqual([[], []]);
});

test('who comes back sees what another phone has made of the works; without an answer all stays', async () => {
  // One object shared by all detail replies; changing it later plays the part of the other phone.
  const now = { shooting_params_public: false };
  let isDown = false;
  const { state, images, news } = await openPage((key) => {
    if (isDown) return { fault: 'socket' };
    // A key that is not for details matches nothing, and the empty array then leaves `id`
    // undefined.
    const [, id] = /image\/(.)\/detail$/.exec(key) ?? [];
    return id ? { json: { ok: true, image: listed(id, now) } } : undefined;
  });
  const [a, b] = images;
  // Visits both works so that both are loaded before the change.
  state.show(1);
  state.show(-1);
  await tick();
  now.shooting_params_public = true;
  news();
  await state.comeBack();
  // Coming back refreshes the work on show at once; the neighbour keeps its old value until it is
  // shown.
  expect([a!.shootingParamsPublic, b!.shootingParamsPublic]).toEqual([true, false]);
  state.show(1);
  await tick();
  expect([b!.shootingParamsPublic, news().filter((key) => key.endsWith('detail'))]).toEqual([
    true,
    ['GET image/a/detail', 'GET image/b/detail'],
  ]);
  isDown = true;
  await state.comeBack();
  state.show(-1);
  await tick();
  // Without a network the works count as loaded still: no failure is noted and no message appears.
  expect([a, b].map((work) => state.loader.failureOf(work!))).toEqual(['', '']);
  expect(said).toEqual([]);
});

test('what the service refuses goes back on the work that was tapped, also when its details come meanwhile', async () => {
  const like = deferred<TestAnswer>();
  const { state, images, works } = await openPage((key) => (key.endsWith('like') ? like.promise : undefined));
  const [a, b] = images;
  const tap = state.actionsOf(a!).toggleLike();
  // The count goes from 3 to 4 before the service has answered.
  await vi.waitFor(() => expect(a!.likeCount.value).toBe(4));
  state.show(1);
  // Both the detail reply and the row put in next carry the count 3 without a like. Neither may
  // undo the tap while its request is still out.
  await state.loader.load(a!);
  works.put(listed('a'), works.asking);
  expect(a!.reactions).toMatchObject({ liked: true, likeCount: 4 });
  like.resolve({ status: 403, json: { ok: false, message: '不能点赞。' } });
  await tap;
  // The refusal takes the like back, 4 to 3, on the first work, and leaves the second one, which
  // is on show by now, untouched.
  expect([a!.reactions, b!.reactions]).toMatchObject([
    { liked: false, likeCount: 3 },
    { liked: false, likeCount: 3 },
  ]);
});

test('a lighting diagram goes to the work for which it was picked, wherever the user is by then', async () => {
  const sent = deferred<TestAnswer>();
  const { app, state, images, news } = await openPage((key) =>
    key.endsWith('lighting') ? sent.promise : undefined,
  );
  // Stands in for the phone's picker and hands over one small file at once.
  const pickImages = async () => [{ blob: new Blob(['light']), name: 'plan.png' }];
  Object.assign(app, { deps: { ...app.deps, pickImages } });
  const upload = state.actionsOf(images[0]!).uploadLighting();
  await vi.waitFor(() => expect(news()).toEqual(['POST image/a/lighting']));
  state.show(1);
  await tick();
  // Being busy belongs to a work: the upload blocks the first one and not the one on show.
  expect([0, 1].map((index) => state.actionsOf(images[index]!).busy.value)).toEqual([true, false]);
  news();
  sent.resolve({ json: { ok: true, lighting_url: '/plan' } });
  await upload;
  // The reload goes to the work that got the diagram, though the user is on another.
  expect([news()[0], said]).toEqual(['GET image/a/detail', ['正在上传灯位图…', '灯位图已保存']]);
});

test.each([
  ['done', { json: { ok: true } }],
  ['refused', { status: 403, json: { ok: false, message: '不能修改。' } }],
  ['lost', { fault: 'socket' }],
] as const)(
  'who signs in meanwhile has nothing to do with what another one has begun: %s',
  async (_, answer) => {
    const late = deferred<TestAnswer>();
    const { app, phone, state, images, news } = await openPage((key) =>
      key.startsWith('DELETE') ? late.promise : undefined,
    );
    const deletions = [
      state.actionsOf(images[0]!).deleteLighting(),
      state.actionsOf(images[1]!).deleteImage(),
    ];
    // Both requests must be out before the user changes, or the deletions would belong to the new
    // one.
    await vi.waitFor(() => expect(news()).toHaveLength(2));
    await app.api.tokens.clear();
    await app.api.tokens.startSession(testTokens(phone, 'another'));
    late.resolve(answer);
    await Promise.all(deletions);
    // Whatever the late answer says, the new user gets no message and no request is sent on their
    // behalf, not even the check after a lost reply.
    expect([news(), said]).toEqual([[], []]);
  },
);

test('a guest who signs in for a favourite finds their own likes, also on works seen before', async () => {
  const favorite = deferred<TestAnswer>();
  const { app, phone, session, state, images, works, news } = await openPage(
    (key) => (key.endsWith('favorite') ? favorite.promise : undefined),
    true,
  );
  const [a, b] = images;
  await state.load();
  state.show(1);
  await tick();
  // Replaces the sign-in page: a session starts and the counter goes up, as the page would notice
  // it after a real one.
  Object.assign(app, {
    requireSignedIn: async () => {
      await app.api.tokens.startSession(testTokens(phone, 'mine'));
      session.value++;
      return true;
    },
  });
  news();
  const tap = state.actionsOf(b!).toggleFavorite();
  await tick();
  // The favourite goes out alone. The details are not loaded again until its answer is there.
  expect(news()).toEqual(['POST image/b/favorite']);
  // The list behind has loaded anew meanwhile.
  works.put(listed('b', { is_liked: true }), works.asking);
  favorite.resolve({ json: { ok: true, is_favorite: true } });
  await tap;
  await tick();
  expect([news()[0], b!.reactions]).toMatchObject(['GET image/b/detail', { liked: true, favorite: true }]);
  state.show(-1);
  await tick();
  // Loaded for the guest before, this work is asked for again once it is shown, and now has the
  // marks of the user.
  expect([news()[0], a!.reactions]).toMatchObject(['GET image/a/detail', { liked: true, favorite: true }]);
});

test('a neighbour that does not load can be left without a word, and is asked again on return', async () => {
  let isDown = true;
  const late = deferred<TestAnswer>();
  const { state, images } = await openPage((key) => {
    if (!isDown) return undefined;
    // The first work fails at once and is on show, so its message appears. The answer for the
    // second is held back until the user has left it.
    return key.includes('/b/') ? late.promise : { status: 429, json: { ok: false, message: '忙' } };
  });
  const [a, b] = images;
  await state.load();
  expect([said, state.loader.failureOf(a!)]).toEqual([['忙'], '忙']);
  state.show(1);
  await tick();
  state.show(1);
  isDown = false;
  late.resolve({ status: 429, json: { ok: false, message: '忙' } });
  // The failure is noted on the work although nobody is told.
  await vi.waitFor(() => expect(state.loader.failureOf(b!)).toBe('忙'));
  state.show(-1);
  await vi.waitFor(() => expect(b!.originalUrl).toBe('/o'));
  // One message in all, from the first work; the return to the second has cleared its failure.
  expect([said, state.loader.failureOf(b!)]).toEqual([['忙'], '']);
});

// The first two cases share the status 404. The body tells them apart: JSON from the service means
// that the work is gone, a page of HTML means that something else has answered.
test.each<[string, TestAnswer, boolean]>([
  ['deleted or private', { status: 404, json: { ok: false, message: '作品不存在或已删除。' } }, false],
  ["behind a hotel's login page", { status: 404, text: '<html>' }, true],
  ['without a network', { fault: 'socket' }, true],
])(
  'a work that does not load, %s: another try is offered where it may help, else lists leave it out',
  async (_, answer, isOffered) => {
    const { state, images } = await openPage(() => answer);
    await state.load();
    expect(state.loader.failureOf(images[0]!)).not.toBe('');
    expect(state.loader.retryOf(images[0]!) !== undefined).toBe(isOffered);
    expect(images[0]!.gone.value).toBe(!isOffered);
  },
);

const noWork: TestAnswer = { status: 404, json: { ok: false, message: '没有这张图。' } };
const loginPage: TestAnswer = { status: 404, text: '<html>' };

// Where `detail` is left out, the check after a lost reply gets the usual answer. That finds the
// work, so it was not deleted.
test.each<{ name: string; first: TestAnswer; detail?: TestAnswer; isGone: boolean }>([
  { name: 'done', first: { json: { ok: true } }, isGone: true },
  { name: 'done, and the answer lost', first: { fault: 'socket' }, detail: noWork, isGone: true },
  { name: 'not done', first: { fault: 'socket' }, isGone: false },
  { name: "not done, behind a hotel's login page", first: loginPage, detail: loginPage, isGone: false },
])('deleting a work: $name', async ({ first, detail, isGone }) => {
  const { state, images, onClose } = await openPage((key) => {
    if (key.startsWith('DELETE')) return first;
    return key.endsWith('/a/detail') ? detail : undefined;
  });
  await state.actionsOf(images[0]!).deleteImage();
  // The page closes exactly once when the work is gone, and stays open otherwise.
  expect([images[0]!.gone.value, onClose.mock.calls.length]).toEqual([isGone, isGone ? 1 : 0]);
  expect(said[0] === '图片已删除').toBe(isGone);
});

test('a work that is deleted after the user has gone on leaves the row, and the page stays', async () => {
  const { state, images, onClose } = await openPage();
  state.show(1);
  await state.actionsOf(images[0]!).deleteImage();
  // The user is at index 1 when the work at index 0 leaves, so the index falls to 0 and still
  // points to the same work.
  expect([state.images.value, state.index.value, onClose.mock.calls]).toEqual([images.slice(1), 0, []]);
});

test('the editor opens once, and only before whoever still looks at that work', async () => {
  const slow = deferred<TestAnswer>();
  const { state, images } = await openPage((key) => (key.endsWith('detail') ? slow.promise : undefined));
  const [a, b] = images;
  // Both taps wait for the same held-back details; one editor may come of them.
  const taps = [state.actionsOf(a!).openTagEditor(), state.actionsOf(a!).openTagEditor()];
  state.show(1);
  // Tapped on the second work, which the user leaves again before the details arrive. This call
  // must end without an editor.
  const left = state.actionsOf(b!).openTagEditor();
  state.show(-1);
  slow.resolve({ json: { ok: true, image: listed('a') } });
  await left;
  await tick();
  expect(layers.layers).toHaveLength(1);
  layers.closeAll();
  // The first two calls last as long as the editor is open, so closing the layers lets them end.
  await Promise.all(taps);
});

test('what a work was before a change does not come back with a late answer', async () => {
  const early = deferred<TestAnswer>();
  let hasLighting = true;
  const { state, images } = await openPage((key) => {
    if (key.startsWith('DELETE')) {
      hasLighting = false;
      return { json: { ok: true } };
    }
    if (!key.endsWith('detail')) return undefined;
    // Requests made before the deletion wait for the old answer, those made after it get the new
    // state at once.
    return hasLighting ? early.promise : { json: { ok: true, image: listed('a', { has_lighting: false }) } };
  });
  const loading = state.load();
  await state.actionsOf(images[0]!).deleteLighting();
  early.resolve({ json: { ok: true, image: listed('a', { has_lighting: true, original_url: '/o' }) } });
  await loading;
  // The empty `originalUrl` shows that the late reply was dropped as a whole, and not just its
  // word on the lighting.
  expect([images[0]!.hasLighting.value, images[0]!.originalUrl]).toEqual([false, '']);
});

test('whom a guest follows says nothing of the user who has signed in since', async () => {
  const early = deferred<TestAnswer>();
  let isGuest = true;
  const { app, phone, session, state } = await openPage(
    (key) => (isGuest && key.includes('follow') ? early.promise : undefined),
    true,
  );
  await state.load();
  await tick();
  isGuest = false;
  await app.api.tokens.startSession(testTokens(phone, 'mine'));
  session.value++;
  await tick();
  // The guest's answer arrives last, with false and 11, and must not replace the true and 12 that
  // the signed-in user has got.
  early.resolve({ json: { ok: true, is_following: false, follower_count: 11 } });
  await tick();
  expect([followOf(app.api, 7).isFollowing.value, followOf(app.api, 7).followerCount.value]).toEqual([
    true,
    12,
  ]);
});

// After the name come the answer to the deletion, whether the service still has the analysis, the
// error text expected, and whether the sheet is to close.
test.each([
  ['done', { json: { ok: true } }, false, '', true],
  ['done, and the answer lost', { fault: 'socket' }, false, '', true],
  ['lost on the way', { fault: 'socket' }, true, '网络连接失败，请检查网络后重试。', false],
] as const)('deleting a pose analysis: %s', async (_, answer, isLeft, message, isClosed) => {
  const posed = { pose: { guidance_steps: ['站好'] } };
  let isAsked = false;
  const { app, state, images } = await openPage((key) => {
    // Stays true from the first deletion on, so details asked for later show its effect: no pose,
    // unless the request was lost on the way.
    isAsked ||= key === 'DELETE image/a/pose';
    if (key === 'DELETE image/a/pose') return answer;
    const now = !isAsked || isLeft ? posed : { pose: null };
    return key.endsWith('detail') ? { json: { ok: true, image: listed('a', now) } } : undefined;
  });
  const [a] = images;
  await state.load();
  expect(a!.poseGuidance).toBeDefined();
  const onDeleted = vi.fn();
  const sheet = new PoseAnalysisSheetState(app, a!, () => state.loader.reload(a!), onDeleted);
  await sheet.deleteAnalysis();
  await tick();
  // With a lost reply the two cases differ in nothing but the details loaded afterwards; these
  // decide whether the sheet reports success.
  expect([a!.poseGuidance === undefined, onDeleted.mock.calls.length === 1]).toEqual([isClosed, isClosed]);
  expect([sheet.errorText.value, sheet.busy.value]).toEqual([message, false]);
});
