/*
 * Compares decoded photos and cut parts by their real pixels, in the browser. One test decodes the
 * same lines with and without a rotation note and expects nearly equal pixels. The other replaces
 * the global canvas class to imitate a memory limit, and checks the size and place of what was
 * cut.
 */
import { expect, test, vi } from 'vitest';
import { cropImage, decodeNear, readRgbaPixels } from './decode-pixels.ts';
import { heldUpright } from './test-photo.ts';

const size = { width: 1200, height: 800 };

async function photoOfLines(): Promise<Blob> {
  const canvas = new OffscreenCanvas(size.width, size.height);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = '#888';
  pen.fillRect(0, 0, size.width, size.height);
  pen.fillStyle = '#ccc';
  // Lines run upright in the upper half and level in the lower one, so blur in either direction
  // shows.
  for (let x = 0; x < size.width; x += 8) pen.fillRect(x, 0, 4, size.height / 2);
  for (let y = size.height / 2; y < size.height; y += 8) pen.fillRect(0, y, size.width, 4);
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 });
}

test.each([1200, 600])('a photo that was held upright is as sharp as any other, at %i px', async (side) => {
  const photo = await photoOfLines();
  const lying = readRgbaPixels(await decodeNear(photo, size, side));
  const upright = readRgbaPixels(await decodeNear(await heldUpright(photo), size, side));
  expect([upright.width, upright.height]).toEqual([lying.height, lying.width]);
  let difference = 0;
  for (let y = 0; y < lying.height; y++)
    for (let x = 0; x < lying.width; x++) {
      // Rotated clockwise, the pixel at column x, row y moves to row x, column height - 1 - y: of
      // 1200 × 800, the top left one lands in column 799.
      const turned = lying.height - 1 - y + x * upright.width;
      difference += Math.abs(lying.bytes[(x + y * lying.width) * 4]! - upright.bytes[turned * 4]!);
    }
  expect(difference / (lying.width * lying.height)).toBeLessThan(0.5);
});

/** An iPhone has no room for a larger canvas: nothing that is drawn there can be read. */
class SmallCanvas extends OffscreenCanvas {
  constructor(width: number, height: number) {
    super(...((width * height > 4096 * 4096 ? [0, 0] : [width, height]) as [number, number]));
  }
}

test('a part that an iPhone has no room for becomes smaller, another one keeps its size', async () => {
  const canvas = new OffscreenCanvas(6000, 4000);
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = '#f00';
  pen.fillRect(3000, 0, 3000, 4000);
  const photo = canvas.transferToImageBitmap();
  // Replaced only now, since the 6000 × 4000 source itself would exceed the limit.
  vi.stubGlobal('OffscreenCanvas', SmallCanvas);
  const cut = async (w: number, h: number) =>
    createImageBitmap(await cropImage(photo, { x: 0, y: 0, w, h }, 'image/png'));
  const [whole, part] = [await cut(6000, 4000), await cut(5000, 3000)];
  // 24,000,000 pixels are too many: the sides shrink by √(4096² / 24,000,000) ≈ 0.836 and are
  // rounded down. 15,000,000 still fit.
  expect([whole.width, whole.height, part.width, part.height]).toEqual([5016, 3344, 5000, 3000]);
  vi.unstubAllGlobals();
  const { bytes } = readRgbaPixels(whole);
  // Reads alpha, not red: the unpainted left half is transparent. The edge at 3000 moves to about
  // 2508, between both probes.
  const redAt = (x: number) => bytes[(2000 * whole.width + x) * 4 + 3];
  expect([redAt(2400), redAt(2600)]).toEqual([0, 255]);
});
