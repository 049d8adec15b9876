/*
 * Tests ImageViewerState against a simulated service: how one moves through the list, what happens
 * when works fail, vanish or are taken down, and which picture links are chosen. Each test opens a
 * viewer with openViewer and then changes `items` or `failures`, which the service reads at each
 * request, so an answer can differ from one request to the next. The viewer asks for nothing until
 * `load` is called, so a test prepares its answers before that.
 */
import { expect, test, vi } from 'vitest';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { worksOf } from '../work-store.ts';
import { ImageViewerState, type ViewedList } from './image-viewer-state.ts';
import type { ViewerQuality } from './viewed-work.ts';

// Vitest lifts this above the imports, so the modules under test already get the silent message
// function.
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: () => {} }));

/** The viewer over a service that has a list of works; `failures` say what it answers for some of them. */
async function openViewer(ids: string[], first: string, options: Omit<ViewedList, 'work'> = {}) {
  // Both are looked up by work id when a request comes in. A failure goes before everything else,
  // for reading and changing alike.
  const failures: Record<string, TestAnswer> = {};
  const items: Record<string, JsonObject> = {};
  const { app, phone, recovered } = await testApp(({ url, method }) => {
    // Reading has the id as the last part but one of the path; a change has it as the third part,
    // index 3 because the path begins with a slash.
    const id = url.pathname.split('/').at(method === 'GET' ? -2 : 3)!;
    if (failures[id]) return failures[id];
    if (method !== 'GET') return { json: { ok: true, is_favorite: false } };
    const place = ids.indexOf(id);
    if (place < 0) return { status: 404, json: { ok: false, message: '作品不存在。' } };
    // The neighbours follow from `ids` and are undefined at either end. What `items` holds comes
    // last, so it can replace them.
    return { json: { image_id: id, prev_id: ids[place - 1], next_id: ids[place + 1], ...items[id] } };
  });
  const onClose = vi.fn();
  const work = worksOf(app.api).ofId(first);
  const state = new ImageViewerState(
    app,
    { work, source: 'search', query: { tags: '7' }, ...options },
    onClose,
  );
  // Counts requests of any method whose path holds the id as a whole part.
  const asked = (id: string) => phone.requests.filter(({ url }) => url.pathname.includes(`/${id}/`)).length;
  const current = () => state.position.value.current;
  /** Goes on, and waits until there is an answer. */
  const turn = async (step: 1 | -1) => {
    // At an end of the list nothing turns; the present work already has its answer, so the wait is
    // over at once and its id comes back again.
    state.row.swipe.turn(step);
    await vi.waitFor(() => expect(current().reply.value || current().loadError.value).toBeTruthy());
    return current().work.imageId;
  };
  return { app, phone, recovered, state, onClose, failures, items, ids, asked, current, turn };
}

test('one goes through the list from which the work was opened; what was seen is not asked for again', async () => {
  const { phone, state, asked, turn } = await openViewer(['a', 'b', 'c'], 'b');
  await state.load();
  expect(Object.fromEntries(phone.requests[0]!.url.searchParams)).toEqual({
    tags: '7',
    context: 'search',
    lang: 'zh',
  });
  // Starting at b, the second step back and the last step forward meet the ends, so a and c appear
  // twice.
  expect([await turn(-1), await turn(-1), await turn(1), await turn(1), await turn(1)]).toEqual([
    'a',
    'a',
    'b',
    'c',
    'c',
  ]);
  // Loading b also asks for a and c, so turning to them later needs no further request.
  expect(['a', 'b', 'c'].map(asked)).toEqual([1, 1, 1]);
});

test('a neighbour that does not load can be tried again, and back leads to where one came from', async () => {
  const { state, failures, recovered, current, turn } = await openViewer(['a', 'b', 'c'], 'a');
  failures.b = { status: 500, json: { ok: false, message: '稍后再试。' } };
  await state.load();
  expect([await turn(1), current().loadError.value]).toEqual(['b', '稍后再试。']);
  await vi.waitFor(() => expect(recovered.map(({ status }) => status)).toEqual([500]));
  // b has no reply that names its neighbours. The way back comes from the origin, which is a with
  // step 1: the opposite step returns to a, and the next one leads to b again.
  expect([await turn(-1), current().loadError.value, await turn(1)]).toEqual(['a', '', 'b']);
  delete failures.b;
  // Once b has loaded, its own reply names c.
  await state.load();
  expect([current().loadError.value, await turn(1)]).toEqual(['', 'c']);
});

test('a work that has gone since says so, and is passed', async () => {
  const { state, items, recovered, current, turn } = await openViewer(['a', 'c'], 'a');
  // a names b, which is not in `ids`, so the service answers 404 for it.
  items.a = { next_id: 'b' };
  await state.load();
  // From here on a names c. The viewer learns this only by asking for a again, which it does when
  // b turns out to be missing.
  delete items.a;
  expect(await turn(1)).toBe('b');
  await vi.waitFor(() =>
    expect([state.idBeside(1), current().loadError.value]).toEqual(['c', '作品不存在。']),
  );
  // The empty `recovered` shows that a missing work is not passed on to the general error
  // handling.
  expect([await turn(1), await turn(-1), recovered]).toEqual(['c', 'a', []]);
});

test('a work that was taken down can leave the favourites; if that fails the viewer stays', async () => {
  const { state, items, failures, onClose } = await openViewer(['a', 'b'], 'a');
  items.a = { state: 'taken_down', can_unfavorite: true };
  await state.load();
  const { current } = state.position.value;
  // The service does name b as the next work, but beside a work that was taken down the viewer
  // offers nothing.
  expect([current.isTakenDown, current.canUnfavorite, state.idBeside(1)]).toEqual([true, true, '']);
  failures.a = { status: 500, json: { ok: false } };
  await state.unfavoriteTakenDown();
  expect(onClose).not.toHaveBeenCalled();
  delete failures.a;
  await state.unfavoriteTakenDown();
  expect(onClose).toHaveBeenCalledOnce();
});

const all = {
  original_url: '/o',
  high_url: '/h',
  display_url: '/d',
  thumb_url: '/t',
  media_sources: { low_view: '/l' },
};

// Each row gives the quality, whether data are saved, the image, and the links expected, the
// sharpest last. With "original" the high file comes first unless data are saved; if original_url
// is empty, both choices fall on "/h" and it is listed once. An empty or absent size falls back to
// a smaller one. The last row has an address that the hosts do not accept, so nothing is left.
test.each([
  ['original', false, all, ['/h', '/o']],
  ['original', true, all, ['/o']],
  ['original', false, { ...all, original_url: '' }, ['/h']],
  ['original', false, { ...all, original_url: '', high_url: '' }, ['/d']],
  ['high', true, all, ['/h']],
  ['high', false, { ...all, high_url: '' }, ['/d']],
  ['display', false, all, ['/d']],
  ['display', true, all, ['/l']],
  ['display', true, { ...all, media_sources: {} }, ['/d']],
  ['display', false, { thumb_url: '/t' }, ['/t']],
  ['display', false, { display_url: 'https://elsewhere.example/d' }, []],
] as [ViewerQuality, boolean, JsonObject, string[]][])(
  'in quality %s, saving data %s, of %j come %j',
  async (quality, isLowData, image, links) => {
    const { app, state, items } = await openViewer(['a'], 'a', { quality });
    // linksOf reads this value when it is called, so it can still be set after the viewer was
    // built.
    Object.assign(app.lowDataMode, { value: isLowData });
    items.a = { image };
    await state.load();
    expect(state.linksOf(state.position.value.current)).toEqual(links);
  },
);
