import { drawPart, type PictureSize } from './draw-part.ts';
import { serveCalls } from './serve-calls.ts';

/**
 * A JPEG of the whole picture with that many pixels along its longer side; nothing when it has no more. Only a
 * JPEG brings its size along.
 */
async function shrink(file: Blob, jpeg: PictureSize | undefined, longerSide: number) {
  const isLighter = jpeg && 'ImageDecoder' in self;
  const picture = await (isLighter ? decodeNear(file, jpeg, longerSide) : createImageBitmap(file));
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

/**
 * A JPEG can be decoded at some eighths of its size, which takes half the memory and a third of the time. Browsers
 * have the decoder only where the connection is safe.
 */
async function decodeNear(
  file: Blob,
  { width, height }: PictureSize,
  longerSide: number,
): Promise<ImageBitmap> {
  const share = Math.ceil((8 * longerSide) / Math.max(width, height)) / 8;
  const decoder = new ImageDecoder({
    data: file.stream(),
    type: 'image/jpeg',
    desiredWidth: Math.ceil(width * share),
    desiredHeight: Math.ceil(height * share),
  });
  try {
    const { image } = await decoder.decode();
    // A frame that is drawn stays in the browser's memory for good. Without the size some browsers squash one that
    // was turned.
    const upright = { resizeWidth: image.displayWidth, resizeHeight: image.displayHeight };
    const picture = await createImageBitmap(image, upright);
    image.close();
    return picture;
  } finally {
    decoder.close();
  }
}

const functions = { shrink };
export type ShrinkFunctions = typeof functions;
serveCalls(functions);
