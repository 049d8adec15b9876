/*
 * Checks sizes for ordinary and long pictures against the same budget of limit × limit pixels.
 */
import { expect, test } from 'vitest';
import { limitSize } from './size-limit.ts';

test.each([
  ['a photo', [6000, 4000], 4096, [4096, 2731]],
  ['one that is small enough', [800, 600], 4096, [800, 600]],
  ['twice as long as wide', [3000, 6000], 4096, [2048, 4096]],
  ['a long screenshot', [1080, 15_000], 4096, [1080, 15_000]],
  ['the same for a card', [1080, 15_000], 2560, [686, 9540]],
  ['a panorama', [12_000, 3000], 4096, [8192, 2048]],
  ['what no WebP could hold', [400, 20_000], 4096, [327, 16_383]],
  ['a line', [1, 20_000], 4096, [1, 16_383]],
])('%s keeps what its limit has room for', (_, [width, height], limit, expected) => {
  const limited = limitSize({ width: width!, height: height! }, limit);
  expect([limited.width, limited.height]).toEqual(expected);
  // Rounding down keeps long ones within it too: 686 × 9540 is 6,544,440, just under 2560² =
  // 6,553,600.
  expect(limited.width * limited.height).toBeLessThanOrEqual(limit ** 2);
});
