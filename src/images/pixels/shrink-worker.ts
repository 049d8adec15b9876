import { decodeNear } from './decode-pixels.ts';
import { drawPart } from './draw-part.ts';
import { jpegSize } from './jpeg-size.ts';
import { serveCalls } from './serve-calls.ts';

/** A JPEG of the whole picture with that many pixels along its longer side; nothing when it has no more. */
async function shrink(file: Blob, longerSide: number) {
  const jpeg = await jpegSize(file);
  const picture = await decodeNear(file, jpeg, longerSide);
  const { width, height } = picture;
  const scale = Math.min(1, longerSide / Math.max(width, height));
  try {
    // One that was decoded small already may have come out at exactly the size wanted.
    const whole = jpeg ?? picture;
    if (Math.max(whole.width, whole.height) <= longerSide) return undefined;
    const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
    const canvas = drawPart(picture, { left: 0, top: 0, width, height }, size);
    return await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 });
  } finally {
    picture.close();
  }
}

const functions = { shrink };
export type ShrinkFunctions = typeof functions;
serveCalls(functions);
