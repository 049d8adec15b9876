import type { PixelRect, RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import type { CollageRow } from './collage-layout.ts';
import { columnsOf, differenceAt, type PixelLines, rowsOf, stepOver } from './pixel-lines.ts';

/** Gives the pixels of a part of the whole picture. */
export type ReadPixels = (part: PixelRect) => RgbaPixels;

const samplesPerLine = 320;

/**
 * Edges are found in a smaller copy, and may be some pixels off: a thin line of one picture would stay on its
 * neighbour. This moves each edge to the sharpest line nearby.
 */
export class EdgeAligner {
  readonly #read: ReadPixels;
  readonly #reach: number;

  constructor(read: ReadPixels, reach: number) {
    this.#read = read;
    this.#reach = reach;
  }

  #align(position: number, whole: number, strip: (start: number, length: number) => PixelLines): number {
    if (position <= 0 || position >= whole) return position;
    const start = Math.max(0, position - this.#reach);
    const lines = strip(start, Math.min(whole, position + this.#reach) - start);
    const step = stepOver(lines.length, samplesPerLine);
    let [sharpest, aligned] = [0, position];
    for (let line = 1; line < lines.count; line++) {
      let sharpness = 0;
      for (let place = 0; place < lines.length; place += step) sharpness += differenceAt(lines, line, place);
      if (sharpness > sharpest) [sharpest, aligned] = [sharpness, start + line];
    }
    return aligned;
  }

  /** A vertical edge between `top` and `bottom`. */
  #column(position: number, width: number, top: number, bottom: number): number {
    return this.#align(position, width, (x, w) =>
      columnsOf(this.#read({ x, y: top, w, h: Math.max(1, bottom - top) })),
    );
  }

  #row(position: number, height: number, left: number, right: number): number {
    return this.#align(position, height, (y, h) => rowsOf(this.#read({ x: left, y, w: right - left, h })));
  }

  rows(rows: readonly CollageRow[], width: number, height: number): readonly CollageRow[] {
    return rows.map((row) => {
      const [top, bottom] = [row.top, row.bottom].map((one) => this.#row(one, height, 0, width)) as [
        number,
        number,
      ];
      return {
        top,
        bottom,
        columnBounds: row.columnBounds.map((one) => this.#column(one, width, top, bottom)),
      };
    });
  }

  cell({ x, y, w, h }: PixelRect, width: number, height: number): PixelRect {
    const [left, right] = [x, x + w].map((one) => this.#column(one, width, y, y + h)) as [number, number];
    const [top, bottom] = [y, y + h].map((one) => this.#row(one, height, left, right)) as [number, number];
    return { x: left, y: top, w: right - left, h: bottom - top };
  }
}
