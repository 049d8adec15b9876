/*
 * Searches in two passes on reduced copies: first for rows, then for cells, with the bounds of the
 * rows as extra candidates. Unless the scale is 1, both results are then aligned with `read`.
 */
import { fitLongSide, type RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { EdgeAligner, type ReadPixels } from './align-edges.ts';
import type { CollageLayout } from './collage-layout.ts';
import { findCells } from './find-cells.ts';
import { findRows } from './find-rows.ts';

const rowsSide = 900;
const cellsSide = 720;

/** Finds the pictures of a collage. `copy` gives all of it at another size, `read` a part at full size. */
export function findLayout(
  width: number,
  height: number,
  copy: (width: number, height: number) => RgbaPixels,
  read: ReadPixels,
): CollageLayout {
  const sized = (side: number) => {
    const size = fitLongSide(width, height, side);
    return copy(size.width, size.height);
  };
  const rows = findRows(sized(rowsSide), width, height);
  const cells = findCells(sized(cellsSide), width, height, rows);
  const { scale } = fitLongSide(width, height, cellsSide);
  if (scale === 1) return { width, height, rows, cells };
  // Two pixels of the smaller copy, measured in pixels of the full picture: at a scale of 0.3, 2 /
  // 0.3 is rounded up to 7.
  const aligner = new EdgeAligner(read, Math.ceil(2 / scale));
  return {
    width,
    height,
    rows: aligner.rows(rows, width, height),
    cells: cells.map((cell) => aligner.cell(cell, width, height)),
  };
}
