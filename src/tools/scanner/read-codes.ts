import { decodeQRBatch } from 'qr/decode.js';
import type { RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { decodeText } from './decode-text.ts';

/** The texts of all codes in the picture, without empty ones. */
export async function readCodes({ width, height, bytes }: RgbaPixels): Promise<string[]> {
  const [found = []] = await decodeQRBatch([{ width, height, data: bytes }], {
    // Without it the reader makes room for far larger pictures, each time anew.
    maxSize: { width, height },
    textDecoder: decodeText,
  });
  // Whatever looked like a code and wasn't stands among them as an error.
  return found.filter((text) => typeof text === 'string' && text !== '') as string[];
}
