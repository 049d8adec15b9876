import type { PixelRect, RgbaPixels } from '../../images/pixels/pixel-rect.ts';

const darkShare = 0.92;
const smallestShare = 0.25;
const samples = 500;

function isDark(bytes: Uint8ClampedArray, pixel: number): boolean {
  const [red, green, blue] = [bytes[pixel * 4]!, bytes[pixel * 4 + 1]!, bytes[pixel * 4 + 2]!];
  return (red + green + blue) / 3 < 18 && Math.max(red, green, blue) < 28;
}

/** The first and last line to keep, with one line of the border as a margin. */
function keptLines(count: number, isBorder: (line: number) => boolean): readonly [number, number] {
  let first = 0;
  while (first < count - 1 && isBorder(first)) first++;
  let last = count - 1;
  while (last > first && isBorder(last)) last--;
  return [Math.max(first - 1, 0), Math.min(last + 1, count - 1)];
}

/** Converts them to the full picture; `undefined` when hardly any of it would be left. */
function keptRange([first, last]: readonly [number, number], count: number, full: number) {
  const scale = full / count;
  const start = Math.max(0, Math.floor(first * scale));
  const length = Math.max(1, Math.min(Math.ceil((last + 1) * scale), full) - start);
  return length < smallestShare * full ? undefined : { start, length };
}

/**
 * Finds the picture inside its dark borders, in a smaller copy. `undefined` without such borders, and for a
 * picture that is dark all over.
 */
export function findBlackBorderRect(
  { width, height, bytes }: RgbaPixels,
  fullWidth: number,
  fullHeight: number,
): PixelRect | undefined {
  const isBorderLine = (length: number, pixelAt: (place: number) => number) => {
    const step = Math.max(1, Math.trunc(length / samples));
    let dark = 0;
    let looked = 0;
    for (let place = 0; place < length; place += step, looked++) if (isDark(bytes, pixelAt(place))) dark++;
    return dark / looked >= darkShare;
  };
  const rows = keptLines(height, (y) => isBorderLine(width, (x) => x + y * width));
  const columns = keptLines(width, (x) => isBorderLine(height, (y) => x + y * width));
  const [keptWidth, keptHeight] = [columns[1] - columns[0] + 1, rows[1] - rows[0] + 1];
  if (keptWidth >= width - 2 && keptHeight >= height - 2) return undefined;
  if (keptWidth < smallestShare * width || keptHeight < smallestShare * height) return undefined;
  const across = keptRange(columns, width, fullWidth);
  const down = keptRange(rows, height, fullHeight);
  return across && down && { x: across.start, y: down.start, w: across.length, h: down.length };
}
