/*
 * Checks the arithmetic of the cut lines without any interface: where each mode puts them, which
 * pieces they give, and how far a line can be moved.
 */
import { expect, test } from 'vitest';
import { layOutSliceLines, moveSliceLine, type SliceSettings, slicePieces } from './slice-lines.ts';

/**
 * Cases spread this and change what they need. The count only matters in the `even` mode.
 */
const even: SliceSettings = { mode: 'even', count: 3, direction: 'auto' };

// For 1080×4320 a 3:4 slice is 1440 high, so the step is 1440 / 4320 = 1/3. For 3000×1000 it is
// 750 wide, a step of 0.25.
test.each<[string, SliceSettings, number, number, number[], number[]]>([
  ['a long one in 3:4', { ...even, mode: 'xhs' }, 1080, 4320, [1 / 3, 2 / 3], []],
  ['one of 3:4 stays whole', { ...even, mode: 'xhs' }, 1080, 1440, [], []],
  ['a wide one in 3:4', { ...even, mode: 'xhs' }, 3000, 1000, [], [0.25, 0.5, 0.75]],
  ['a wide one in even parts', even, 1500, 1000, [], [1 / 3, 2 / 3]],
  ['the same across', { ...even, count: 2, direction: 'h' }, 1500, 1000, [0.5], []],
  ['nine', { ...even, mode: 'grid9' }, 1000, 1000, [1 / 3, 2 / 3], [1 / 3, 2 / 3]],
])('%s', (_, settings, width, height, h, v) => {
  const lines = layOutSliceLines(settings, { width, height });
  // Lines made by adding up steps carry rounding errors, so exact equality would be too strict.
  expect(lines.h).toEqual(h.map((line) => expect.closeTo(line, 9)));
  expect(lines.v).toEqual(v.map((line) => expect.closeTo(line, 9)));
});

test('pieces come in reading order, and no line passes its neighbours', () => {
  expect(slicePieces({ h: [0.4], v: [0.5] })).toEqual([
    [0, 0, 0.5, 0.4],
    [0.5, 0, 1, 0.4],
    [0, 0.4, 0.5, 1],
    [0.5, 0.4, 1, 1],
  ]);
  // The neighbour at 0.5 less the smallest share of 0.02 stops the line at 0.48. The picture's
  // edges at 0 and 1 limit the outer lines in the same way.
  expect(moveSliceLine([0.3, 0.5], 0, 0.6)).toEqual([0.48, 0.5]);
  expect(moveSliceLine([0.3, 0.5], 1, 2)).toEqual([0.3, 0.98]);
  expect(moveSliceLine([0.3, 0.5], 0, -1)).toEqual([0.02, 0.5]);
});
