/*
 * Drives a `ReferencePickerState` against a scripted service and checks which pictures it shows,
 * how it numbers the picks and what it sends to add them. `openPicker` answers for the tags and
 * for the queue itself, and leaves the pages of pictures and the adding to the test. It doesn't
 * load anything: a test calls `load` and then waits for its pictures, which come with a later
 * request. Snack messages gather in `said`, which is shared by the tests and emptied by
 * `openPicker`.
 */
import { expect, test, vi } from 'vitest';
import { deferred, type TestService } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { type ReferenceType, readPickerItem } from '../reference-queue.ts';
import { ReferencePickerState } from './reference-picker-state.ts';

const said: string[] = [];
// Hoisted above the imports, but `said` is touched only when a message is shown, and by then it
// exists.
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));

const picture = (image_id: string, in_queue = false) => ({ image_id, in_queue });
const tags = [
  { tag_id: 1, name: '景别' },
  { tag_id: 2, name: '近景', parent_tag_id: 1 },
];

interface PickerOptions {
  /** The ids of the pictures that are in the queue already. */
  readonly held?: ReadonlySet<string>;
  readonly type?: ReferenceType;
  /** The service sends the tags when this resolves. */
  readonly catalogue?: Promise<void>;
}

/**
 * `answer` replies to the requests for pages of pictures, and to the one that adds the picks to the queue.
 */
async function openPicker(
  answer: TestService,
  { held = new Set(), type = 'pose', catalogue = Promise.resolve() }: PickerOptions = {},
) {
  said.length = 0;
  const { app, opened } = await testApp(async (request) => {
    const { pathname } = request.url;
    if (pathname === '/api/catalog/tags') return catalogue.then(() => ({ json: tags }));
    if (/\/(picker|items)$/.test(pathname)) return answer(request);
    // Read from `held` on each request, so a test that adds to its set changes what the queue says
    // the next time.
    const items = [...held].map((id) => picture(id));
    return { json: { ok: true, queue: { queue_id: 3, name: '春天' }, items } };
  });
  let random = 0;
  const deps = {
    ...app.deps,
    random: () => {
      // No two calls give the same number. Equal seeds in two requests therefore mean that the
      // seed was kept, not drawn again.
      random += 0.1;
      return random;
    },
  };
  const state = new ReferencePickerState({ ...app, deps }, 3, 'search', type);
  const shown = () => state.list.value.items.value?.map(({ id }) => id);
  const pick = (id: string) => state.togglePick(state.list.value.items.value!.find((one) => one.id === id)!);
  const numbers = () => state.picks.ids.value.map((id) => [id, state.picks.numberOf(id).value]);
  return { state, shown, pick, numbers, opened };
}

test('another source shows nothing of the former, and the picks stay', async () => {
  const late = deferred<void>();
  const { state, shown, pick, numbers } = await openPicker(async ({ url }) => {
    const [source, cursor] = [url.searchParams.get('source'), url.searchParams.get('cursor')];
    if (cursor) await late.promise;
    if (source === 'works') return { status: 503, json: { ok: false, message: '忙' } };
    const items = [picture(`${source}${cursor ?? ''}`)];
    return { json: { ok: true, items, has_more: true, next_cursor: source === 'search' ? '2' : '' } };
  });
  await state.load();
  await vi.waitFor(() => expect(shown()).toEqual(['search']));
  pick('search');
  // Asks for the second page of the search, which is held until the favourites are there. Its
  // picture `search2` must not turn up among them.
  const more = state.list.value.loadMore();
  state.chooseSource('favorites');
  // Checked before any answer can come: the former pictures go at once, not when the new ones
  // arrive.
  expect(shown()).toBeUndefined();
  await vi.waitFor(() => expect(shown()).toEqual(['favorites']));
  late.resolve();
  await more;
  // `has_more` without a cursor is the end of the list.
  expect([shown(), state.list.value.hasMore.value, numbers()]).toEqual([
    ['favorites'],
    false,
    [['search', 1]],
  ]);
  state.chooseSource('works');
  await vi.waitFor(() => expect(state.list.value.loadError.value).toBe('忙'));
  // A failed first page leaves the source without pictures; it doesn't bring the favourites back.
  expect(shown()).toBeUndefined();
});

test('who changes the source before the tags are there sees that source', async () => {
  const catalogue = deferred<void>();
  const page: TestService = ({ url }) => ({
    json: { ok: true, items: [picture(url.searchParams.get('source')!)] },
  });
  const { state, shown } = await openPicker(page, { catalogue: catalogue.promise });
  await state.load();
  // This call is still waiting for the tags when the source changes. It is awaited further down,
  // so that the last check comes after it has ended.
  const search = state.showChosen();
  state.chooseSource('favorites');
  // The favourites arrive although the tags are still held back, so they don't wait for them.
  await vi.waitFor(() => expect(shown()).toEqual(['favorites']));
  catalogue.resolve();
  await search;
  expect(shown()).toEqual(['favorites']);
});

