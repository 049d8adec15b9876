/*
 * Runs the whole home page state against a simulated service and checks what it asks for, what it
 * shows and what it keeps when requests fail. Each test opens its own page through `openHome`,
 * steers the service by replacing `service.answer` or changing `service.followed`, and then
 * compares the logged requests with the works on display. Messages to the user land in one array
 * shared by the tests, which is emptied before each of them, and the pages are closed afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tellSettingsChanged } from '../../account/settings/settings-news.ts';
import { followOf } from '../../artwork/follows.ts';
import { toggleFollow } from '../../artwork/reactions.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { HomeFeedState } from './home-feed-state.ts';

/**
 * Vitest moves `vi.mock` above the imports, so the array its factory uses has to be hoisted too.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));
beforeEach(() => void said.splice(0));
const closers: (() => void)[] = [];
afterEach(() => {
  for (const close of closers.splice(0)) close();
});

const names = (prefix: string, count: number, from = 0) =>
  Array.from({ length: count }, (_, index) => `${prefix}${index + from}`);

/** The home page over a service whose works stand in one order, whatever the seed. */
async function openHome(workCount = 40) {
  const service = {
    /** Takes the place of the usual answers. */
    answer: (_query: URLSearchParams): TestAnswer | Promise<TestAnswer> | undefined => undefined,
    followed: names('f', 2),
  };
  // Pages through the ids by using the position as cursor: of 40 works with a limit of 15 the
  // first page holds w0 to w14 and names "15" as the next. An empty cursor marks the last page.
  const listed = (ids: readonly string[], query: URLSearchParams): TestAnswer => {
    const from = Number(query.get('cursor') ?? 0);
    const to = from + Number(query.get('limit'));
    const items = ids.slice(from, to).map((id) => ({ image_id: id, image_url: `/${id}` }));
    return { json: { items, next_cursor: to < ids.length ? String(to) : '' } };
  };
  const { app, phone, recovered } = await testApp(({ method, url }) => {
    const { pathname, searchParams: query } = url;
    // Asked before the usual answers, so a test can replace any of them; `undefined` lets the
    // request fall through.
    const other = service.answer(query);
    if (other) return other;
    if (method === 'POST') return { json: { ok: true, is_following: true } };
    if (pathname !== '/api/images') return { json: { items: [], notices: [{ title: '停机' }] } };
    return listed(query.get('feed') ? service.followed : names('w', workCount), query);
  });
  let random = 0;
  // Each draw gives another number, 0.01, then 0.02 and so on. It has to be in place before the
  // page is made, because the recommended works draw their first seed in their constructor.
  Object.assign(app.deps, { random: () => ++random / 100 });
  const home = new HomeFeedState(app);
  closers.push(() => home.close());
  // Reading empties the log, so each call returns only what was requested since the last one.
  // Tests also call it just to forget earlier requests.
  const asked = () => phone.requests.splice(0).map(({ url }) => url.pathname + url.search);
  const shown = () => home.tabs.list.value.works.value?.map(({ imageId }) => imageId);
  return { app, home, phone, recovered, service, asked, shown };
}

test('all that the page shows is asked for at once', async () => {
  const { asked, home, service } = await openHome();
  // No answer ever arrives, so a request that waited for another one's reply would be missing from
  // the list below.
  service.answer = () => deferred<TestAnswer>().promise;
  void home.load();
  await new Promise((done) => setTimeout(done));
  expect(asked().toSorted()).toEqual([
    '/api/app/v1/home?lang=zh',
    '/api/catalog/tags?lang=zh',
    '/api/home/featured-tags?lang=zh',
    expect.stringMatching(/^\/api\/images\?lang=zh&sort=random&seed=\d+&limit=15$/),
    '/api/images?lang=zh&sort=time&seed=0&limit=12',
    '/api/tags/trending?limit=8&lang=zh',
  ]);
});

