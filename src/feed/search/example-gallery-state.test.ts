/*
 * Drives `ExampleGalleryState` against a faked service and compares the image searches it sends
 * with the works, messages and flags it then shows. `openGallery` builds the state and the
 * service; a test changes the answers, calls the gallery and reads `searches()`. Timers are faked
 * before each test, so waiting for a pause in the typing happens only when a test advances the
 * clock. Snack messages are collected in `said`, which is emptied after each test.
 */
import type { Signal } from '@preact/signals';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deleteWork } from '../../artwork/delete-work.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { SearchBarState } from '../../state/search-bar-state.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { anyRegion } from '../tag-filter/region-choice.ts';
import { ExampleGalleryState } from './example-gallery-state.ts';
import { readGalleryLink } from './gallery-link.ts';

/**
 * `vi.mock` is moved above the imports, and `vi.hoisted` moves the array up with it, so that it
 * exists when the mocked module is loaded.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  said.length = 0;
});

const missed = '没有找到匹配的 Tag，请换个关键词。';

/** Scenes, of which one can be chosen, and characters, of which many can. */
const tags = [
  { tag_id: 1, name: '场景' },
  { tag_id: 11, parent_tag_id: 1, name: '海边' },
  { tag_id: 12, parent_tag_id: 1, name: '森林' },
  { tag_id: 2, name: '角色', select_mode: 'multi_leaf', leaf_min_depth: 1 },
  { tag_id: 21, parent_tag_id: 2, name: '精卫' },
  { tag_id: 22, parent_tag_id: 2, name: '白泽' },
];

/**
 * Undefined lets the request through to the usual answers in `openGallery`.
 */
type Answer = TestAnswer | Promise<TestAnswer> | undefined;

/** The gallery over a service that knows those tags; a test changes single answers. */
async function openGallery(
  link: string,
  answerFirst: (path: string, url: URL) => Answer = () => undefined,
  bar = new SearchBarState(''),
) {
  // Read anew at each request, so a test can replace `answer` or `page` midway and change just the
  // replies that follow.
  const service = {
    answer: answerFirst,
    /** The reply to an image search. */
    page: { items: [{ image_id: 'a' }, { image_id: 'b' }], total: 2 } as JsonObject,
  };
  const { app, phone, opened } = await testApp(({ url }) => {
    const own = service.answer(url.pathname, url);
    if (own) return own;
    if (url.pathname === '/api/catalog/tags') return { json: tags };
    // The same four tags whatever is chosen. 77 is not among the known tags, so the gallery must
    // never offer it.
    if (url.pathname === '/api/tags/related')
      return { json: { ok: true, items: [12, 21, 22, 77].map((tag_id) => ({ tag_id })) } };
    // Matches by part of the name, and the first match is the best: '白' gives tag 22. If nothing
    // matches, the list is empty and there is no best tag.
    if (url.pathname === '/api/app/v1/search/keywords') {
      const matched = tags.filter(({ name }) => name.includes(url.searchParams.get('q')!));
      return { json: { ok: true, matched, best_tag_id: matched[0]?.tag_id } };
    }
    // Answers every other path with the page, not just the image search.
    return { json: { ok: true, ...service.page } };
  });
  const isGuest = app.isGuest as Signal<boolean>;
  // Stands for a login that succeeds at once and ends the guest state. A test can make a single
  // call fail.
  const openGuestLogin = vi.fn(async () => {
    isGuest.value = false;
    return true;
  });
  const query = new URLSearchParams(link);
  const gallery = new ExampleGalleryState({ ...app, openGuestLogin }, bar, readGalleryLink(query));
  /** The queries of all image searches, in order. */
  const searches = () =>
    phone.requests
      .filter(({ url }) => url.pathname === '/api/images')
      .map(({ url }) => {
        // Left out so that the tests compare only sorting and filters. The test about mixing reads
        // the seed from the raw requests.
        const { lang, limit, seed, ...rest } = Object.fromEntries(url.searchParams);
        return rest;
      });
  return { app, gallery, bar, phone, opened, service, searches, isGuest, openGuestLogin };
}

