import { batch, type ReadonlySignal, type Signal, signal } from '@preact/signals';

/**
 * The picked pictures with their numbers. Each number is a signal of its own, so that a pick redraws only the
 * tiles it changes.
 */
export class PickedPictures {
  readonly #ids = signal<readonly string[]>([]);
  /** The ids of the picked pictures, in the order in which they were picked. */
  readonly ids: ReadonlySignal<readonly string[]> = this.#ids;
  readonly #numbers = new Map<string, Signal<number | undefined>>();

  /** The picture's place among the picks, from 1; `undefined` when it is not picked. */
  numberOf(id: string): ReadonlySignal<number | undefined> {
    return this.#numberOf(id);
  }

  #numberOf(id: string): Signal<number | undefined> {
    const known = this.#numbers.get(id) ?? signal<number | undefined>(undefined);
    this.#numbers.set(id, known);
    return known;
  }

  /** The numbers of later picks move up. */
  toggle(id: string): void {
    const former = this.#ids.peek();
    const ids = former.includes(id) ? former.filter((one) => one !== id) : [...former, id];
    batch(() => {
      this.#ids.value = ids;
      this.#numberOf(id).value = undefined;
      for (const [index, one] of ids.entries()) this.#numberOf(one).value = index + 1;
    });
  }
}
