import { isFirefox } from '../../platform/firefox.ts';
import { createPicture, drawPart, type PictureSize } from './draw-part.ts';
import type { PixelRect, RgbaPixels } from './pixel-rect.ts';

// For workers: on the page's own thread these would delay the drawing.

/** Fails for an incomplete picture. With a size, it is scaled while decoding. The caller closes the bitmap. */
export function decodeImage(file: Blob, width?: number, height?: number): Promise<ImageBitmap> {
  const size = width &&
    height && { resizeWidth: width, resizeHeight: height, resizeQuality: 'high' as const };
  return createImageBitmap(file, size || {});
}

/**
 * Decodes the whole picture, a JPEG only a little larger than `longerSide`: it can be decoded at some eighths of its
 * size, which takes half the memory and a third of the time. Without https, browsers have no `ImageDecoder`. Firefox
 * squashes photos with it that were held upright: it takes the wanted size for that of the rotated photo.
 */
export async function decodeNear(
  file: Blob,
  jpeg: PictureSize | undefined,
  longerSide: number,
): Promise<ImageBitmap> {
  if (!jpeg || !('ImageDecoder' in self) || isFirefox()) return createImageBitmap(file);
  const { width, height } = jpeg;
  const share = Math.ceil((8 * longerSide) / Math.max(width, height)) / 8;
  const decoder = new ImageDecoder({
    data: file.stream(),
    type: 'image/jpeg',
    desiredWidth: Math.ceil(width * share),
    desiredHeight: Math.ceil(height * share),
  });
  try {
    // A file that is not read completely yet is decoded in another way, which gives slightly different pixels.
    await decoder.completed;
    const { image } = await decoder.decode();
    const size = { width: image.displayWidth, height: image.displayHeight };
    // For a rotated photo, `createImageBitmap` would squash or blur the frame.
    const picture = drawPart(image, { left: 0, top: 0, ...size }, size).transferToImageBitmap();
    image.close();
    return picture;
  } finally {
    decoder.close();
  }
}

/** The part must lie within the picture. */
export function readPart(image: ImageBitmap, { x, y, w, h }: PixelRect): RgbaPixels {
  const pen = new OffscreenCanvas(w, h).getContext('2d', { willReadFrequently: true })!;
  pen.drawImage(image, x, y, w, h, 0, 0, w, h);
  return { width: w, height: h, bytes: pen.getImageData(0, 0, w, h).data as RgbaPixels['bytes'] };
}

export const readRgbaPixels = (image: ImageBitmap): RgbaPixels =>
  readPart(image, { x: 0, y: 0, w: image.width, h: image.height });

export async function decodeRgbaPixels(file: Blob, width: number, height: number): Promise<RgbaPixels> {
  const image = await decodeImage(file, width, height);
  try {
    return readRgbaPixels(image);
  } finally {
    image.close();
  }
}

/** In pixels: every phone has memory for a canvas of this area. */
const sureArea = 4096 * 4096;

/**
 * The part of the picture at its own size, or smaller when it is too large for the browser. What lies outside the
 * picture is transparent.
 */
export function cropImage(
  image: ImageBitmap | HTMLImageElement,
  { x, y, w, h }: PixelRect,
  type: string,
  quality?: number,
): Promise<Blob> {
  const size = { width: Math.max(1, w), height: Math.max(1, h) };
  const canvas = createPictureWithin(size);
  const pen = canvas.getContext('2d')!;
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(image, x, y, size.width, size.height, 0, 0, canvas.width, canvas.height);
  return canvas.convertToBlob({ type, quality });
}

function createPictureWithin(size: PictureSize): OffscreenCanvas {
  const share = Math.sqrt(sureArea / (size.width * size.height));
  try {
    return createPicture(size);
  } catch (error) {
    if (share >= 1) throw error;
    return createPicture({ width: Math.floor(size.width * share), height: Math.floor(size.height * share) });
  }
}