// In the second row only 11 survives: x is no number, 77 is unknown, and 1 is the parent of the
// scenes. In the third, the unknown sort falls back to random, and 21 goes into `character_tags`
// because it is a character. In the fourth, the keyword becomes tag 12 beside the tag from the
// link.
test.each([
  ['', { sort: 'random' }],
  ['tags=11,x,1,77&sort=time', { sort: 'time', tags: '11' }],
  ['tag=21&sort=best', { sort: 'random', character_tags: '21' }],
  ['q=%20森林&tags=21', { sort: 'random', tags: '12', character_tags: '21' }],
  ['q=没有', { sort: 'random' }],
])('a link with "%s" loads the works once', async (link, search) => {
  const { gallery, searches } = await openGallery(link);
  await gallery.load();
  // The list has a single entry, so even a link with a keyword searches for images once, after the
  // word has been resolved.
  expect(searches()).toEqual([search]);
  expect(gallery.works.value).toHaveLength(2);
  expect([gallery.missedText.value, said]).toEqual([link.includes('没有') ? missed : '', []]);
});

test('that nothing matches is said until the next search', async () => {
  const { gallery, searches } = await openGallery('');
  await gallery.load();
  await gallery.submitKeyword('没有');
  // Loading the same list again must not remove the message; only the next submitted word does.
  await gallery.load();
  expect(gallery.missedText.value).toBe(missed);
  await gallery.submitKeyword('森林');
  expect([gallery.missedText.value, searches().at(-1)]).toEqual(['', { sort: 'random', tags: '12' }]);
});

// The last two columns are whether a city is missing and how many nearby searches are sent in all.
// Where it is missing, catching up searches a second time.
test.each([
  ['without a city', { json: { ok: true, city: null } }, true, 2],
  ['with one', { json: { ok: true, city: { code: '330100', name: '杭州' } } }, false, 1],
  ['without a profile', { status: 403, json: { ok: false, code: 'profile_required' } }, true, 2],
])('whoever looks for works nearby %s hears whether that is missing', async (_, answer, lacksCity, loads) => {
  const { gallery, service, searches } = await openGallery('', (path) =>
    path === '/api/places/default-city' ? answer : undefined,
  );
  // Nothing is found in any row, so the differing results come from the answer about the city
  // alone.
  service.page = { items: [], total: 0 };
  await gallery.load();
  expect(gallery.lacksCity.value).toBe(false);
  await gallery.changeRegion({ ...anyRegion, scope: 'city' });
  expect(gallery.lacksCity.value).toBe(lacksCity);
  // Back from the settings, where one may have been chosen.
  await gallery.catchUp();
  expect(searches().filter(({ region }) => region === 'city')).toHaveLength(loads);
});

test('a keyword that got no answer is a failure, and is asked for again with the works', async () => {
  // Every request fails, the one for the keyword included.
  const { gallery, service, searches } = await openGallery('q=海边', () => ({ fault: 'socket' }));
  await gallery.load();
  // The works stay undefined rather than empty, and the failure belongs to the page, so no snack
  // message appears.
  expect([gallery.items.value, gallery.loadError.value, said]).toEqual([
    undefined,
    expect.stringContaining('网络'),
    [],
  ]);
  service.answer = () => undefined;
  await gallery.catchUp();
  expect(searches().at(-1)).toEqual({ sort: 'random', tags: '11' });
  // Chosen once, not taken back by the next load.
  await gallery.load();
  expect(searches().at(-1)).toEqual({ sort: 'random', tags: '11' });
});

