import { fitLongSide, type RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import type { CollageLayout } from './collage-layout.ts';
import { findCells } from './find-cells.ts';
import { findRows } from './find-rows.ts';

const rowsSide = 900;
const cellsSide = 720;

/** How a picture of that size is divided. `copy` gives its pixels at another size. */
export function findLayout(
  width: number,
  height: number,
  copy: (width: number, height: number) => RgbaPixels,
): CollageLayout {
  const sized = (side: number) => {
    const size = fitLongSide(width, height, side);
    return copy(size.width, size.height);
  };
  const rows = findRows(sized(rowsSide), width, height);
  return { width, height, rows, cells: findCells(sized(cellsSide), width, height, rows) };
}
