import type { PixelRect, RgbaPixels } from './pixel-rect.ts';

// For workers: on the page each of these would hold up a frame or many.

/** Fails for what is no whole picture. With a size it is scaled while it is decoded. Whoever asked closes it. */
export function decodeImage(file: Blob, width?: number, height?: number): Promise<ImageBitmap> {
  const size = width &&
    height && { resizeWidth: width, resizeHeight: height, resizeQuality: 'high' as const };
  return createImageBitmap(file, size || {});
}

export function readRgbaPixels(image: ImageBitmap): RgbaPixels {
  const { width, height } = image;
  const pen = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  pen.drawImage(image, 0, 0);
  return { width, height, bytes: pen.getImageData(0, 0, width, height).data as RgbaPixels['bytes'] };
}

export async function decodeRgbaPixels(file: Blob, width: number, height: number): Promise<RgbaPixels> {
  const image = await decodeImage(file, width, height);
  try {
    return readRgbaPixels(image);
  } finally {
    image.close();
  }
}

/** The part of the picture at its own size; what lies beside the picture is transparent. */
export function cropImage(
  image: ImageBitmap,
  rect: PixelRect,
  type: string,
  quality?: number,
): Promise<Blob> {
  const [w, h] = [Math.max(1, rect.w), Math.max(1, rect.h)];
  const canvas = new OffscreenCanvas(w, h);
  canvas.getContext('2d')!.drawImage(image, rect.x, rect.y, w, h, 0, 0, w, h);
  return canvas.convertToBlob({ type, quality });
}

export const cropImageToPng = (image: ImageBitmap, rect: PixelRect): Promise<Blob> =>
  cropImage(image, rect, 'image/png');
