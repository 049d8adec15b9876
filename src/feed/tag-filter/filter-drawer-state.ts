import { batch, type ReadonlySignal, signal } from '@preact/signals';

/**
 * Pixels per millisecond. A faster finger opens or closes the panel by its direction, however far it has
 * moved.
 */
const flick = 0.6;

/** How far the panel with the filters stands in the screen. */
export class FilterDrawerState {
  readonly #isOpen = signal(false);
  readonly isOpen: ReadonlySignal<boolean> = this.#isOpen;
  readonly #isMounted = signal(false);
  /** Drawn, though it may still be sliding out of sight. */
  readonly isMounted: ReadonlySignal<boolean> = this.#isMounted;
  readonly #progress = signal<number | undefined>(undefined);
  /** How far a finger has pulled the panel in, from 0 to 1; `undefined` without a finger. */
  readonly progress: ReadonlySignal<number | undefined> = this.#progress;

  openFilterPanel(): void {
    this.#isMounted.value = true;
    this.#isOpen.value = true;
  }

  closeFilterPanel(): void {
    this.#isOpen.value = false;
  }

  /** Called when the panel has slid out. Does nothing if it was opened again meanwhile. */
  leave(): void {
    if (!this.#isOpen.peek() && this.#progress.peek() === undefined) this.#isMounted.value = false;
  }

  dragFilterPanel(distance: number, panelWidth: number): void {
    batch(() => {
      this.#isMounted.value = true;
      this.#progress.value = Math.min(1, Math.max(0, distance / panelWidth));
    });
  }

  endFilterPanelDrag(velocity = 0): void {
    const progress = this.#progress.peek() ?? 0;
    batch(() => {
      this.#isOpen.value = Math.abs(velocity) > flick ? velocity > 0 : progress >= 0.5;
      this.#progress.value = undefined;
    });
  }
}
