import { type PixelRect, pixelRectText } from '../../images/pixels/pixel-rect.ts';

export type PieceRole = 'example' | 'lighting';

/** One picture of a collage that is being split. */
export interface SplitPiece {
  /** Its place in the collage. `automatic` and `current` are measured from its corner. */
  readonly cell: PixelRect;
  /** The cell without a frame of one colour. */
  readonly automatic: PixelRect;
  /** What will be cut out. */
  readonly current: PixelRect;
  /** An example is published with its lighting diagram. */
  readonly role?: PieceRole;
}

export const wholeCell = ({ w, h }: PixelRect): PixelRect => ({ x: 0, y: 0, w, h });

const isSame = (one: PixelRect, other: PixelRect) => pixelRectText(one) === pixelRectText(other);

export const newPiece = (cell: PixelRect, automatic: PixelRect): SplitPiece => ({
  cell,
  automatic,
  current: automatic,
});

export const regionOf = ({ cell, current: { x, y, w, h } }: SplitPiece): PixelRect => ({
  x: cell.x + x,
  y: cell.y + y,
  w,
  h,
});

/** The user has given it a role or another crop. */
export const isHandmade = ({ automatic, current, role }: SplitPiece): boolean =>
  role !== undefined || !isSame(automatic, current);

/** Its frame was cut off automatically, and the user has left it so. */
export const isTrimmed = ({ cell, automatic, current }: SplitPiece): boolean =>
  isSame(automatic, current) && !isSame(automatic, wholeCell(cell));
