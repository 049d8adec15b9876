import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { CollageCell } from '../collage/collage-layout.ts';
import type { PixelPoint } from './brush-coverage.ts';
import type { MaskMark } from './mask-mark.ts';

/**
 * Converts marks on a picture into marks on another one that it was made from. `whole` is where all of the
 * other one would be, in pixels of this picture.
 */
export function marksBelow(
  marks: readonly MaskMark[],
  picture: PictureSize,
  whole: CollageCell,
): readonly MaskMark[] {
  const place = ([x, y]: PixelPoint): PixelPoint => [
    (x * picture.width - whole.left) / whole.width,
    (y * picture.height - whole.top) / whole.height,
  ];
  const scale = Math.max(picture.width, picture.height) / Math.max(whole.width, whole.height);
  return marks.map((mark) => {
    const [left, top, right, bottom] = mark.rect;
    return {
      ...mark,
      rect: [...place([left, top]), ...place([right, bottom])],
      ...(mark.points && { points: mark.points.map(place) }),
      width: mark.width * scale,
    };
  });
}

/** The marks that touch the cell. Others lie on cropped parts, and could only tint a blur nearby. */
export const marksInCell = (
  marks: readonly MaskMark[],
  { width, height }: PictureSize,
  cell: CollageCell,
): readonly MaskMark[] =>
  marks.filter(
    ({ rect: [left, top, right, bottom] }) =>
      left * width < cell.left + cell.width &&
      right * width > cell.left &&
      top * height < cell.top + cell.height &&
      bottom * height > cell.top,
  );
