/** Which slots each guest can take, in the order in which they are tried. */
export type Wishes = ReadonlyMap<number, readonly number[]>;

/**
 * Gives as many guests as possible a slot of their own. Each guest in turn takes the first free one; only where
 * none is free, another guest is moved to a different slot that suits too.
 */
export function matchGuests(wishes: Wishes): Map<number, number> {
  const guestOfSlot = new Map<number, number>();
  const place = (guest: number, tried: Set<number>): boolean => {
    const slots = wishes.get(guest) ?? [];
    const canBeFreed = (slot: number): boolean => {
      const holder = guestOfSlot.get(slot);
      if (holder === undefined || tried.has(slot)) return false;
      tried.add(slot);
      return place(holder, tried);
    };
    const slot = slots.find((one) => !guestOfSlot.has(one)) ?? slots.find(canBeFreed);
    if (slot !== undefined) guestOfSlot.set(slot, guest);
    return slot !== undefined;
  };
  for (const guest of wishes.keys()) place(guest, new Set());
  return new Map([...guestOfSlot].map(([slot, guest]) => [guest, slot]));
}

/** Leaves guests only the slot that they have already, as long as everybody still gets one. */
export function keepAgreed(wishes: Wishes, agreed: ReadonlyMap<number, number>): Wishes {
  let kept = wishes;
  for (const [guest, slot] of agreed) {
    if (!wishes.get(guest)?.includes(slot)) continue;
    const stricter = new Map([...kept, [guest, [slot]]]);
    if (matchGuests(stricter).size === wishes.size) kept = stricter;
  }
  return kept;
}

/** Lets guests trade slots until, as far as their wishes allow, they come in the order of the wishes. */
export function inGuestOrder(
  wishes: Wishes,
  found: ReadonlyMap<number, number>,
  startOf: (slot: number) => string,
): Map<number, number> {
  const placed = new Map(found);
  const guests = [...wishes.keys()].filter((guest) => placed.has(guest));
  const trade = (first: number, second: number): boolean => {
    const [early, late] = [placed.get(second) ?? 0, placed.get(first) ?? 0];
    const isWanted = wishes.get(first)?.includes(early) && wishes.get(second)?.includes(late);
    if (startOf(early) >= startOf(late) || !isWanted) return false;
    placed.set(first, early).set(second, late);
    return true;
  };
  // Each trade leaves fewer guests in the wrong order, so there is a last one.
  for (let hasTraded = true; hasTraded; ) {
    hasTraded = false;
    for (const [index, first] of guests.entries()) {
      for (const second of guests.slice(index + 1)) hasTraded = trade(first, second) || hasTraded;
    }
  }
  return placed;
}

/** An arrangement for all guests that differs from the former one in at least one guest. */
export function matchOtherwise(
  wishes: Wishes,
  former: ReadonlyMap<number, number>,
): Map<number, number> | undefined {
  for (const [guest, slots] of wishes) {
    const others = slots.filter((slot) => slot !== former.get(guest));
    const found = matchGuests(new Map([...wishes, [guest, others]]));
    if (found.size === wishes.size) return found;
  }
  return undefined;
}