test('what is chosen in quick succession ends in the last choice, and a failed one keeps what is shown', async () => {
  const { gallery, service, searches } = await openGallery('');
  await gallery.load();
  const slow = deferred<TestAnswer>();
  service.answer = (_, url) => (url.searchParams.get('tags') === '11' ? slow.promise : undefined);
  // Not awaited, as its answer is held back until the second choice has been answered.
  const first = gallery.applyTagSelection(11);
  service.page = { items: [{ image_id: 'c' }] };
  await gallery.applyTagSelection(12);
  // The reply to the first choice comes last and must not replace 'c'.
  slow.resolve({ json: { ok: true, items: [{ image_id: 'late' }] } });
  await first;
  const ids = () => gallery.works.value?.map(({ imageId }) => imageId);
  expect([ids(), gallery.loading.value]).toEqual([['c'], '']);

  service.answer = () => ({ fault: 'socket' });
  await gallery.changeLighting(true);
  expect([ids(), said.length]).toEqual([['c'], 1]);
  service.answer = () => undefined;
  // The failed choice is kept: catching up searches with the lighting filter and tag 12 together.
  await gallery.catchUp();
  await gallery.catchUp();
  expect(searches().slice(-2)).toEqual([
    { sort: 'random', tags: '12', lighting: '1' },
    { sort: 'random', tags: '12', lighting: '1' },
  ]);
  await gallery.resetFilters();
  expect(searches().at(-1)).toEqual({ sort: 'random' });
});

test('"随机" mixes anew, and a further page continues the list that is shown', async () => {
  const { gallery, service, phone } = await openGallery('');
  let random = 0.1;
  // Grows with every call, so that two seeds can't be equal by chance.
  phone.deps.random = () => (random += 0.1);
  service.page = { items: [{ image_id: 'a' }], next_cursor: '2', has_more: true, total: 9 };
  await gallery.load();
  await gallery.changeSort('random');
  const seeds = phone.requests
    .filter(({ url }) => url.pathname === '/api/images')
    .map(({ url }) => url.searchParams.get('seed'));
  // Choosing the sort that is already set still draws a new seed.
  expect(new Set(seeds).size).toBe(2);
  service.page = { items: [], next_cursor: '3', has_more: true };
  await gallery.loadMore();
  // The further page carries the seed of the second list; another one would mix the works
  // differently from those shown.
  expect(phone.requests.at(-1)!.url.searchParams.get('seed')).toBe(seeds[1]);
  // An empty page ends the list even though the reply promises more, and the total stays 9 because
  // this reply has none.
  expect([gallery.hasMore.value, gallery.total.value, gallery.works.value!.length]).toEqual([false, 9, 1]);
});

test('a work that its owner deletes is gone from the number of works too', async () => {
  const { gallery, app, service } = await openGallery('');
  await gallery.load();
  service.page = { items: [{ image_id: 'b' }], total: 1 };
  // Gets the service and the work but not the gallery, which has to notice the deletion by itself.
  await deleteWork(app.api, gallery.works.value![0]!);
  await vi.waitFor(() => expect([gallery.total.value, gallery.works.value?.length]).toEqual([1, 1]));
});

test('related tags leave out what is chosen or shut out by a choice', async () => {
  const { gallery } = await openGallery('');
  await gallery.load();
  const offered = () => gallery.related.visibleRelatedTags.value.map(({ tagId }) => tagId);
  expect(offered()).toEqual([]);
  await gallery.applyTagSelection(21);
  // Of 12, 21, 22 and 77, the chosen 21 and the unknown 77 drop out.
  await vi.waitFor(() => expect(offered()).toEqual([12, 22]));
  await gallery.applyTagSelection(11);
  // Only one scene can be chosen, so 11 shuts out 12. Many characters can be, so 22 stays beside
  // 21.
  await vi.waitFor(() => expect(offered()).toEqual([22]));
});

test('suggestions follow the typing at its pauses; a chosen one stands in the field', async () => {
  const { gallery, bar, phone, searches } = await openGallery('');
  await gallery.load();
  // The steps of 200 ms are shorter than the pause that is waited for, so each new text puts off
  // the request. It goes out only after the further 50 ms, with the last text.
  for (const text of ['海', '海 ', '白泽']) {
    bar.type(text);
    await vi.advanceTimersByTimeAsync(200);
  }
  await vi.advanceTimersByTimeAsync(50);
  const asked = phone.requests.filter(({ url }) => url.pathname.endsWith('keywords'));
  expect(asked.map(({ url }) => url.searchParams.get('q'))).toEqual(['白泽']);
  const [match] = gallery.suggestions.found.value!;
  // Starts another wait for suggestions. The choice that follows must cancel it, or the list would
  // open again within the 1000 ms below.
  bar.type('白');
  await gallery.selectSuggestion(match!);
  await vi.advanceTimersByTimeAsync(1000);
  expect([bar.text.value, gallery.suggestions.found.value]).toEqual(['白泽', undefined]);
  expect(searches().at(-1)).toEqual({ sort: 'random', character_tags: '22' });
});

