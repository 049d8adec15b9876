import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { Lifecycle } from '../platform/dependencies.ts';
import { showSnackMessage } from '../ui/layers/messages.tsx';

/** Longer than most: it is about money, and nobody expects it just then. */
const passingMs = 8000;

/** What the user has to hear of a payment, wherever they are by then. */
export class BillingMessage {
  readonly #lifecycle: Lifecycle;
  readonly #text = signal('');
  readonly text: ReadonlySignal<string> = this.#text;
  readonly #isError = signal(false);
  readonly isError: ReadonlySignal<boolean> = this.#isError;
  readonly #times = signal(0);
  /** Rises with each message: one that is said again has to be seen again. */
  readonly times: ReadonlySignal<number> = this.#times;
  /** The screens in front that show it. */
  #places = 0;

  constructor(lifecycle: Lifecycle) {
    this.#lifecycle = lifecycle;
  }

  /** A screen in front shows the message from now on. Gives the undo. */
  addPlace(): () => void {
    this.#places++;
    return () => void this.#places--;
  }

  /** Whether a screen about money is in front. */
  get hasPlace(): boolean {
    return this.#places > 0;
  }

  /** In the screen that is about it; elsewhere it is said in passing, unless it only matters there. */
  show(text: string, { isError = false, onlyHere = false } = {}): void {
    if (this.hasPlace || !text) this.#set(text, isError);
    else if (!onlyHere) this.#sayInPassing(text);
  }

  #set(text: string, isError: boolean): void {
    batch(() => {
      this.#text.value = text;
      this.#isError.value = isError;
      this.#times.value++;
    });
  }

  /** Nobody reads what passes while the app is hidden. */
  #sayInPassing(text: string): void {
    if (this.#lifecycle.isInForeground) {
      showSnackMessage(text, { ms: passingMs });
      return;
    }
    const undo = this.#lifecycle.onResumed(() => {
      undo();
      showSnackMessage(text, { ms: passingMs });
    });
  }
}
