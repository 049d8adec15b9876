/** A part of a picture, in its own pixels. It covers the columns from x to x + w - 1, and the rows alike. */
export interface PixelRect {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

export const pixelRectText = ({ x, y, w, h }: PixelRect): string => `PixelRect(${x}, ${y}, ${w}, ${h})`;

/** Red, green, blue and alpha of each pixel, row by row from the top. */
export interface RgbaPixels {
  readonly width: number;
  readonly height: number;
  readonly bytes: Uint8ClampedArray<ArrayBuffer>;
}

/** Halves go up, also below zero. */
export const roundHalfUp = (value: number): number =>
  value - Math.floor(value) >= 0.5 ? Math.floor(value) + 1 : Math.floor(value);

/** The size of a picture whose longer side may have `limit` pixels. It never grows. */
export function fitLongSide(width: number, height: number, limit: number) {
  const scale = Math.min(1, limit / Math.max(width, height));
  const scaled = (side: number) => Math.max(1, roundHalfUp(side * scale));
  return { width: scaled(width), height: scaled(height), scale };
}

/** Fails where the part does not lie within the pixels' bytes. */
export function copyRgbaRegion({ width, bytes }: RgbaPixels, rect: PixelRect): RgbaPixels {
  const row = rect.w * 4;
  const copy = new Uint8ClampedArray(row * rect.h);
  for (let line = 0; line < rect.h; line++) {
    const start = (rect.x + width * (rect.y + line)) * 4;
    if (start < 0 || start + row > bytes.length) throw new RangeError('The part lies outside the picture.');
    copy.set(bytes.subarray(start, start + row), row * line);
  }
  return { width: rect.w, height: rect.h, bytes: copy };
}
