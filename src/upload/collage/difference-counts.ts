import { differenceAt, type PixelLines, percentileIndex } from './pixel-lines.ts';

/** The differences between two lines. They are whole numbers, so that counting them takes the place of sorting. */
export class DifferenceCounts {
  readonly #counts = new Uint32Array(3 * 255 + 1);
  #total = 0;

  fill(lines: PixelLines, position: number, first: number, end: number, step: number): void {
    this.#counts.fill(0);
    this.#total = 0;
    for (let place = first; place < end; place += step, this.#total++)
      this.#counts[differenceAt(lines, position, place)]!++;
  }

  /** The one at that place of all in ascending order, as the mean of the three channels. */
  #at(index: number): number {
    let seen = 0;
    for (let value = 0; value < this.#counts.length; value++) {
      seen += this.#counts[value]!;
      if (seen > index) return value / 3;
    }
    return 0;
  }

  percentile(share: number): number {
    return this.#at(percentileIndex(this.#total, share));
  }

  get median(): number {
    const middle = this.#total / 2;
    return (this.#at(Math.ceil(middle) - 1) + this.#at(Math.floor(middle))) / 2;
  }
}
