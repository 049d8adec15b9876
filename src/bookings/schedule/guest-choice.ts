import { type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { ListedOrder } from '../common/listed-order.ts';

/** Whether the guest of an order takes part, and which slots suit. A change redraws only this guest. */
export class GuestChoice {
  readonly #order: Signal<ListedOrder>;
  /** The guest's key in the `choices` of a draft. */
  readonly key: string;
  readonly #included = signal(true);
  readonly included: ReadonlySignal<boolean> = this.#included;
  readonly #picks = signal<readonly number[]>([]);
  /** Indexes of slots. */
  readonly picks: ReadonlySignal<readonly number[]> = this.#picks;

  constructor(order: ListedOrder, included: boolean, picks: readonly number[]) {
    this.#order = signal(order);
    this.key = String(order.id);
    this.#included.value = included;
    this.#picks.value = picks;
  }

  get order(): ListedOrder {
    return this.#order.value;
  }

  /** Shows the order after it was loaded again. */
  showOrder(order: ListedOrder): void {
    // An equal order is skipped: setting it would redraw all guests.
    if (JSON.stringify(order) !== JSON.stringify(this.#order.peek())) this.#order.value = order;
  }

  /** Takes the values of a newly loaded choice for the same guest, so that views can keep this object. */
  follow({ included, picks }: GuestChoice): this {
    this.#included.value = included.peek();
    this.#picks.value = picks.peek();
    return this;
  }

  include(included: boolean): void {
    this.#included.value = included;
  }

  pick(picks: readonly number[]): void {
    this.#picks.value = picks;
  }

  toggle(slot: number): void {
    const picks = this.#picks.value;
    this.#picks.value = picks.includes(slot)
      ? picks.filter((pick) => pick !== slot)
      : [...picks, slot].toSorted((a, b) => a - b);
  }

  /** A slot was removed: the indexes after it move up by one. */
  dropSlot(slot: number): void {
    const rest = this.#picks.value.filter((pick) => pick !== slot);
    this.#picks.value = rest.map((pick) => (pick > slot ? pick - 1 : pick));
  }
}
