import { serveCalls } from '../../platform/serve-calls.ts';
import { decodeNear } from './decode-pixels.ts';
import { drawPart } from './draw-part.ts';
import { jpegSize, uprightSize } from './jpeg-size.ts';
import { limitSize, longerSideOf } from './size-limit.ts';

/** A JPEG of the whole picture, as large as the limit allows; `undefined` when the picture is small enough. */
async function shrink(file: Blob, limit: number) {
  const jpeg = await jpegSize(file);
  const picture = await decodeNear(file, jpeg, jpeg ? longerSideOf(limitSize(jpeg, limit)) : limit);
  const { width, height } = picture;
  try {
    const size = limitSize(uprightSize(jpeg ?? picture, picture), limit);
    if (size.scale === 1) return undefined;
    const canvas = drawPart(picture, { left: 0, top: 0, width, height }, size);
    return await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 });
  } finally {
    picture.close();
  }
}

const functions = { shrink };
export type ShrinkFunctions = typeof functions;
serveCalls(functions);
