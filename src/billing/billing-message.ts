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
  /** Rises with each message, so that one with the same text scrolls into view again. */
  readonly times: ReadonlySignal<number> = this.#times;
  /** How many screens in front show the message. */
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

  /**
   * Shows the message on the billing screen in front, or else as a snack message, unless it is `onlyHere`.
   */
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

  /** A snack message would go unread while the app is hidden: then it waits for the user's return. */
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
