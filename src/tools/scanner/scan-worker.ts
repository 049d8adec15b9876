import { decodeImage } from '../../images/pixels/decode-pixels.ts';
import { drawPart } from '../../images/pixels/draw-part.ts';
import { fitLongSide, type RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { serveCalls } from '../../images/pixels/serve-calls.ts';
import { readCodes } from './read-codes.ts';

// A frame takes the reader longer than the page may stand still.

const frameSide = 1280;

/** The whole picture, its longer side made that long at most. */
function pixelsOf(picture: CanvasImageSource, width: number, height: number, side: number): RgbaPixels {
  const size = fitLongSide(width, height, side);
  const canvas = drawPart(picture, { left: 0, top: 0, width, height }, size);
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, size.width, size.height);
  return { width: size.width, height: size.height, bytes: data as RgbaPixels['bytes'] };
}

/** Of the camera's live picture. */
async function readFrame(frame: VideoFrame): Promise<string[]> {
  try {
    return await readCodes(pixelsOf(frame, frame.displayWidth, frame.displayHeight, frameSide));
  } finally {
    frame.close();
  }
}

/** Of a picture file. The smaller the side, the sooner there is an answer; small codes need a large one. */
async function scanQrFromImageFile(file: Blob, side: number): Promise<string[]> {
  const picture = await decodeImage(file);
  try {
    return await readCodes(pixelsOf(picture, picture.width, picture.height, side));
  } finally {
    picture.close();
  }
}

/** Slow the first time: later ones find everything in place. */
async function prepare(): Promise<void> {
  await readCodes({ width: 64, height: 64, bytes: new Uint8ClampedArray(64 * 64 * 4) });
}

const functions = { prepare, readFrame, scanQrFromImageFile };
export type ScanFunctions = typeof functions;
serveCalls(functions);
