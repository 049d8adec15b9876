/*
 * Checks the geometry of collages by exact numbers: where cells lie, which picture a cell shows,
 * how a picture covers its cell and how much a layout is enlarged for a file. The tests share
 * three templates and one set of settings, and override just the values they are about.
 */
import { expect, test } from 'vitest';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { readEditorConfig } from '../session/editor-config.ts';
import {
  collageCellAt,
  collageImageIndexForCell,
  collageOutputScale,
  coverFitCellImage,
  layoutCollage,
} from './collage-layout.ts';
import { type CollageSettings, untouched } from './collage-settings.ts';

/**
 * Taken by position, so another order of the default templates breaks these tests. `never` fits
 * every parameter type.
 */
const [upright, grid, long] = readEditorConfig({}).templates as [never, never, never];
const settings: CollageSettings = {
  template: '',
  margin: 0,
  gap: 8,
  radius: 0,
  background: '#FFFFFF',
  size: 1080,
  cells: [0, 1],
  transforms: [],
};
const rows = (layout: ReturnType<typeof layoutCollage>) =>
  layout.cells.map(({ left, top, width, height }) => [left, top, width, height]);
const picture = (width: number, height: number): PictureSize => ({ width, height });

test('cells stand a full gap apart and a full margin from the edge', () => {
  // Each half is 540 high and gives up 4, half of the gap, at the shared edge: 536 remain, and the
  // second starts at 544.
  const two = layoutCollage(upright, settings, []);
  expect([two.width, two.height]).toEqual([810, 1080]);
  expect(rows(two)).toEqual([
    [0, 0, 810, 536],
    [0, 544, 810, 536],
  ]);
  const four = rows(layoutCollage(grid, { ...settings, margin: 20, gap: 10 }, []));
  expect([four[0], four[3]]).toEqual([
    [20, 20, 515, 515],
    [545, 545, 515, 515],
  ]);
  const narrow = rows(layoutCollage(grid, { ...settings, gap: 3000 }, []));
  expect(narrow.every(([, , width, height]) => width === 1 && height === 1)).toBe(true);
});

test('a long picture is as long as those in it, in their order', () => {
  const pictures = [picture(1000, 500), picture(500, 1000), picture(100, 100)];
  const stack = layoutCollage(long, settings, pictures);
  // The second picture starts at 540 + 8 and is 1080 * 1000 / 500 = 2160 long. No gap follows the
  // last one, hence 2708.
  expect([stack.height, rows(stack)]).toEqual([
    2708,
    [
      [0, 0, 1080, 540],
      [0, 548, 1080, 2160],
    ],
  ]);
  const sparse = { ...settings, cells: [2, -1, 0] };
  expect(layoutCollage(long, sparse, pictures).cells).toHaveLength(2);
  // A stack drops the empty cell, so its cell 1 shows picture 0. A grid keeps every cell in its
  // place.
  expect(collageImageIndexForCell(long, sparse, 1)).toBe(0);
  expect(collageImageIndexForCell(grid, sparse, 1)).toBe(-1);
  // Without pictures 5 - 8 + 5 = 2 would remain, so the minimum of two margins and one unit
  // applies.
  expect(layoutCollage(long, { ...settings, margin: 5 }, [])).toMatchObject({ width: 1080, height: 11 });
});

test('a point on an edge that two cells share belongs to the first', () => {
  const layout = layoutCollage(upright, { ...settings, gap: 0 }, []);
  expect([collageCellAt(layout, 400, 540), collageCellAt(layout, 400, 541)]).toEqual([0, 1]);
  expect(collageCellAt(layoutCollage(upright, settings, []), 400, 540)).toBe(-1);
});

test('a picture covers its cell, moved as far as its edges allow', () => {
  const cell = { left: 0, top: 0, width: 100, height: 100 };
  const place = (panX: number) => coverFitCellImage(cell, { ...untouched, panX }, picture(1000, 500));
  // The scale is 0.2, which leaves 100 units to spare. At pan 1 the product is -0, which toEqual
  // tells apart from 0; adding 0 removes the sign.
  expect([-1, 0, 1].map((pan) => place(pan).left + 0)).toEqual([-100, -50, 0]);
  expect(place(0)).toMatchObject({ top: 0, width: 200, height: 100 });
});

test.each([
  ['the size chosen', upright, { size: 1080 }, [picture(4000, 3000)], 1],
  ['the largest picture', grid, { size: 0 }, [picture(4000, 3000)], 4000 / 1080],
  ['what a file may have', grid, { size: 9000 }, [picture(10, 10)], 4096 / 1080],
  ['the longest side there is', long, { size: 2160, cells: [0] }, [picture(1080, 20_000)], 0.8192],
  [
    'the most pixels there are',
    long,
    { size: 4096, cells: [0] },
    [picture(1080, 4000)],
    4096 / Math.sqrt(1080 * 4000),
  ],
] as const)('a file is as large as %s', (_, template, change, pictures, scale) => {
  // The limit of 4096 binds grids but not stacks: with it, the stack 20,000 long would get 0.2048
  // instead of 16,384 / 20,000.
  expect(collageOutputScale(template, { ...settings, ...change }, pictures, 4096)).toBeCloseTo(scale, 9);
});
