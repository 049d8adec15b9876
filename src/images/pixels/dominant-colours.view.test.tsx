/*
 * Checks how pixels are grouped, ranked and left out, first on handmade bytes and then on encoded
 * files.
 */
import { expect, test } from 'vitest';
import { decodeThumbnailColours, extractDominantColours } from './dominant-colours.ts';

/** So many pixels of each colour. */
const pixels = (...areas: readonly (readonly [count: number, ...rgba: number[]])[]) =>
  new Uint8ClampedArray(
    areas.flatMap(([count, ...rgba]) => Array.from({ length: count }, () => rgba).flat()),
  );

test('the most frequent colours are named, without those that look alike or are see-through', () => {
  const found = extractDominantColours(
    pixels(
      [3, 250, 0, 0, 255],
      // Two greys at a distance of 40, and two blues with the same upper four bits.
      [9, 100, 100, 100, 255],
      [8, 123, 123, 123, 255],
      [2, 0, 0, 240, 128],
      [2, 0, 0, 243, 128],
      [50, 0, 255, 0, 127],
    ),
  );
  // The 9 greys lead and drop the other 8, which lie only about 40 away. The blues share a group
  // of 4, ahead of 3 reds, and their mean 241.5 rounds up to F2. Green fails by its alpha of 127.
  expect(found).toEqual(['#646464', '#0000F2', '#FA0000']);
  // Steps of 50 exceed the least distance of 48, so only the cap leaves out the sixth.
  const many = pixels(...[0, 50, 100, 150, 200, 250].map((red) => [1, red, 0, 0, 255] as const));
  expect(extractDominantColours(many)).toHaveLength(5);
  expect(extractDominantColours(new Uint8ClampedArray())).toEqual([]);
});

test('a file of any form gives its colours, and one that is no picture none', async () => {
  // At a width of 64 this would be 640 high, so it takes the second decoding, squashed to 192.
  const canvas = new OffscreenCanvas(100, 1000);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = '#204060';
  pen.fillRect(0, 0, 100, 1000);
  expect(await decodeThumbnailColours(await canvas.convertToBlob())).toEqual(['#204060']);
  expect(await decodeThumbnailColours(new Blob(['no picture']))).toEqual([]);
});
