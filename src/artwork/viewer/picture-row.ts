import type { Grip, Point } from '../../ui/touch/follow-grips.ts';
import { FingerSpeed } from './finger-speed.ts';
import { PictureZoom, type Placement } from './picture-zoom.ts';
import { type RowNeighbours, RowSwipe } from './row-swipe.ts';

/** Where the row and its picture are drawn when a finger comes down: they may still be sliding. */
export interface DrawnRow {
  /** How far the row is from its place. */
  readonly offset: number;
  readonly placement: Placement;
}

interface RowOptions extends RowNeighbours {
  /** Otherwise a finger also turns the row by letting go of a picture that is past the middle. */
  readonly turnsBySpeedAlone?: boolean;
}

/** How each arrow key moves the picture: the other way, as the key stands for the direction of the view. */
const keyMoves: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: 0.4, y: 0 },
  ArrowRight: { x: -0.4, y: 0 },
  ArrowUp: { x: 0, y: 0.4 },
  ArrowDown: { x: 0, y: -0.4 },
};
const keyZooms: Readonly<Record<string, number>> = { '+': 1.25, '=': 1.25, '-': 0.8 };

/**
 * A row of pictures of which one is in view. One finger leads to its neighbours, two zoom, and a picture that is
 * larger than it fits goes where the finger takes it.
 */
export class PictureRow {
  readonly zoom: PictureZoom;
  readonly swipe: RowSwipe;
  readonly #speed = new FingerSpeed();
  readonly #turnsBySpeedAlone: boolean;
  #isSwipe = false;

  constructor(options: RowOptions, largestScale?: number, leastScale?: number) {
    const { has, turn, turnsBySpeedAlone = false } = options;
    this.#turnsBySpeedAlone = turnsBySpeedAlone;
    this.zoom = new PictureZoom(largestScale, leastScale);
    this.swipe = new RowSwipe({
      has,
      turn: (step) => {
        this.zoom.reset();
        turn(step);
      },
    });
  }

  begin(grip: Grip, time: number, drawn: DrawnRow): void {
    this.#speed.start(grip, time);
    this.#isSwipe = !this.zoom.isZoomed.peek();
    if (this.#isSwipe) this.swipe.begin(grip.x, drawn.offset);
    else this.zoom.catch(drawn.placement);
  }

  drag(from: Grip, to: Grip, time: number): void {
    if (to.span > 0) {
      // Once there were two fingers, nothing is a swipe until all have left.
      if (this.#isSwipe) this.swipe.end();
      this.#isSwipe = false;
      this.#speed.start(to, time);
    } else this.#speed.move(to, time);
    if (this.#isSwipe) this.swipe.move(to.x);
    else this.zoom.drag(from, to);
  }

  /** Without `time` the browser has cancelled the touch. */
  end(time?: number): void {
    const speed = time === undefined ? { x: 0, y: 0 } : this.#speed.at(time);
    const canTurnSlowly = time !== undefined && !this.#turnsBySpeedAlone;
    if (this.#isSwipe) this.swipe.end(speed.x, canTurnSlowly ? this.zoom.stageWidth / 2 : undefined);
    else this.zoom.slide(speed);
  }

  /** Moves, zooms and turns by the keyboard. */
  press(key: string): void {
    const [factor, move] = [keyZooms[key], keyMoves[key]];
    if (factor) this.zoom.zoomBy(factor);
    if (move && this.zoom.isZoomed.peek()) this.zoom.slide(move);
    else if (move?.x) this.swipe.turn(move.x < 0 ? 1 : -1);
  }
}
