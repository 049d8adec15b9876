import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { parseClockMinutes } from '../../values/hours.ts';
import { parseCount } from '../../values/typed-count.ts';
import type { ListedOrder } from '../common/listed-order.ts';
import { allSlots, type ClockSlot, nextSlot, slotRun, slotsAreValid } from './clock-slots.ts';
import { GuestChoice } from './guest-choice.ts';

export const slotLengths: readonly number[] = [10, 15, 20, 30, 45, 60];
const mostSlotsAtOnce = 60;

/** The slots of a day and the guests' choices among them, while they are edited. */
export class SlotPlan {
  readonly #onEdit: () => void;
  readonly #slots = signal<readonly ClockSlot[]>([]);
  readonly slots: ReadonlySignal<readonly ClockSlot[]> = this.#slots;
  readonly #guests = signal<readonly GuestChoice[]>([]);
  /** The orders of the day. */
  readonly guests: ReadonlySignal<readonly GuestChoice[]> = this.#guests;
  readonly #genStart = signal('10:00');
  /** The three fields for "生成": the start of the first slot, the length of each, and their number. */
  readonly genStart: ReadonlySignal<string> = this.#genStart;
  readonly #genLength = signal(20);
  readonly genLength: ReadonlySignal<number> = this.#genLength;
  readonly #genCount = signal('1');
  readonly genCount: ReadonlySignal<string> = this.#genCount;
  #genTouched = false;

  readonly slotCount = computed(() => this.#slots.value.length);
  readonly slotsAreValid = computed(() => slotsAreValid(this.#slots.value));

  /** `onEdit` runs after each change of the slots or choices. */
  constructor(onEdit: () => void) {
    this.#onEdit = onEdit;
  }

  /** The guests who take part, each with the slots that suit. */
  get choices(): Readonly<Record<string, readonly number[]>> {
    const included = this.#guests.value.filter((guest) => guest.included.value);
    return Object.fromEntries(included.map((guest) => [guest.key, guest.picks.value]));
  }

  /** Shows another day, or the same day after it was loaded again. */
  open(slots: readonly ClockSlot[], guests: readonly GuestChoice[]): void {
    batch(() => {
      const known = new Map(this.#guests.peek().map((guest) => [guest.key, guest]));
      this.#slots.value = slots;
      this.#guests.value = guests.map((guest) => known.get(guest.key)?.follow(guest) ?? guest);
      if (!this.#genTouched) this.#resetGenerator();
    });
  }

  /** Shows the guests' orders after they were loaded again. */
  showOrders(orders: readonly ListedOrder[]): void {
    const guests = new Map(this.#guests.peek().map((guest) => [guest.key, guest]));
    batch(() => {
      for (const order of orders) guests.get(String(order.id))?.showOrder(order);
    });
  }

  /** Adds those who came to the day since it was opened. They take part once the user ticks them. */
  addGuests(orders: readonly ListedOrder[]): void {
    const guests = this.#guests.peek();
    const known = new Set(guests.map(({ key }) => key));
    const added = orders.filter(({ id }) => !known.has(String(id)));
    if (added.length === 0) return;
    const everySlot = allSlots(this.#slots.peek().length);
    this.#guests.value = [...guests, ...added.map((order) => new GuestChoice(order, false, everySlot))];
  }

  #edit(change: () => void): void {
    batch(() => {
      change();
      this.#onEdit();
    });
  }

  editSlotTime(index: number, edge: 'start' | 'end', time: string): void {
    this.#edit(() => {
      this.#slots.value = this.#slots.value.with(index, { ...this.#slots.value[index]!, [edge]: time });
    });
  }

  addSlot(): void {
    this.#edit(() => {
      const index = this.#slots.value.length;
      this.#slots.value = [...this.#slots.value, nextSlot(this.#slots.value)];
      for (const guest of this.#guests.value) guest.pick([...guest.picks.value, index]);
    });
  }

  removeSlot(index: number): void {
    this.#edit(() => {
      this.#slots.value = this.#slots.value.toSpliced(index, 1);
      for (const guest of this.#guests.value) guest.dropSlot(index);
    });
  }

  /** Whether the user has set for any guest that some slots don't suit. */
  get hasPicks(): boolean {
    const count = this.#slots.peek().length;
    return this.#guests.peek().some((guest) => guest.picks.peek().length !== count);
  }

  /** Replaces all slots. Every guest can take all of the new ones until the user changes that. */
  replaceSlots(slots: readonly ClockSlot[]): void {
    this.#edit(() => {
      this.#slots.value = slots;
      for (const guest of this.#guests.value) guest.pick(allSlots(slots.length));
    });
  }

  /** Adds a run of slots that every guest can take. The choices among the other slots stay. */
  generateSlots(): void {
    const start = parseClockMinutes(this.#genStart.value);
    if (start === undefined) return;
    const count = parseCount(this.#genCount.value) ?? 1;
    const run = slotRun(start, this.#genLength.value, Math.min(mostSlotsAtOnce, Math.max(1, count)));
    const before = this.#slots.value;
    const slots = [...before, ...run].toSorted((a, b) =>
      a.start < b.start ? -1 : a.start > b.start ? 1 : 0,
    );
    const places = before.map((slot) => slots.indexOf(slot));
    const added = run.map((slot) => slots.indexOf(slot));
    this.#edit(() => {
      this.#slots.value = slots;
      for (const guest of this.#guests.value)
        guest.pick([...guest.picks.value.map((pick) => places[pick]!), ...added].toSorted((a, b) => a - b));
      this.#genTouched = false;
      this.#resetGenerator();
    });
  }

  #resetGenerator(): void {
    this.#genStart.value = this.#slots.value.at(-1)?.end ?? '10:00';
    this.#genCount.value = String(Math.max(1, this.#guests.value.length));
  }

  setGenStart(time: string): void {
    this.#genTouched = true;
    this.#genStart.value = time;
  }

  setGenLength(minutes: number): void {
    this.#genTouched = true;
    this.#genLength.value = minutes;
  }

  setGenCount(text: string): void {
    this.#genTouched = true;
    this.#genCount.value = text;
  }

  include(guest: GuestChoice, included: boolean): void {
    this.#edit(() => guest.include(included));
  }

  toggleSlot(guest: GuestChoice, index: number): void {
    this.#edit(() => guest.toggle(index));
  }

  /** All slots for a guest, or none when all were picked. */
  toggleAllSlots(guest: GuestChoice): void {
    const count = this.#slots.value.length;
    this.#edit(() => guest.pick(guest.picks.value.length === count ? [] : allSlots(count)));
  }
}
