/*
 * Runs the state of a card page against a service, storage and clock that the test controls,
 * without drawing anything. `openPage` builds the state, and a test then swaps the answers,
 * changes the session or reports an owner's change between steps. What counts is read from the
 * signals for card, failure and intro stage, and from the recorded requests: those that end in
 * `/hit` show whether a visit was counted, and how often.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { IntroState } from '../intro/intro-state.ts';
import { CardView } from '../model/card-view.ts';
import { isCardOwner } from '../model/read-card.ts';
import { tellCardChanged } from '../service/card-news.ts';
import { CardPageState } from './card-page-state.ts';

// Time moves only when a test advances it, or while `vi.waitFor` polls, which pushes fake timers
// on at each check.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const seenKey = 'card_intro_seen:lin';
const layoutIntro = { intro: { type: 'layout' } };
const photoIntro = { intro: { type: 'photo', src: '/a.jpg' } };

/** A page whose service answers with one card. The test decides when the platform icons come. */
async function openPage(card: JsonObject = {}) {
  // Read anew at each request, so assigning to a field changes the next answer. A promise that
  // stays open holds the request back.
  const answers: { card: TestAnswer; icons: TestAnswer | Promise<TestAnswer> } = {
    card: { json: { ok: true, card: { owner: { username: 'lin' }, stats: { enabled: true }, ...card } } },
    icons: { json: { ok: true, icons: {} } },
  };
  const { app, phone, session } = await testApp(({ url }) => {
    if (url.pathname.endsWith('/platform-icons')) return answers.icons;
    return url.pathname.endsWith('/card') ? answers.card : { json: { ok: true } };
  });
  Object.assign(phone.deps, { isTestRun: false });
  const address = { username: 'lin', code: '', source: 'qr' } as const;
  const state = new CardPageState(app, address, new IntroState(app, () => false));
  // Advancing by 0 ms fires the timers that are already due, which the fake clock would otherwise
  // hold back. The result settles only when the loading itself has.
  const load = async () => {
    const loading = state.load();
    await vi.advanceTimersByTimeAsync(0);
    return loading;
  };
  return { state, phone, answers, load, app, session };
}

// The service sends the same message each time: only `card_paused` replaces it with the page's own
// text. Whether asking again may help depends on the error's code.
test.each([
  ['a paused card', 403, 'card_paused', ['这张卡片暂未公开', false]],
  ['nobody there', 404, 'not_found', ['没有这个人', false]],
  ['a service that fails', 500, 'server_error', ['没有这个人', true]],
])('%s', async (_name, status, code, expected) => {
  const { state, answers, load } = await openPage();
  answers.card = { status, json: { ok: false, code, message: '没有这个人' } };
  await load();
  expect([state.failure.value?.message, state.failure.value?.canRetry]).toEqual(expected);
  expect(state.card.value).toBeUndefined();
});

test('after a failure the card opens when asked again, and its visit is counted once', async () => {
  const { state, phone, answers, load } = await openPage();
  const card = answers.card;
  answers.card = { fault: 'socket' };
  await load();
  expect(state.failure.value?.canRetry).toBe(true);
  answers.card = card;
  await load();
  expect([state.failure.value, state.card.value?.displayName]).toEqual([undefined, 'lin']);
  // The failed attempt leaves no hit, because `load` records one only after a card has arrived.
  const hits = phone.requests.filter(({ url }) => url.pathname.endsWith('/hit'));
  expect(hits.map(({ json }) => json)).toEqual([{ u: 'lin', e: 'view', b: 0, s: 'qr' }]);
});

test('a card that arrives after its page has closed changes nothing', async () => {
  const { state, phone } = await openPage();
  const loading = state.load();
  // Closed while the request is still under way: `load` then gets nothing back and returns before
  // it counts the visit or shows a card.
  state.close();
  await loading;
  expect([state.card.value, state.failure.value]).toEqual([undefined, undefined]);
  expect(phone.requests.some(({ url }) => url.pathname.endsWith('/hit'))).toBe(false);
});

test('a guest who signs in over a card sees it anew, also the own one; the visit is the same', async () => {
  const { state, phone, answers, load, session } = await openPage();
  await load();
  const seen = state.card.value!;
  // Reveals the contacts on the first card, so that the check below can tell whether they were
  // carried over to its successor.
  await seen.reveal(async () => new Map());
  session.value++;
  await vi.waitFor(() => expect(state.card.value).not.toBe(seen));
  const ofUser = state.card.value!;
  expect(ofUser.revealed.value).toBeDefined();

  // A refresh that fails leaves the shown card in place and reports no failure, unlike a first
  // loading.
  answers.card = { fault: 'socket' };
  session.value++;
  await vi.advanceTimersByTimeAsync(0);
  expect([state.card.value, state.failure.value]).toEqual([ofUser, undefined]);

  answers.card = { json: { ok: true, card: { is_owner: true, owner: { username: 'lin' } } } };
  session.value++;
  await vi.waitFor(() => expect(isCardOwner(state.card.value!)).toBe(true));
  expect(phone.requests.filter(({ url }) => url.pathname.endsWith('/hit'))).toHaveLength(1);
  state.close();
  // Each card that was shown is closed with the page, also the one that was replaced long before.
  expect([seen.isShown, state.card.value!.isShown]).toEqual([false, false]);
});