test('without a network all stays, with one question at most and a message', async () => {
  const { home, recovered, service, shown } = await openHome();
  await home.load();
  const before = { works: shown(), sets: home.highlights.sets.value, seed: home.tabs.recommended.seed.value };
  service.answer = () => ({ fault: 'socket' });
  await home.load();
  await home.tabs.recommended.reshuffle();
  expect(shown()).toEqual(before.works);
  expect([home.highlights.sets.value, home.tabs.recommended.seed.value]).toEqual([before.sets, before.seed]);
  expect(home.sections.reply.value?.notices).toHaveLength(1);
  // Several requests may report the same failure, so the set compares the wording and not how
  // often it was said.
  expect(new Set(said)).toEqual(new Set(['网络连接失败，请检查网络后重试。']));
  recovered.splice(0);
  service.answer = () => ({
    status: 403,
    json: { ok: false, code: 'consent_required', message: '请先同意。' },
  });
  // The parts of the page all fail with the same code at about the same time, and `askOnce` lets
  // them share one recovery.
  await home.load();
  expect(recovered).toHaveLength(1);
});

test('recommended works go on in another order when one ends, and rest when that has nothing new', async () => {
  const { asked, home, phone, service, shown } = await openHome(30);
  const { recommended } = home.tabs;
  await home.load();
  // The first page brings w0 to w14, and the list leaves out the first three.
  expect(shown()).toEqual(names('w', 12, 3));
  asked();
  await recommended.loadMore();
  expect(shown()).toEqual(names('w', 27, 3));
  // The first order ended at w29, so this call starts a new one. It brings w0 to w23, all held
  // already, and the list begins to rest; the next call therefore sends nothing.
  await recommended.loadMore();
  await recommended.loadMore();
  const seeds = asked().map((path) => /seed=(\d+)&limit=24(&cursor=15)?$/.exec(path)?.slice(1));
  expect(seeds).toEqual([
    [expect.anything(), '&cursor=15'],
    [expect.not.stringMatching(seeds[0]![0]!), undefined],
  ]);
  // The rest lasts 30 seconds, and at exactly that time the list may ask again.
  phone.advance(30_000);
  await recommended.loadMore();
  expect(asked()).toHaveLength(1);

  // An order whose next page fails has ended as well.
  await recommended.reshuffle();
  // Only requests with a cursor fail. The first call below ends the order without a message or a
  // rest; the second starts a new one, whose w0 to w23 add w15 to w23 to the twelve shown, which
  // makes 21.
  service.answer = (query) => (query.has('cursor') ? { status: 500, json: { ok: false } } : undefined);
  await recommended.loadMore();
  await recommended.loadMore();
  expect([shown(), said]).toEqual([names('w', 21, 3), []]);
});

test('the other tabs have one more page, and those one follows load anew after a change', async () => {
  const { app, asked, home, service, shown } = await openHome(60);
  await home.load();
  home.tabs.selectTab('latest');
  await home.tabs.latest.loadMore();
  // This second call adds nothing: the list stays at its first twelve works and one more page of
  // twelve.
  await home.tabs.latest.loadMore();
  expect(shown()).toEqual(names('w', 24));
  home.tabs.selectTab('following');
  await vi.waitFor(() => expect(shown()).toEqual(['f0', 'f1']));
  home.tabs.selectTab('recommended');
  service.followed.unshift('new');
  asked();
  await toggleFollow(app, followOf(app.api, 7));
  home.tabs.selectTab('following');
  await vi.waitFor(() => expect(shown()).toEqual(['new', 'f0', 'f1']));
  await home.load();
  expect(asked().filter((path) => path.includes('feed=following'))).toHaveLength(2);
  // "following" is still the selected tab, but a guest falls back to the recommended works.
  (app.isGuest as { value: boolean }).value = true;
  expect(home.tabs.effectiveFeedMode.value).toBe('recommended');
});

test('who wants no more announcements finds none behind the settings', async () => {
  const { home, service } = await openHome();
  await home.load();
  const works = home.tabs.recommended.seed.value;
  service.answer = () => ({ json: { items: [], notices: [] } });
  tellSettingsChanged();
  await vi.waitFor(() => expect(home.sections.reply.value?.notices).toEqual([]));
  // An unchanged seed shows that the settings refreshed the sections without putting the works in
  // another order.
  expect(home.tabs.recommended.seed.value).toBe(works);
});

test('a guest who signs in finds their own page', async () => {
  const { app, asked, home } = await openHome();
  await home.load();
  asked();
  // Only the step from guest to signed in has to load the page, so the value goes to true first.
  for (const isGuest of [true, false]) (app.isGuest as { value: boolean }).value = isGuest;
  await vi.waitFor(() => expect(asked()).toContain('/api/app/v1/home?lang=zh'));
});
