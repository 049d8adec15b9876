import { type ReadonlySignal, signal } from '@preact/signals';

/** Shows one of several things at a time, and moves on by itself while somebody looks. */
export class Rotation {
  readonly #everyMs: number;
  /** The phone asks for less motion: then only the user moves it. */
  readonly #isStill: () => boolean;
  readonly #index = signal(0);
  readonly index: ReadonlySignal<number> = this.#index;
  #count = 0;
  #isPlaying = false;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(everyMs: number, isStill: () => boolean) {
    this.#everyMs = everyMs;
    this.#isStill = isStill;
  }

  /** Starts with a new list of `count` things. */
  begin(count: number, index = this.#index.peek()): void {
    this.#count = count;
    this.#index.value = index < count ? index : 0;
    this.#schedule();
  }

  play(isPlaying: boolean): void {
    this.#isPlaying = isPlaying;
    this.#schedule();
  }

  /** After the last comes the first. */
  move(by: 1 | -1): void {
    if (this.#count > 1) this.#index.value = (this.#index.peek() + by + this.#count) % this.#count;
    this.#schedule();
  }

  #schedule(): void {
    clearTimeout(this.#timer);
    if (!this.#isPlaying || this.#count < 2) return;
    this.#timer = setTimeout(() => {
      if (this.#isStill()) this.#schedule();
      else this.move(1);
    }, this.#everyMs);
  }
}