// The columns are the submitted word, what the field holds while the search runs, and what is left
// afterwards. A word that became a tag is cleared, unless the field has changed since.
test.each([
  ['that has become a tag', '精卫', '精卫', ''],
  ['that found nothing', '没有', '没有', '没有'],
  ['after which something else was typed', '精卫', '白', '白'],
])(
  'a submitted word %s: the field then holds what is still to be dealt with',
  async (_, word, typed, left) => {
    const { gallery, bar } = await openGallery('');
    await gallery.load();
    bar.type(word);
    // Not awaited yet, so that the text can change before the answer is dealt with.
    const searching = gallery.submitKeyword(word);
    bar.text.value = typed;
    await searching;
    expect(bar.text.value).toBe(left);
  },
);

test('what is typed while the screen still loads is searched for', async () => {
  const bar = new SearchBarState('');
  bar.type('森林');
  bar.submit('森林');
  const submitted = await openGallery('q=海边', undefined, bar);
  await submitted.gallery.load();
  // The word submitted in the bar wins over the keyword in the link: tag 12 is searched for, not
  // 11, and just once.
  expect(submitted.searches()).toEqual([{ sort: 'random', tags: '12' }]);

  const typed = new SearchBarState('');
  typed.type('海');
  const { gallery } = await openGallery('', undefined, typed);
  // Text that was typed but not submitted brings suggestions after the usual pause, here without
  // the works being loaded.
  await vi.advanceTimersByTimeAsync(250);
  expect(gallery.suggestions.found.value).toMatchObject([{ name: '海边' }]);
});

test('a guest meets the limits, signs in with the tap on a work, and sees it then', async () => {
  const { gallery, isGuest, opened, service, searches, openGuestLogin } = await openGallery('sort=likes');
  isGuest.value = true;
  expect(gallery.canSort.value).toBe(false);
  const limits = { detail: true, more: true, sort: true };
  service.page = { ...service.page, total: 30, guest_search_limits: limits };
  await gallery.load();
  const seen = () => [gallery.canSort.value, gallery.endsForGuests.value, gallery.sort.value];
  // A guest gets the random order although the link asks for likes, and the list ends early.
  expect(seen()).toEqual([false, true, 'random']);

  // The first login is turned down, so the tap opens nothing.
  openGuestLogin.mockResolvedValueOnce(false);
  await gallery.openResult(1);
  expect(opened).toEqual([]);
  service.page = { items: [{ image_id: 'a' }, { image_id: 'b' }, { image_id: 'c' }], total: 30 };
  await gallery.openResult(1);
  await vi.waitFor(() => expect(gallery.works.value).toHaveLength(3));
  // Index 1 is work 'b'. The sort from the link was kept and applies after the sign-in, and one
  // search as a guest plus one as a user make two.
  expect([opened, seen(), searches().length]).toEqual([['web /artwork/b'], [true, false, 'likes'], 2]);
});

test('a keyword that is answered late takes back no tag chosen meanwhile', async () => {
  const slow = deferred<TestAnswer>();
  const { gallery } = await openGallery('', (path) =>
    path.endsWith('/keywords') ? slow.promise : undefined,
  );
  await gallery.load();
  const searching = gallery.submitKeyword('精卫');
  await gallery.applyTagSelection(21);
  // The word resolves to tag 21, which was chosen by hand in the meantime. Toggling it here would
  // take it away again.
  slow.resolve({ json: { ok: true, matched: [], best_tag_id: 21 } });
  await searching;
  expect([...gallery.filter.selectedTagIds.value]).toEqual([21]);
});