test('what its owner has saved shows at the next look, from the editor or from the service', async () => {
  const own = (headline: string) => ({ is_owner: true, owner: { username: 'lin' }, header: { headline } });
  const { state, phone, answers, load } = await openPage(own('旧'));
  await load();
  const shown = () => state.card.value!.headline;
  const asked = () => phone.requests.filter(({ url }) => url.pathname.endsWith('/card')).length;
  tellCardChanged(new CardView(own('编辑器里的')));
  await state.catchUp();
  // The one request is that of `load`. The editor's card already has change 1, so after showing it
  // `catchUp` finds nothing newer to fetch.
  expect([shown(), asked()]).toEqual(['编辑器里的', 1]);

  // The last changes were still being sent when the editor closed, and now there is no network.
  tellCardChanged();
  // The second change came without a card, so it has to be fetched. As that fails, the shown card
  // still counts as having change 1, and the next `catchUp` finds 2 > 1 and asks again.
  answers.card = { fault: 'socket' };
  await state.catchUp();
  expect(shown()).toBe('编辑器里的');
  answers.card = { json: { ok: true, card: own('最后的') } };
  await state.catchUp();
  expect(shown()).toBe('最后的');
});

test('a visitor who comes back sees the card as it is now, with the contacts that were shown, and counts once', async () => {
  const { state, phone, answers, load } = await openPage({ header: { headline: '旧' } });
  await load();
  await state.card.value!.reveal(async () => new Map());
  // This answer doesn't say that the visitor is the owner, so the refresh reveals the contacts on
  // the new card too.
  answers.card = { json: { ok: true, card: { header: { headline: '新' } } } };
  state.comeBack(performance.now());
  await vi.waitFor(() => expect(state.card.value!.headline).toBe('新'));
  expect(state.card.value!.revealed.value).toBeDefined();
  expect(phone.requests.filter(({ url }) => url.pathname.endsWith('/hit'))).toHaveLength(1);
});

const hour = 3_600_000;
// The offset is added to the phone's present time: -25 hours is past the time for which an intro
// counts as seen, -1 hour is within it. A time in the future doesn't count as seen.
test.each([
  ['never seen', undefined, 'media'],
  ['seen an hour ago', -hour, 'none'],
  ['seen yesterday', -25 * hour, 'media'],
  ['seen by a clock that was set back since', hour, 'media'],
])('an intro %s', async (_name, offset, stage) => {
  const { state, phone, load } = await openPage(photoIntro);
  if (offset !== undefined) phone.storage.values.set(seenKey, String(phone.now + offset));
  await load();
  expect(state.intro.stage.value).toBe(stage);
});

test('no intro where data are saved', async () => {
  const { state, app, load } = await openPage(photoIntro);
  Object.assign(app.lowDataMode, { value: true });
  await load();
  expect(state.intro.stage.value).toBe('none');
});

test('parts fly in once what they need is there; a card that waits too long shows without, and tries again next time', async () => {
  const { state, phone, load } = await openPage(layoutIntro);
  await load();
  await vi.advanceTimersByTimeAsync(0);
  // The intro is marked as seen once the parts begin to fly in.
  expect([state.intro.stage.value, phone.storage.values.has(seenKey)]).toEqual(['layout', true]);
  await vi.advanceTimersByTimeAsync(2500);
  expect(state.intro.stage.value).toBe('none');

  const late = await openPage(layoutIntro);
  // The icons never come, so the intro stays in `waiting`, though `load` itself ends: it doesn't
  // wait for the preparation. After 1500 ms the card shows without an intro, and nothing is
  // stored, which leaves the intro for the next visit.
  late.answers.icons = new Promise(() => {});
  await late.load();
  expect(late.state.intro.stage.value).toBe('waiting');
  await vi.advanceTimersByTimeAsync(1500);
  expect([late.state.intro.stage.value, late.phone.storage.values.has(seenKey)]).toEqual(['none', false]);
});

test('a storage that fails or never answers keeps nobody from the card', async () => {
  const { state, phone, load } = await openPage(photoIntro);
  // Only the read of the seen mark hangs. `load` waits for the choice of intro, so the test starts
  // it, moves the clock on by 8000 ms and only then awaits it; awaiting it first would block the
  // test.
  phone.storage.read = (key) => (key === seenKey ? new Promise(() => {}) : Promise.resolve(undefined));
  phone.storage.write = () => Promise.reject(new Error('full'));
  const loading = load();
  await vi.advanceTimersByTimeAsync(8000);
  await loading;
  expect([state.card.value?.displayName, state.intro.stage.value]).toEqual(['lin', 'none']);
});
