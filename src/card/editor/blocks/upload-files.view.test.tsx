/*
 * Checks with real canvas pictures that `uploadFilesOf` shrinks a JPEG to 2560 pixels wide and
 * hands on a WebP untouched.
 */
import { expect, test } from 'vitest';
import { uploadFilesOf } from './upload-files.ts';

test('a photo is sent smaller; what may let the card shine through is sent as it is', async () => {
  // Wider than the 2560 limit, so that the photo has to shrink.
  const canvas = new OffscreenCanvas(2700, 1500);
  canvas.getContext('2d')!.fillRect(0, 0, 100, 100);
  const pictures = await Promise.all(
    ['image/jpeg', 'image/webp'].map(async (type) => {
      const blob = await canvas.convertToBlob({ type });
      return { name: type, blob, readBytes: async () => new Uint8Array() };
    }),
  );
  const [photo, glassy] = await uploadFilesOf(pictures, 'images');
  expect((await createImageBitmap(photo.content as Blob)).width).toBe(2560);
  // `toBe` demands the very same blob, not an equal copy.
  expect(glassy!.content).toBe(pictures[1]!.blob);
});
