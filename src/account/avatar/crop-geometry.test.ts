/*
 * Checks the crop arithmetic with plain numbers: fitting, zooming, the limits of dragging and the
 * cut square.
 */
import { expect, test } from 'vitest';
import {
  cropSquareToImagePixels,
  fitAvatarCropImage,
  keepUnderFrame,
  zoomAvatarCropTo,
} from './crop-geometry.ts';

const wide = { width: 1000, height: 500 };
const centre = { x: 150, y: 150 };

test('a fitted photo gives its middle square, at any size of the stage', () => {
  // At stage 300 the factor is 0.528 and x is -114, so left is (18 + 114) / 0.528 = 250.
  for (const stage of [280, 300, 320]) {
    expect(cropSquareToImagePixels(fitAvatarCropImage(wide, stage), wide, stage)).toEqual({
      left: 250,
      top: 0,
      side: 500,
    });
  }
  expect(cropSquareToImagePixels(fitAvatarCropImage(wide, 0), wide, 0)).toBeUndefined();
});

test.each([
  [3.5 * 1.2, 4],
  [0.9 / 1.2, 0.88],
  [2, 2],
])('a wish for scale %s gives %s, and what is at the centre stays there', (wanted, scale) => {
  const before = fitAvatarCropImage(wide, 300);
  const after = zoomAvatarCropTo(before, wanted, centre);
  expect(after.scale).toBe(scale);
  const under = (view: typeof before) => (centre.x - view.x) / view.scale;
  expect(under(after)).toBeCloseTo(under(before));
});

test('the photo cannot be pulled out from under the frame', () => {
  const zoomed = zoomAvatarCropTo(fitAvatarCropImage(wide, 300), 2, centre);
  const pulled = keepUnderFrame({ ...zoomed, x: 5000, y: -5000 }, wide, 300);
  // The frame reaches from 18 to 282. At scale 2 the photo is 600 high, so its lower edge stops at
  // 282.
  expect([pulled.x, pulled.y]).toEqual([18, 282 - 600]);
  expect(cropSquareToImagePixels(pulled, wide, 300)).toEqual({ left: 0, top: 280, side: 220 });
});

test('a tiny picture still gives a square of a whole pixel', () => {
  const dot = { width: 1, height: 3 };
  // The frame spans 264 / 1200 of a pixel here, which would round to a side of 0 without the lower
  // limit of 1.
  const zoomed = zoomAvatarCropTo(fitAvatarCropImage(dot, 300), 4, centre);
  expect(cropSquareToImagePixels(zoomed, dot, 300)).toEqual({ left: 0, top: 1, side: 1 });
});
