import { type ReadonlySignal, signal } from '@preact/signals';

/** To the next one, or to the one before. */
export type Step = 1 | -1;

export interface RowNeighbours {
  readonly has: (step: Step) => boolean;
  readonly turn: (step: Step) => void;
}

const slop = 8;
/** Pixels per millisecond. After a slower swipe it counts how far the row has come. */
const leastSpeed = 0.2;

/** A row of pictures that follows a finger sideways, and may go on by one when that leaves. */
export class RowSwipe {
  readonly #row: RowNeighbours;
  readonly #offset = signal(0);
  /** How far the row is from its place, in pixels. */
  readonly offset: ReadonlySignal<number> = this.#offset;
  readonly #isHeld = signal(false);
  /** A finger holds the row; otherwise it glides to its place. */
  readonly isHeld: ReadonlySignal<boolean> = this.#isHeld;
  /** The finger's x position at which the row would be in its place. */
  #origin = 0;

  constructor(row: RowNeighbours) {
    this.#row = row;
  }

  /** `caughtAt`: how far the row still was from its place. */
  begin(x: number, caughtAt: number): void {
    this.#origin = x - caughtAt;
    if (caughtAt !== 0) this.#hold(caughtAt);
  }

  move(x: number): void {
    const way = x - this.#origin;
    if (!this.#isHeld.peek()) {
      if (Math.abs(way) < slop) return;
      // The row begins to move from where it is, without a jump.
      this.#origin += Math.sign(way) * slop;
    }
    const offset = x - this.#origin;
    // At the end of the row it moves less than the finger.
    this.#hold(this.#row.has(offset < 0 ? 1 : -1) ? offset : offset * 0.3);
  }

  /** A slow finger turns the row only once that has come further than `leastWay`. */
  end(speed = 0, leastWay = Number.POSITIVE_INFINITY): void {
    const offset = this.#offset.peek();
    this.#offset.value = 0;
    this.#isHeld.value = false;
    // A flick back towards the picture's place means to stay.
    const turns = Math.abs(speed) > leastSpeed ? offset * speed > 0 : Math.abs(offset) > leastWay;
    if (turns) this.turn(offset < 0 ? 1 : -1);
  }

  /** Does nothing at the end of the row. */
  turn(step: Step): void {
    if (this.#row.has(step)) this.#row.turn(step);
  }

  #hold(offset: number): void {
    this.#isHeld.value = true;
    this.#offset.value = offset;
  }
}
