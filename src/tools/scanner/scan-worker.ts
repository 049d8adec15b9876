import { decodeImage } from '../../images/pixels/decode-pixels.ts';
import { drawPart, type PictureSize } from '../../images/pixels/draw-part.ts';
import { fitLongSide, type RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { serveCalls } from '../../platform/serve-calls.ts';
import { readCodes } from './read-codes.ts';

// A worker, because reading a frame would block the page for too long.

const frameSide = 1280;

/** The pixels of the whole picture, its longer side shrunk to `side`. */
function pixelsOf(
  picture: CanvasImageSource,
  { width, height }: PictureSize,
  side: number,
  ground?: string,
): RgbaPixels {
  const size = fitLongSide(width, height, side);
  const canvas = drawPart(picture, { left: 0, top: 0, width, height }, size, ground);
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, size.width, size.height);
  return { width: size.width, height: size.height, bytes: data as RgbaPixels['bytes'] };
}

/** The codes in a frame of the camera's live picture. */
async function readFrame(frame: VideoFrame): Promise<string[]> {
  try {
    const size = { width: frame.displayWidth, height: frame.displayHeight };
    return await readCodes(pixelsOf(frame, size, frameSide));
  } finally {
    frame.close();
  }
}

/**
 * The codes in a picture file, scaled down to `side` pixels. A small side is faster, but misses small codes.
 */
async function scanQrFromImageFile(file: Blob, side: number): Promise<string[]> {
  const picture = await decodeImage(file);
  try {
    const found = await readCodes(pixelsOf(picture, picture, side));
    // A white code on a transparent background only shows on black. Photos are never transparent.
    if (found.length > 0 || file.type === 'image/jpeg') return found;
    return await readCodes(pixelsOf(picture, picture, side, 'black'));
  } finally {
    picture.close();
  }
}

/** Loads the reader by a first call, which is slow. */
async function prepare(): Promise<void> {
  await readCodes({ width: 64, height: 64, bytes: new Uint8ClampedArray(64 * 64 * 4) });
}

const functions = { prepare, readFrame, scanQrFromImageFile };
export type ScanFunctions = typeof functions;
serveCalls(functions);
