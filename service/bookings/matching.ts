/** Which slots each guest can take, in the order in which they are tried. */
export type Wishes = ReadonlyMap<number, readonly number[]>;

/**
 * Gives as many guests as possible a slot of their own: each guest in turn takes a free slot or moves
 * others on to another one they can take.
 */
export function matchGuests(wishes: Wishes): Map<number, number> {
  const guestOfSlot = new Map<number, number>();
  const place = (guest: number, tried: Set<number>): boolean => {
    for (const slot of wishes.get(guest) ?? []) {
      if (tried.has(slot)) continue;
      tried.add(slot);
      const holder = guestOfSlot.get(slot);
      if (holder === undefined || place(holder, tried)) {
        guestOfSlot.set(slot, guest);
        return true;
      }
    }
    return false;
  };
  for (const guest of wishes.keys()) place(guest, new Set());
  return new Map([...guestOfSlot].map(([slot, guest]) => [guest, slot]));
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
