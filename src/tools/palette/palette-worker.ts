import { decodeNear, readRgbaPixels } from '../../images/pixels/decode-pixels.ts';
import { drawPart } from '../../images/pixels/draw-part.ts';
import { jpegSize } from '../../images/pixels/jpeg-size.ts';
import { fitLongSide } from '../../images/pixels/pixel-rect.ts';
import type { Rgb } from '../../images/pixels/rgb.ts';
import { serveCalls } from '../../platform/serve-calls.ts';
import { extractPalette } from './extract-palette.ts';

export interface PictureColours {
  /** The most frequent colour first; empty for a fully transparent picture. */
  readonly colours: readonly Rgb[];
  /** The picture, scaled down to the size at which it is shown. */
  readonly preview: Blob;
}

/**
 * The longer side of the sample in which colours are searched: more pixels take time, and hardly change the
 * colours.
 */
const sampledSide = 160;
/** The longer side of the preview, which is sharp at any pixel density. */
const shownSide = 480;

async function readColours(file: Blob): Promise<PictureColours> {
  const picture = await decodeNear(file, await jpegSize(file), shownSide);
  try {
    const { width, height } = picture;
    const size = fitLongSide(width, height, sampledSide);
    const sample = await createImageBitmap(picture, {
      resizeWidth: size.width,
      resizeHeight: size.height,
      // Mixed pixels along the edges would pass for colours of their own.
      resizeQuality: 'pixelated',
    });
    const colours = extractPalette(readRgbaPixels(sample).bytes);
    sample.close();
    const whole = { left: 0, top: 0, width, height };
    const preview = drawPart(picture, whole, fitLongSide(width, height, shownSide));
    return { colours, preview: await preview.convertToBlob({ type: 'image/jpeg', quality: 0.9 }) };
  } finally {
    picture.close();
  }
}

const functions = { readColours };
export type PaletteFunctions = typeof functions;
serveCalls(functions);
