import { copyRgbaRegion, type PixelRect, type RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { columnsOf, edgeShare, rowsOf, stepOver } from './pixel-lines.ts';
import { blur, isSolidLine } from './solid-borders.ts';

/** No picture takes a smaller share of the collage: a narrower cell is a gutter, or part of a picture. */
export const narrowestCell = 0.08;

/** Whether the strip runs along a whole side of the cell. */
function isBeside(cell: PixelRect, strip: PixelRect): boolean {
  if (cell.x === strip.x && cell.w === strip.w)
    return cell.y + cell.h === strip.y || strip.y + strip.h === cell.y;
  if (cell.y !== strip.y || cell.h !== strip.h) return false;
  return cell.x + cell.w === strip.x || strip.x + strip.w === cell.x;
}

function joined(one: PixelRect, other: PixelRect): PixelRect {
  const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)];
  const right = Math.max(one.x + one.w, other.x + other.w);
  const bottom = Math.max(one.y + one.h, other.y + other.h);
  return { x, y, w: right - x, h: bottom - y };
}

/** Whether the strip has one colour from end to end. */
function isGutter(pixels: RgbaPixels, { x, y, w, h }: PixelRect): boolean {
  if (Math.max(w, h) <= 3 * blur) return true;
  const middle =
    w < h
      ? { x: x + Math.trunc(w / 2), y: y + blur, w: 1, h: h - 2 * blur }
      : { x: x + blur, y: y + Math.trunc(h / 2), w: w - 2 * blur, h: 1 };
  return isSolidLine(copyRgbaRegion(pixels, middle));
}

/** How sharp the edge between cell and strip is: within a photo less so than between two photos. */
function edgeBetween(pixels: RgbaPixels, cell: PixelRect, strip: PixelRect): number {
  const isStacked = cell.x === strip.x && cell.w === strip.w;
  const lines = isStacked ? rowsOf(pixels) : columnsOf(pixels);
  const position = isStacked ? Math.max(cell.y, strip.y) : Math.max(cell.x, strip.x);
  const [from, length] = isStacked ? [strip.x, strip.w] : [strip.y, strip.h];
  const share = (near: number) => edgeShare(lines, near, from + 1, from + length - 1, stepOver(length, 120));
  return Math.max(share(position - 1), share(position), share(position + 1));
}

/** Leaves out gutters, and gives other narrow strips back to the picture that they were cut from. */
export function withoutStrips(pixels: RgbaPixels, cells: readonly PixelRect[]): readonly PixelRect[] {
  const isNarrow = ({ w, h }: PixelRect) =>
    w < narrowestCell * pixels.width || h < narrowestCell * pixels.height;
  const pictures = cells.filter((cell) => !isNarrow(cell));
  const strips = cells.filter((cell) => isNarrow(cell) && !isGutter(pixels, cell));
  for (;;) {
    // The clearest case first: a strip may separate another one from the picture that both belong to.
    const [surest] = strips
      .flatMap((strip) => pictures.filter((one) => isBeside(one, strip)).map((owner) => ({ owner, strip })))
      .map((pair) => ({ ...pair, edge: edgeBetween(pixels, pair.owner, pair.strip) }))
      .sort((one, other) => one.edge - other.edge);
    if (!surest) return pictures;
    pictures[pictures.indexOf(surest.owner)] = joined(surest.owner, surest.strip);
    strips.splice(strips.indexOf(surest.strip), 1);
  }
}
