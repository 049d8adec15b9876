/*
 * Checks the grid's layout arithmetic on plain numbers, without a page: dealing tiles to columns,
 * counting columns, limiting ratios, and cutting the placed tiles into blocks.
 */
import { expect, test } from 'vitest';
import { assignMasonryColumns, blocksOf, columnsIn, placeTiles, tileRatio } from './masonry-columns.ts';

// With 1.009 the second column ends at 0.991, less than 0.01 above the first one's 1, so the third
// tile still goes left.
test.each([
  [[1, 1, 1], 2, [[0, 2], [1]]],
  [
    [1, 1.009, 1, 1],
    2,
    [
      [0, 2],
      [1, 3],
    ],
  ],
  [[1, 2, 1], 2, [[0], [1, 2]]],
  [[1, 1], 0, [[0, 1]]],
  [[], 2, [[], []]],
])('tiles of %j in %i columns', (ratios, columns, dealt) => {
  expect(assignMasonryColumns(ratios, columns)).toEqual(dealt);
});

test('a grid has its least columns, and more before a picture gets wider than 480 px', () => {
  // At 968 px, (968 + 8) / 488 is exactly 2; one more pixel rounds up to 3.
  const columns = [358, 968, 969, 1408, 1457].map((width) => columnsIn(width, 2));
  expect([...columns, columnsIn(358, 3)]).toEqual([2, 2, 3, 3, 4, 3]);
});

test('a tile has a height that can be tapped, whatever the service says', () => {
  expect([undefined, 0, -1, Number.NaN, 5, 0.1, 1.5].map(tileRatio)).toEqual([
    0.75, 0.75, 0.75, 0.75, 2.2, 0.5, 1.5,
  ]);
});

test('further tiles move none that are there, and blocks hold all their tiles', () => {
  const ratios = Array.from({ length: 60 }, (_, index) => tileRatio((index * 7) % 5));
  const places = placeTiles(ratios, 2, 360);
  expect(placeTiles(ratios.slice(0, 40), 2, 360)).toEqual(places.slice(0, 40));
  const blocks = blocksOf(places);
  expect(blocks.map(({ first }) => first)).toEqual([0, 12, 24, 36, 48]);
  for (const { top, height, places: tiles } of blocks) {
    for (const tile of tiles) {
      expect(tile.top).toBeGreaterThanOrEqual(top);
      // The height was found by subtracting the top, so adding it back may be off by a rounding
      // error.
      expect(tile.top + tile.height).toBeLessThanOrEqual(top + height + 0.001);
    }
  }
});
