import type { Point } from '../../ui/touch/follow-grips.ts';

/** Only the latest movements count: a finger that has rested longer has no speed. */
const lastMs = 80;

/** How fast a finger moves, in pixels a millisecond. */
export class FingerSpeed {
  #samples: readonly (Point & { readonly time: number })[] = [];

  start({ x, y }: Point, time: number): void {
    this.#samples = [{ x, y, time }];
  }

  move({ x, y }: Point, time: number): void {
    this.#samples = [...this.#latest(time), { x, y, time }];
  }

  at(time: number): Point {
    const latest = this.#latest(time);
    const [first, last] = [latest[0], latest.at(-1)];
    if (!first || !last) return { x: 0, y: 0 };
    const ms = Math.max(1, time - first.time);
    return { x: (last.x - first.x) / ms, y: (last.y - first.y) / ms };
  }

  #latest(time: number) {
    return this.#samples.filter((sample) => time - sample.time <= lastMs);
  }
}
