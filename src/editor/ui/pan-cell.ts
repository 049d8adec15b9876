import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { Point } from '../../ui/touch/follow-grips.ts';
import type { CellTransform } from '../collage/collage-settings.ts';

/** How far the picture extends beyond each edge of its cell. */
function overflowOf({ zoom }: CellTransform, cell: PictureSize, picture: PictureSize): Point {
  const scale = Math.max(cell.width / picture.width, cell.height / picture.height) * zoom;
  return {
    x: (picture.width * scale - cell.width) / 2,
    y: (picture.height * scale - cell.height) / 2,
  };
}

/** Moves the picture with the finger, as far as it still covers the cell. */
export function panCell(
  from: CellTransform,
  way: Point,
  cell: PictureSize,
  picture: PictureSize,
): CellTransform {
  const room = overflowOf(from, cell, picture);
  const along = (pan: number, moved: number, most: number) =>
    // A smaller value is a rounding error.
    most > 1e-6 ? Math.max(-1, Math.min(1, pan + moved / most)) : 0;
  return { ...from, panX: along(from.panX, way.x, room.x), panY: along(from.panY, way.y, room.y) };
}

/** After zooming out: centres the picture in a direction where it no longer extends beyond the cell. */
export function settlePan(transform: CellTransform, cell: PictureSize, picture: PictureSize): CellTransform {
  if (transform.zoom > 1.0001) return transform;
  return panCell(transform, { x: 0, y: 0 }, cell, picture);
}
