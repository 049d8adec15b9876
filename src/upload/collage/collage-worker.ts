/*
 * Serves calls on one collage: `open` decodes it, finds its layout and makes a preview, `show`
 * draws a part, `trim` measures frames and `cut` encodes a part. They share a single bitmap, so
 * `open` has to have decoded a file before the others are called, and opening another file
 * replaces the picture for all of them.
 */
import { cropImage, decodeImage, readPart } from '../../images/pixels/decode-pixels.ts';
import { drawPart, type PictureSize } from '../../images/pixels/draw-part.ts';
import type { PixelRect, RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { limitSize } from '../../images/pixels/size-limit.ts';
import { serveCalls } from '../../platform/serve-calls.ts';
import type { CollageLayout } from './collage-layout.ts';
import { findLayout } from './find-layout.ts';
import { trimSolidBorders } from './solid-borders.ts';

/** Enough pixels for two pictures side by side on a phone's screen. */
const shownSide = 2048;

export interface OpenedCollage {
  readonly layout: CollageLayout;
  /** A smaller copy to look at. */
  readonly preview: Blob;
}

let image: ImageBitmap;

const read = (part: PixelRect) => readPart(image, part);

const scaled = ({ x, y, w, h }: PixelRect, size: PictureSize) =>
  drawPart(image, { left: x, top: y, width: w, height: h }, size);

/** Decodes the picture once, for all later calls. */
async function open(file: Blob): Promise<OpenedCollage> {
  image = await decodeImage(file);
  const { width, height } = image;
  const whole = { x: 0, y: 0, w: width, h: height };
  const copy = (w: number, h: number): RgbaPixels => {
    const { data } = scaled(whole, { width: w, height: h }).getContext('2d')!.getImageData(0, 0, w, h);
    return { width: w, height: h, bytes: data as RgbaPixels['bytes'] };
  };
  // The layout is searched on this thread before the preview is begun, so an error in the search
  // rejects the call without a preview.
  return { layout: findLayout(width, height, copy, read), preview: await show(whole) };
}

const show = (part: PixelRect): Promise<Blob> =>
  scaled(part, limitSize({ width: part.w, height: part.h }, shownSide)).convertToBlob({
    type: 'image/jpeg',
    quality: 0.9,
  });

/**
 * Each result is relative to its part's corner, so add the part's x and y before passing it to
 * `show`.
 */
const trim = (parts: readonly PixelRect[]): PixelRect[] => parts.map((part) => trimSolidBorders(part, read));

const cut = (part: PixelRect, type: string): Promise<Blob> => cropImage(image, part, type, 0.95);

const functions = { open, show, trim, cut };
export type CollageFunctions = typeof functions;
serveCalls(functions);
