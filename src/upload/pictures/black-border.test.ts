/*
 * Paints edges onto grey pictures and checks which rect findBlackBorderRect keeps, first with the
 * copy as large as the picture and then with a picture ten times larger.
 */
import { expect, test } from 'vitest';
import { findBlackBorderRect } from './black-border.ts';

/** A grey picture of 100 × 80 with dark borders of the given widths. */
function framed({ left = 0, top = 0, right = 0, bottom = 0 }, border = [10, 10, 10]) {
  const [width, height] = [100, 80];
  const bytes = new Uint8ClampedArray(width * height * 4).fill(128);
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++)
      if (x < left || x >= width - right || y < top || y >= height - bottom)
        bytes.set(border, (x + y * width) * 4);
  return { width, height, bytes };
}

// In the first case columns 10 to 94 are grey, and one more on each side makes 9 to 95, which is
// 87 wide. The blue of 28 just misses the limit, as each channel must be below 28. In the last
// case 22 of 100 columns would stay, less than a quarter.
test.each([
  ['one pixel of each border stays', framed({ left: 10, top: 20, right: 5 }), { x: 9, y: 19, w: 87, h: 61 }],
  ['two pixels are no gain', framed({ left: 2, top: 2 }), undefined],
  ['dark blue is no border', framed({ left: 20 }, [0, 0, 28]), undefined],
  ['dark all over', framed({ left: 100 }), undefined],
  ['hardly anything left', framed({ left: 50, right: 30 }), undefined],
])('%s', (_, pixels, rect) => {
  expect(findBlackBorderRect(pixels, 100, 80)).toEqual(rect);
});

// Rows 19 to 79 stay in the copy; times ten, they start at 190 and end at 800.
test('what was found in a small copy holds for the whole picture', () => {
  expect(findBlackBorderRect(framed({ top: 20 }), 1000, 800)).toEqual({ x: 0, y: 190, w: 1000, h: 610 });
});
