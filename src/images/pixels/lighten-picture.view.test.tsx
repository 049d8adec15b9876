/*
 * Sends whole files through the worker and checks size, rotation and which files come back
 * untouched.
 */
import { expect, test } from 'vitest';
import { lightenPicture } from './lighten-picture.ts';
import { cornersOf, uprightPhoto } from './test-photo.ts';

const { signal } = new AbortController();

test('an original comes with 4096 pixels along its longer side, turned as it was taken', async () => {
  const photo = await uprightPhoto(4800, 2400);
  const leaving = new AbortController();
  // Both calls overlap: giving up the first must reject it with its own reason and not spoil the
  // second.
  const left = lightenPicture(photo, leaving.signal);
  const wanted = lightenPicture(photo, signal);
  leaving.abort('left');
  await expect(left).rejects.toBe('left');
  expect(await cornersOf(await wanted)).toEqual({
    width: 2048,
    height: 4096,
    corners: [2, 0, 3, 1],
  });
});

test('so does one that is no JPEG; what is small enough or cannot be read stays as it is', async () => {
  const canvas = new OffscreenCanvas(5000, 2500);
  canvas.getContext('2d');
  const png = await canvas.convertToBlob();
  expect(await cornersOf(await lightenPicture(png, signal))).toMatchObject({
    width: 4096,
    height: 2048,
  });
  // Stored 12,000 × 1080 has as many pixels as a square of 3600. A limit of 2560 scales it by
  // 0.711, while 4096 leaves it alone, as the loop below expects.
  const screenshot = await uprightPhoto(12_000, 1080);
  expect(await cornersOf(await lightenPicture(screenshot, signal, 2560))).toMatchObject({
    width: 768,
    height: 8533,
  });
  for (const file of [await uprightPhoto(400, 300), screenshot, new Blob(['no picture'])]) {
    expect(await lightenPicture(file, signal)).toBe(file);
  }
});
