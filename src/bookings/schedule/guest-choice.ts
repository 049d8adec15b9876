import { type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { ListedOrder } from '../common/listed-order.ts';

/** An order of the day: whether its guest takes part, and which slots suit. Each redraws alone. */
export class GuestChoice {
  readonly #order: Signal<ListedOrder>;
  /** How the service names the guest among the choices. */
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

  /** The order as it has become elsewhere. */
  showOrder(order: ListedOrder): void {
    // Each new reading would redraw all guests.
    if (JSON.stringify(order) !== JSON.stringify(this.#order.peek())) this.#order.value = order;
  }

  /** Takes over what another reading of the same guest says: whoever shows this one goes on. */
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

  /** The slots after this one have moved up. */
  dropSlot(slot: number): void {
    const rest = this.#picks.value.filter((pick) => pick !== slot);
    this.#picks.value = rest.map((pick) => (pick > slot ? pick - 1 : pick));
  }
}
