/*
 * Checks how taps on tags turn into a selection, opened levels and the two tag lists of a query. A
 * small catalogue comes from the fake service of `testApp`, which can also fail or change its
 * reply between loads. The filter is made `ready` before the first tap, because `toggle` does
 * nothing without a tree.
 */
import { expect, test } from 'vitest';
import { testApp } from '../../test-app.ts';
import { TagFilterState } from './tag-filter-state.ts';

/**
 * Without a parent the tag is a root. A parent that isn't in the list, as in `tag(99, 98)`, makes
 * a broken chain.
 */
const tag = (tag_id: number, parent_tag_id?: number, more = {}) => ({ tag_id, parent_tag_id, ...more });

/** 1: one scene at a time. 2: a play, and any number of its characters. 3: like 2, but without a least depth. */
const tags = [
  tag(1, undefined, { sort_order: 2 }),
  tag(11, 1),
  tag(111, 11),
  tag(12, 1),
  tag(2, undefined, { sort_order: 1, select_mode: 'multi_leaf', leaf_min_depth: 2 }),
  tag(21, 2),
  tag(211, 21),
  tag(212, 21),
  tag(22, 2),
  tag(221, 22),
  tag(3, undefined, { select_mode: 'multi_leaf', leaf_min_depth: 0 }),
  tag(31, 3),
  tag(32, 3),
  tag(99, 98),
];

async function openFilter(tagIds?: readonly number[]) {
  const { app, phone } = await testApp(() => ({ json: tags }));
  const filter = new TagFilterState(app, tagIds);
  await filter.ready();
  return { filter, phone };
}

// Each row gives the taps, the selection after them, and the plain and character tags of the
// query. Play 21 is left out of the query when 211 and 212 both lie below it, but stays beside 212
// and 221, since 221 comes from play 22.
test.each([
  ['roots, broken chains and unknown tags change nothing', [1, 99, 77], [], [[], []]],
  ['of a scene and its parent only the last choice stands', [11, 111], [111], [[111], []]],
  ['the parent takes the place of the scene', [111, 11], [11], [[11], []]],
  ['characters stand side by side and say what play it is', [21, 211, 212], [21, 211, 212], [[], [211, 212]]],
  ['another play replaces the first, not its characters', [21, 211, 22], [211, 22], [[22], [211]]],
  ['a play that only one character is from still counts', [21, 212, 221], [21, 212, 221], [[21], [212, 221]]],
  ['without a least depth there is one choice', [31, 32], [32], [[32], []]],
  ['a second tap takes it back', [12, 31, 12], [31], [[31], []]],
])('%s', async (_, taps, selected, [plain, characters]) => {
  const { filter } = await openFilter();
  for (const id of taps) filter.toggle(id);
  // The selection keeps the order of the taps, whereas the query's lists are sorted by id.
  expect([...filter.selectedTagIds.value]).toEqual(selected);
  expect(filter.splitForQuery()).toEqual({ tags: plain, characterTags: characters });
});

test('a choice opens the levels below it, down to the deepest, and is counted once', async () => {
  const { filter } = await openFilter();
  for (const id of [21, 211, 221, 111]) filter.toggle(id);
  const paths = () => Object.fromEntries(filter.expandedPathByRoot.value);
  // Only a longer path replaces an earlier one: [22, 221] is no longer than [21, 211], so the
  // first stays open.
  expect(paths()).toEqual({ 1: [11, 111], 2: [21, 211] });
  expect(filter.mostSpecificTags.value.map(({ tagId }) => tagId)).toEqual([211, 221, 111]);
  expect([1, 2, 3].map((id) => filter.countUnderRoot(id))).toEqual([1, 2, 0]);
  filter.clearRoot(2);
  expect([paths(), filter.hasSelectionUnderRoot(2), filter.hasSelectionUnderRoot(1)]).toEqual([
    { 1: [11, 111] },
    false,
    true,
  ]);
});

test("a link's tags wait for the catalogue, which is asked for again until it comes and for newer tags", async () => {
  const { app, phone } = await testApp(() => ({ fault: 'socket' }));
  // Of these, 1 is a root and 77 is unknown, so both are dropped once the tree is there.
  const filter = new TagFilterState(app, [12, 1, 77, 211]);
  await filter.ready();
  expect([filter.loadError.value, filter.isAwaited]).toEqual([expect.stringContaining('网络'), true]);
  // Subtracted at the end, so that the requests of the failed load don't count.
  const { length } = phone.requests;
  phone.service = () => ({ json: tags });
  // Two calls at once share one load.
  await Promise.all([filter.ready(), filter.ready()]);
  expect([...filter.selectedTagIds.value]).toEqual([12, 211]);
  // The catalogue has 11, so nothing is requested; 13 is missing below and costs the second
  // request.
  await filter.ready(11);
  phone.service = () => ({ json: [...tags, tag(13, 1)] });
  await filter.ready(13);
  filter.toggle(13);
  // 13 takes the place of 12 in the same family, while 211 belongs to another and stays.
  expect([...filter.selectedTagIds.value, phone.requests.length - length]).toEqual([211, 13, 2]);
});
