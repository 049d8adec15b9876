/*
 * Runs previews, border search, cutting and file recognition on real encoded pictures, using the
 * browser's own decoders and canvas. The pictures are made in the tests, so the expected sizes
 * follow from how they were drawn.
 */
import { expect, test } from 'vitest';
import { readPictureSuffix } from '../../images/picture-kind.ts';
import { cornersOf, uprightPhoto } from '../../images/pixels/test-photo.ts';
import { cutPicture, findBlackBorder } from './cut-picture.ts';
import { makePreview } from './previews.ts';

const sizeOf = async (picture: Blob) => {
  const { width, height } = await createImageBitmap(picture);
  return [width, height];
};

test('small copies stand upright; a picture that is cut short has none', async () => {
  const photo = await uprightPhoto(1600, 1200);
  // The photo of 1600 × 1200 is turned, so its longer side becomes the height: 200, with 150
  // across.
  expect(await cornersOf(await makePreview(photo, 200))).toMatchObject({
    width: 150,
    height: 200,
    corners: [2, 0, 3, 1],
  });
  expect(await makePreview(await uprightPhoto(160, 120), 200)).toHaveProperty('size');
  // Only the last two bytes are missing, so the file still begins like a photo, and yet no preview
  // may come of it.
  await expect(makePreview(photo.slice(0, photo.size - 2, photo.type), 200)).rejects.toThrow();
  await expect(makePreview(new Blob(['no picture']), 200)).rejects.toThrow();
  // The failures don't stop the worker.
  expect(await sizeOf(await makePreview(photo, 1440))).toEqual([1080, 1440]);
});

/**
 * Black columns of 120 pixels stand left and right of noise that is 960 wide and as high as the
 * picture.
 */
async function photoInBlack(): Promise<Blob> {
  const canvas = new OffscreenCanvas(1200, 900);
  const pen = canvas.getContext('2d')!;
  pen.fillRect(0, 0, 1200, 900);
  // Noise makes the PNG larger than the JPEG.
  const noise = new ImageData(960, 900);
  // Colours range from 100 to 200, far above the limit for dark, and every fourth byte makes the
  // pixel opaque.
  for (let index = 0; index < noise.data.length; index++)
    noise.data[index] = index % 4 === 3 ? 255 : 100 + ((index * 7919) % 101);
  pen.putImageData(noise, 120, 0);
  return canvas.convertToBlob({ type: 'image/jpeg' });
}

test('dark borders are found and cut off, as a file that the service takes', async () => {
  const blob = await photoInBlack();
  const rect = await findBlackBorder(blob);
  // The search uses a copy 1000 wide, where the noise covers columns 100 to 899 and 99 to 900 are
  // kept. At a scale of 1.2 the start is 118.8, rounded down to 118, and the end 1081.2, rounded
  // up to 1082, hence 964.
  expect(rect).toEqual({ x: 118, y: 0, w: 964, h: 900 });
  const limits = { maxFileBytes: 0, imageSuffixes: ['jpg', 'png'] };
  const png = (await cutPicture({ name: 'a.JPG', blob }, rect!, limits))!;
  expect([png.name, png.blob.type, await sizeOf(png.blob)]).toEqual(['a.png', 'image/png', [964, 900]]);
  // One byte less than the PNG needs makes the encoder go on to JPEG.
  const jpeg = (await cutPicture({ name: 'a.JPG', blob }, rect!, {
    ...limits,
    maxFileBytes: png.blob.size - 1,
  }))!;
  expect([jpeg.name, jpeg.blob.type]).toEqual(['a.jpg', 'image/jpeg']);
  expect(await cutPicture({ name: 'a.JPG', blob }, rect!, { ...limits, maxFileBytes: 1 })).toBeUndefined();
  // About two black columns are left on each side, which is too little to cut again.
  expect(await findBlackBorder(png.blob)).toBeUndefined();
});

test('a file is what its first bytes say', async () => {
  const heic = new Blob([new Uint8Array(4), 'ftypheic', 'rest']);
  const files = [
    await uprightPhoto(20, 20),
    heic,
    new Blob(['II*\0rest']),
    new Blob(['plain text']),
    new Blob(),
  ];
  expect(await Promise.all(files.map(readPictureSuffix))).toEqual([
    'jpg',
    'heic',
    'tiff',
    undefined,
    undefined,
  ]);
});
