import { decodeQRBatch } from 'qr/decode.js';
import type { RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { decodeText } from './decode-text.ts';

/** The texts of all codes in the picture, without empty ones. */
export async function readCodes({ width, height, bytes }: RgbaPixels): Promise<string[]> {
  const [found = []] = await decodeQRBatch([{ width, height, data: bytes }], {
    // Without `maxSize` the reader allocates memory for far larger pictures each time.
    maxSize: { width, height },
    textDecoder: decodeText,
  });
  // Something that only looked like a code is in the list as an error.
  return found.filter((text) => typeof text === 'string' && text !== '') as string[];
}
