/*
 * Pins down the rounding and the copying of parts with small numbers.
 */
import { expect, test } from 'vitest';
import { copyRgbaRegion, fitLongSide, pixelRectText, roundHalfUp } from './pixel-rect.ts';

test('halves go up, and no side vanishes', () => {
  expect([2.5, 2.4999, -2.5, -2.6].map(roundHalfUp)).toEqual([3, 2, -2, -3]);
  expect(fitLongSide(4000, 3000, 900)).toEqual({ width: 900, height: 675, scale: 0.225 });
  expect(fitLongSide(800, 600, 900)).toEqual({ width: 800, height: 600, scale: 1 });
  // The short side would be 0.072 and round to 0, so it is raised to 1.
  expect(fitLongSide(100_000, 10, 720)).toMatchObject({ width: 720, height: 1 });
});

test('a part is copied row by row, and none reaches beyond the picture', () => {
  // Each channel holds its pixel's number, 0 to 5, so the first channel alone shows which pixels
  // were copied.
  const pixels = { width: 3, height: 2, bytes: new Uint8ClampedArray(24).map((_, index) => index >> 2) };
  const part = copyRgbaRegion(pixels, { x: 1, y: 0, w: 2, h: 2 });
  expect([...part.bytes].filter((_, index) => index % 4 === 0)).toEqual([1, 2, 4, 5]);
  // One part starts a row above the bytes, the other ends a row below them.
  for (const y of [-1, 1]) expect(() => copyRgbaRegion(pixels, { x: 0, y, w: 3, h: 2 })).toThrow(RangeError);
  expect(pixelRectText({ x: 3, y: 4, w: 10, h: 20 })).toBe('PixelRect(3, 4, 10, 20)');
});
