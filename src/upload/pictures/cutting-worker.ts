/*
 * Answers a page's calls inside a worker: it finds the dark borders of a picture file, cuts a part
 * out or measures it. Each call decodes the file for itself and closes the image before it ends,
 * so calls share no state.
 */
import {
  cropImage,
  decodeImage,
  decodeRgbaPixels,
  readRgbaPixels,
} from '../../images/pixels/decode-pixels.ts';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { fitLongSide, type PixelRect } from '../../images/pixels/pixel-rect.ts';
import { serveCalls } from '../../platform/serve-calls.ts';
import { findBlackBorderRect } from './black-border.ts';

const searchedSide = 1000;

async function findBorder(file: Blob): Promise<PixelRect | undefined> {
  const image = await decodeImage(file);
  const { width, height } = image;
  try {
    const small = fitLongSide(width, height, searchedSide);
    const pixels =
      small.width === width && small.height === height
        ? readRgbaPixels(image)
        : await decodeRgbaPixels(file, small.width, small.height);
    // The search runs on the small pixels, but the rect counts in pixels of the full picture, so
    // `cut` can take it unchanged.
    return findBlackBorderRect(pixels, width, height);
  } finally {
    image.close();
  }
}

async function cut(file: Blob, rect: PixelRect, type: string): Promise<Blob> {
  const image = await decodeImage(file);
  try {
    return await cropImage(image, rect, type, 0.95);
  } finally {
    image.close();
  }
}

async function sizeOf(file: Blob): Promise<PictureSize> {
  const image = await decodeImage(file);
  const { width, height } = image;
  image.close();
  return { width, height };
}

const functions = { findBorder, cut, sizeOf };
/**
 * Callers take their types from this object, so a new function must be added to it to be callable.
 */
export type CuttingFunctions = typeof functions;
serveCalls(functions);
