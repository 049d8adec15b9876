import { type ReadonlySignal, signal } from '@preact/signals';
import { ScreenState } from '../../state/screen-state.ts';

/** What lies open over a section of the ledger. */
export class BookingsFrameState extends ScreenState {
  readonly #isDrawerOpen = signal(false);
  readonly isDrawerOpen: ReadonlySignal<boolean> = this.#isDrawerOpen;
  readonly #isNewMenuOpen = signal(false);
  readonly isNewMenuOpen: ReadonlySignal<boolean> = this.#isNewMenuOpen;

  setDrawerOpen(open: boolean): void {
    this.#isDrawerOpen.value = open;
  }

  toggleNewMenu(): void {
    this.#isNewMenuOpen.value = !this.#isNewMenuOpen.value;
  }

  /** True when there was an open menu to close. */
  closeNewMenu(): boolean {
    const wasOpen = this.#isNewMenuOpen.value;
    this.#isNewMenuOpen.value = false;
    return wasOpen;
  }
}
