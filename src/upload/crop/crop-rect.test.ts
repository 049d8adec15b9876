/*
 * Runs `dragCropRect` on single drags and compares the whole resulting box: the least size, the
 * picture's edges, rounding, and the edges that a grip leaves alone.
 */
import { expect, test } from 'vitest';
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import { type CropGrip, dragCropRect } from './crop-rect.ts';

type Numbers = readonly [x: number, y: number, w: number, h: number];
const rect = ([x, y, w, h]: Numbers): PixelRect => ({ x, y, w, h });
const whole: Numbers = [0, 0, 1000, 800];

// A row holds its title, the box before, the grip, the drag, the box after and, unless it is 1000
// × 800, the picture's size. In the first row 5 % are 50 and 40 pixels, so the corner stops at
// 1000 − 50 = 950 and 800 − 40 = 760.
test.each<[string, Numbers, CropGrip, [number, number], Numbers, [number, number]?]>([
  ['a corner stops where 5 % are left', whole, 'nw', [5000, 5000], [950, 760, 50, 40]],
  ['and at 20 px of a small picture', [0, 0, 300, 200], 'se', [-999, -999], [0, 0, 20, 20], [300, 200]],
  ['a box ends at the edge of the picture', [100, 100, 400, 300], 'se', [900, 900], [100, 100, 900, 700]],
  ['and keeps its size there', [100, 100, 400, 300], 'move', [-500, 0], [0, 100, 400, 300]],
  ['on the other side too', [100, 100, 400, 300], 'move', [900, 0], [600, 100, 400, 300]],
  ['halves go up', [0, 0, 100, 100], 'move', [10.5, 0], [11, 0, 100, 100]],
  ['and never past the edge', whole, 'nw', [10.5, 0.5], [11, 1, 989, 799]],
  ['the other edges stay', [100, 100, 400, 300], 'ne', [50, 20], [100, 120, 450, 280]],
  ['a tiny picture has no smaller part', [0, 0, 12, 9], 'se', [-5, 3], [0, 0, 12, 9], [12, 9]],
  ['from either side', [0, 0, 12, 9], 'nw', [5, 5], [0, 0, 12, 9], [12, 9]],
])('%s', (_, from, grip, by, result, [width, height] = [1000, 800]) => {
  expect(dragCropRect(rect(from), grip, by, { width, height })).toEqual(rect(result));
});
