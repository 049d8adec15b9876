/*
 * Hides a region by averaging the picture in a grid of blocks. `mosaicFill` sizes the blocks, has
 * `blocksAlong` divide both sides, reads the pixels under the whole grid and repeats one prepared
 * line of colours down each row of blocks. It returns the bytes for the region alone and leaves
 * writing them to its caller.
 */
import { type PixelRect, roundHalfUp } from '../../images/pixels/pixel-rect.ts';
import { type EditablePixels, longSideScale } from './editable-pixels.ts';

/** The blocks along one side of a region: their edges, and the block of each pixel. */
function blocksAlong(length: number, room: number, cell: number) {
  // A length of 50 with cells of 24 takes 3 blocks over 72 pixels; with only 60 left before the
  // picture's border, they shrink to 20 each.
  const count = Math.max(1, Math.ceil(length / cell));
  // Blocks may extend beyond the region, but not beyond the picture.
  const span = Math.min(room, cell * count);
  const edges = Array.from({ length: count }, (_, block) => {
    const from = Math.floor((span * block) / count);
    return [from, Math.min(room, Math.max(Math.floor((span * (block + 1)) / count), from + 1))] as const;
  });
  const blockOf = Uint16Array.from({ length }, (_, pixel) =>
    Math.min(Math.floor(((pixel + 0.5) * count) / span), count - 1),
  );
  return { edges, blockOf, span: Math.max(span, edges.at(-1)![1]) };
}

/** Fills the region with blocks in the average colour of the pixels below. */
export function mosaicFill(picture: EditablePixels, { x, y, w, h }: PixelRect, block: number) {
  // At least 2, since a block of a single pixel would show that pixel unchanged.
  const cell = Math.max(2, roundHalfUp(block * longSideScale(picture)));
  const columns = blocksAlong(w, picture.width - x, cell);
  const rows = blocksAlong(h, picture.height - y, cell);
  const under = picture.read({ x, y, w: columns.span, h: rows.span });
  const fill = new Uint8ClampedArray(w * h * 4);
  const line = new Uint8ClampedArray(w * 4);
  let row = 0;
  for (const [index, [top, bottom]] of rows.edges.entries()) {
    const colours = columns.edges.map(([left, right]) =>
      averageOf(under.bytes, under.width, left, top, right, bottom),
    );
    for (let column = 0; column < w; column++) line.set(colours[columns.blockOf[column]!]!, column * 4);
    for (; row < h && rows.blockOf[row] === index; row++) fill.set(line, row * w * 4);
  }
  return fill;
}

function averageOf(
  bytes: Uint8ClampedArray,
  width: number,
  left: number,
  top: number,
  right: number,
  bottom: number,
): readonly number[] {
  let [red, green, blue, alpha] = [0, 0, 0, 0];
  for (let row = top; row < bottom; row++) {
    const end = (row * width + right) * 4;
    for (let at = (row * width + left) * 4; at < end; at += 4) {
      // Weighting by alpha keeps the colour of clear pixels out: an opaque 200 beside a clear 0
      // gives 200 at alpha 128.
      const weight = bytes[at + 3]!;
      red += bytes[at]! * weight;
      green += bytes[at + 1]! * weight;
      blue += bytes[at + 2]! * weight;
      alpha += weight;
    }
  }
  // Without any weight, the divisions below would be 0 / 0.
  if (alpha === 0) return [0, 0, 0, 0];
  const pixels = (right - left) * (bottom - top);
  return [red / alpha, green / alpha, blue / alpha, alpha / pixels].map(roundHalfUp);
}
