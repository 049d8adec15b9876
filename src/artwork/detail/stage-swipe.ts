import { type ReadonlySignal, signal } from '@preact/signals';

/** A finger or mouse button, where it is and when. */
export interface StagePointer {
  readonly id: number;
  readonly x: number;
  readonly y: number;
  readonly time: number;
}

/** How far the picture is shifted to the side, and how long it takes to slide there. */
export interface StageOffset {
  readonly px: number;
  readonly ms: number;
}

interface StageSwipeTracker {
  readonly start: StagePointer;
  readonly width: number;
  /** The picture's offset when the finger came down; not 0 if the picture was still sliding. */
  readonly caughtAt: number;
  axis: 'x' | undefined;
}

interface SwipeOptions {
  /** Whether there is a work on that side: 1 for the next one, -1 for the one before. */
  readonly has: (step: 1 | -1) => boolean;
  readonly show: (step: 1 | -1) => void;
  /** Calls back once the browser has drawn the present state. */
  readonly afterDrawing: (listener: () => void) => void;
}

const axisSlop = 10;
const slideMs = 160;

/** Leads from one work to the next: the picture follows one finger, and slides on or springs back. */
export class StageSwipe {
  readonly #options: SwipeOptions;
  readonly #offset = signal<StageOffset>({ px: 0, ms: 0 });
  readonly offset: ReadonlySignal<StageOffset> = this.#offset;
  /** The fingers on the stage. After there were two, no swipe begins until both have left. */
  readonly #down = new Set<number>();
  #swipe: StageSwipeTracker | undefined;
  #sliding: ReturnType<typeof setTimeout> | undefined;

  constructor(options: SwipeOptions) {
    this.#options = options;
  }

  /** `isFirst`: no other finger is down. One that left without an event is forgotten here. */
  press(pointer: StagePointer, isFirst: boolean, width: number, drawnAt: number): void {
    if (isFirst) this.#down.clear();
    this.#down.add(pointer.id);
    if (this.#down.size > 1) {
      this.#drop(slideMs);
      return;
    }
    const { has } = this.#options;
    if (this.#sliding !== undefined || !(has(1) || has(-1))) return;
    this.#swipe = { start: pointer, width, caughtAt: drawnAt, axis: undefined };
    if (drawnAt !== 0) this.#moveTo(drawnAt, 0);
  }

  move(pointer: StagePointer): void {
    const swipe = this.#swipe;
    if (swipe?.start.id !== pointer.id) return;
    const dx = pointer.x - swipe.start.x;
    if (!swipe.axis) {
      const dy = Math.abs(pointer.y - swipe.start.y);
      if (Math.max(Math.abs(dx), dy) < axisSlop) return;
      if (Math.abs(dx) <= dy) {
        this.#drop(slideMs);
        return;
      }
      swipe.axis = 'x';
    }
    const isHeld = !this.#options.has(dx < 0 ? 1 : -1);
    this.#moveTo(swipe.caughtAt + (isHeld ? dx * 0.3 : dx), 0);
  }

  /** `isCancelled`: the browser has taken the finger for something else. */
  lift(pointer: StagePointer, isCancelled = false): void {
    this.#down.delete(pointer.id);
    const swipe = this.#swipe;
    if (swipe?.start.id !== pointer.id) return;
    const dx = pointer.x - swipe.start.x;
    const step = dx < 0 ? 1 : -1;
    const way = Math.abs(dx);
    const isFling = way > 30 && way / Math.max(1, pointer.time - swipe.start.time) > 0.5;
    const isFar = way >= Math.max(0.18 * swipe.width, 60);
    const leadsOn = swipe.axis === 'x' && !isCancelled && (isFling || isFar) && this.#options.has(step);
    if (!leadsOn) {
      this.#drop(220);
      return;
    }
    this.#swipe = undefined;
    this.#moveTo(-step * swipe.width, slideMs);
    this.#sliding = setTimeout(() => this.#arrive(step, swipe.width), slideMs);
  }

  /** The next work comes in from the side on which it lay. */
  #arrive(step: 1 | -1, width: number): void {
    this.#sliding = undefined;
    this.#options.show(step);
    this.#moveTo(step * width * 0.35, 0);
    this.#options.afterDrawing(() => {
      // A finger may have caught the picture by then.
      if (!this.#swipe) this.#moveTo(0, 200);
    });
  }

  #drop(ms: number): void {
    const wasTracked = this.#swipe !== undefined;
    this.#swipe = undefined;
    if (wasTracked && this.#offset.peek().px !== 0) this.#moveTo(0, ms);
  }

  #moveTo(px: number, ms: number): void {
    this.#offset.value = { px, ms };
  }

  close(): void {
    clearTimeout(this.#sliding);
  }
}
