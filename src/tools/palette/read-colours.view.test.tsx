/*
 * Runs the colour reader in a browser with its real worker, on pictures made on the spot. The
 * tests cover the whole path from an encoded file to hex colours and a preview, as well as the
 * failure for a file that is no picture.
 */
import { expect, test } from 'vitest';
import { hexColorText } from '../../images/pixels/rgb.ts';
import { cornersOf, uprightPhoto } from '../../images/pixels/test-photo.ts';
import { readColours } from './read-colours.ts';

const read = async (picture: Blob) => {
  const { colours, preview } = await readColours(picture, new AbortController().signal);
  return { preview, colours: colours.map(hexColorText) };
};

test('a large photo gives its colours, and shows as it was taken', async () => {
  const { colours, preview } = await read(await uprightPhoto(4000, 3000));
  // Snaps each channel to 00 or FF, so small deviations don't matter: `#FE0312` becomes `#FF0000`.
  // Comparing as text works because digits sort before capital letters.
  const near = colours.map((colour) => colour.replace(/[0-9A-F]{2}/g, (two) => (two > '80' ? 'FF' : '00')));
  expect(new Set(near)).toEqual(new Set(['#FF0000', '#00FF00', '#0000FF', '#FFFFFF']));
  // Shown upright, the 4000 by 3000 photo is 3000 wide and 4000 high; with the longer side at 480,
  // the width is 3000 × 480 / 4000 = 360.
  expect(await cornersOf(preview)).toEqual({ width: 360, height: 480, corners: [2, 0, 3, 1] });
});

test('where two colours meet there is no third', async () => {
  const canvas = new OffscreenCanvas(300, 200);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = '#ff0000';
  pen.fillRect(0, 0, 300, 200);
  pen.fillStyle = '#0000ff';
  // Blue ends at column 100, which is 53.3 in a sample 160 wide, so smooth scaling would mix a
  // purple there. Red keeps two thirds and comes first.
  pen.fillRect(0, 0, 100, 200);
  expect((await read(await canvas.convertToBlob())).colours).toEqual(['#FF0000', '#0000FF']);
});

test('what is transparent adds no colour', async () => {
  // At 600 by 1 the sample's height would be 0.27, and the colour must be found even so.
  const canvas = new OffscreenCanvas(600, 1);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = '#12abff';
  pen.fillRect(0, 0, 300, 1);
  expect((await read(await canvas.convertToBlob())).colours).toEqual(['#12ABFF']);
  pen.clearRect(0, 0, 600, 1);
  expect((await read(await canvas.convertToBlob())).colours).toEqual([]);
});

test('other files fail', async () => {
  await expect(read(new Blob(['no picture'], { type: 'image/png' }))).rejects.toThrow();
});
