import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { CollageCell } from '../collage/collage-layout.ts';
import type { PixelPoint } from './brush-coverage.ts';
import type { MaskMark } from './mask-mark.ts';

/**
 * Marks on a picture, as they lie on another one that it was made from. `whole`: where all of that one would lie on the
 * picture, in whose pixels all of this is.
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

/** Those that reach into the cell. The others would colour what can't be seen there, but shines into a blur. */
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