test('picks are numbered, as many as the queue still takes', async () => {
  const items = [picture('A'), picture('B'), picture('C'), picture('held', true)];
  const { state, shown, pick, numbers } = await openPicker(() => ({
    json: { ok: true, items, queue: { remaining: 2 } },
  }));
  await state.load();
  await vi.waitFor(() => expect(shown()).toHaveLength(4));
  // The held picture is passed over, A and B take the two places, and C finds none left. The four
  // taps bring one message in all.
  for (const id of ['held', 'A', 'B', 'C']) pick(id);
  expect([numbers(), state.room.value, said.length]).toEqual([
    [
      ['A', 1],
      ['B', 2],
    ],
    0,
    1,
  ]);
  // Taking A out frees a place: B moves up to 1, and C, refused before, becomes 2.
  pick('A');
  pick('C');
  expect(numbers()).toEqual([
    ['B', 1],
    ['C', 2],
  ]);
});

test('the filter counts once its panel has closed, and its own button mixes anew', async () => {
  const asked: URLSearchParams[] = [];
  const { state } = await openPicker(({ url }) => {
    asked.push(url.searchParams);
    return { json: { ok: true, items: [picture('A')] } };
  });
  await state.load();
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  state.drawer.openFilterPanel();
  state.filter.toggle(2);
  state.lighting.value = true;
  // Both changes are made by now, yet no request has gone out while the panel is open.
  expect(asked).toHaveLength(1);
  state.drawer.closeFilterPanel();
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  state.drawer.openFilterPanel();
  // Nothing in the filter has changed since the last request, but this way of closing asks again
  // all the same.
  state.closeFilter();
  await vi.waitFor(() => expect(asked).toHaveLength(3));
  const seeds = asked.map((query) => query.get('seed'));
  // The first two requests share a seed, so filtering keeps the random order; only `closeFilter`
  // draws a new one.
  expect([seeds[0] === seeds[1], seeds[1] === seeds[2]]).toEqual([true, false]);
  expect(Object.fromEntries(asked[1]!)).toMatchObject({
    source: 'search',
    sort: 'random',
    tags: '2',
    lighting: '1',
  });
});

test.each(['lighting', 'composition'] as const)(
  'pictures picked for %s come into the queue as that',
  async (type) => {
    const added: unknown[] = [];
    const { state, shown, pick } = await openPicker(
      ({ method, json }) => {
        if (method === 'POST') added.push(json);
        return { json: { ok: true, items: ['A', 'B'].map((id) => picture(id)) } };
      },
      { type },
    );
    await state.load();
    await vi.waitFor(() => expect(shown()).toHaveLength(2));
    // Picked against the order of the list, so that the request shows which of the two orders is
    // sent.
    for (const id of ['B', 'A']) pick(id);
    await state.confirmAdd();
    // The lengths must match too, so this also proves that a single request was made.
    expect(added).toMatchObject([{ image_ids: ['B', 'A'], reference_type: type }]);
  },
);

test('pictures that came in with a lost answer are no failure, and the queue shows them', async () => {
  const held = new Set<string>();
  let isLost = true;
  const { state, shown, pick, opened } = await openPicker(({ method, json }) => {
    if (method === 'GET') return { json: { ok: true, items: ['A', 'B', 'C'].map((id) => picture(id)) } };
    // C can't be added at all, and pictures already held are not counted a second time.
    const ids = (json as { image_ids: string[] }).image_ids.filter((id) => id !== 'C' && !held.has(id));
    for (const id of ids) held.add(id);
    // Comes after the pictures were put into `held`: the service has done the work, and only its
    // answer is lost.
    if (isLost) return { status: 502, json: { ok: false, message: '断了' } };
    return { json: { ok: true, added: ids.length, skipped: ['C'] } };
  });
  await state.load();
  await vi.waitFor(() => expect(shown()).toHaveLength(3));
  for (const id of ['C', 'A', 'B']) pick(id);
  await state.confirmAdd();
  // A and B are in the queue by now, but the picks stay and the page is not left, so that the user
  // can try again.
  expect([state.errorText.value, opened, state.picks.ids.value.length]).toEqual(['断了', [], 3]);
  isLost = false;
  // Two calls at once, like a double tap, may give only one message and open the queue once.
  await Promise.all([state.confirmAdd(), state.confirmAdd()]);
  // The last reply says `added` 0, because A and B came in with the lost one. The message still
  // has to count them as 2, with C as the one skipped.
  expect([said, opened]).toEqual([
    ['已加入 2 张；1 张已下架或不可用，已跳过。'],
    ['/mini-apps/reference-queues/3'],
  ]);
});

test('a picture that came in with a lost answer is shown as held, and further pages stay', async () => {
  const held = new Set<string>();
  const { state, shown, pick } = await openPicker(
    ({ method, url }) => {
      if (method === 'POST') {
        held.add('B');
        return { status: 502, json: { ok: false, message: '断了' } };
      }
      // The pages go on saying that B is not in the queue. The mark expected below can therefore
      // come only from the queue's own reply, which is made from `held`.
      if (url.searchParams.has('cursor')) return { json: { ok: true, items: [picture('B')] } };
      return { json: { ok: true, items: [picture('A')], has_more: true, next_cursor: '2' } };
    },
    { held },
  );
  await state.load();
  await vi.waitFor(() => expect(shown()).toEqual(['A']));
  await state.list.value.loadMore();
  pick('B');
  await state.confirmAdd();
  // B is on the second page, so a list that started over from the first page would show A alone.
  await vi.waitFor(() =>
    expect(state.list.value.items.value).toEqual([picture('A'), picture('B', true)].map(readPickerItem)),
  );
  expect(state.errorText.value).toBe('断了');
});
