/*
 * Tests how taps change the chosen ids and the open levels, and what is read from them: missing
 * families, the visible tags and the ids to save. The tests share one tree, which the selection
 * gets anew with each call that needs it.
 */
import { expect, test } from 'vitest';
import { TagSelection } from './tag-selection.ts';
import { testTags, testTree } from './test-tags.ts';

const tree = testTree();

// The columns are title, taps in order, ids that remain, and the open path for each root id.
test.each([
  ['roots and unknown tags change nothing', [1, 77], [], {}],
  [
    'of a scene and its parent the last choice stands, and its level is open',
    [11, 111],
    [111],
    { 1: [11, 111] },
  ],
  ['taken back, a scene leaves its neighbours in sight', [111, 111], [], { 1: [11] }],
  ['a scene of the first level leaves nothing open', [12, 12], [], { 1: [] }],
  ['characters stand side by side', [211, 221], [211, 221], { 2: [22, 221] }],
  ['without its play its characters go too', [21, 211, 221, 21], [221], { 2: [22, 221] }],
  ['the last character closes the family', [211, 211], [], {}],
])('%s', (_, taps, ids, paths) => {
  const selection = new TagSelection();
  for (const id of taps) selection.toggle(tree, id);
  expect([...selection.ids.value]).toEqual(ids);
  // Object keys are strings, so the numeric root ids of the map match those written in the table.
  expect(Object.fromEntries(selection.openPaths.value)).toEqual(paths);
});

test('a required family wants one of its last tags, or exactly one of its first', () => {
  const selection = new TagSelection([11]);
  const missing = (mode?: string) => selection.missingRequiredRoots(tree, mode ? () => mode : undefined);
  // 11 has scenes below it, so it is no last tag and the family is missing; with 'exactly_one' a
  // single tag of the first level will do.
  expect([missing(), missing('exactly_one')]).toEqual([['场景'], []]);
  selection.replace(tree, [11, 111, 77]);
  expect([missing(), missing('exactly_one'), selection.savableTagIds(tree)]).toEqual([[], [], [11, 111]]);
  selection.replace(tree, [11, 12]);
  // Here the modes disagree the other way round: 12 is a last tag, but 11 and 12 are two of the
  // first level.
  expect([missing(), missing('exactly_one')]).toEqual([[], ['场景']]);
});

test('the strip names the most specific tags in the order of their families', () => {
  const names = (ids: number[]) => new TagSelection(ids).visibleTags(tree).map((tag) => tag.displayName);
  // The order given does not matter. 21 gives way to its character 211, the root 2 is still named,
  // and 77, which the tree does not know, is left out.
  expect(names([111, 77, 21, 211, 2])).toEqual(['孙悟空', '角色', '海边']);
  expect(names([21])).toEqual(['西游记']);
});

// The columns are title, ids shown at first, taps, ids the work has now, and ids to save. Changes
// made here are laid over the present ones: 212 was added here and 221 elsewhere, so both join
// 211. In the scene family one choice stands, so 112 from here replaces 12.
test.each([
  [
    'nothing was changed here: what was changed elsewhere stays',
    [111, 211],
    [],
    [12, 211, 212],
    [12, 211, 212],
  ],
  ['both have added a character', [211], [212], [211, 221], [211, 212, 221]],
  ['both have chosen another scene: the user sees this one', [111], [112], [12], [112]],
  ['taken back here, untouched elsewhere', [111, 211], [211], [111, 211], [111]],
])('saving a work: %s', (_, shown, taps, now, saved) => {
  const selection = new TagSelection(shown);
  for (const id of taps) selection.toggle(tree, id);
  expect(selection.savableTagIds(tree, shown, now)).toEqual(saved);
});

test('a tap changes the mark of its tag alone', () => {
  const many = testTree([...testTags, { tag_id: 213, parent_tag_id: 21 }]);
  const selection = new TagSelection([212]);
  const drawn: number[] = [];
  for (const { tagId } of many.childrenOf(21)) selection.isSelected(tagId).subscribe(() => drawn.push(tagId));
  // Subscribing calls back at once with the present value, so those first calls are cleared before
  // the tap.
  drawn.length = 0;
  selection.toggle(many, 211);
  expect(drawn).toEqual([211]);
});
