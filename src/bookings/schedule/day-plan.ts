import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOrNull } from '../../net/json.ts';
import { type ClockSlot, readSlots, slotsAreValid } from './clock-slots.ts';
import type { ScheduleDraft } from './schedule-api.ts';

/**
 * What a draft says, without its places: a slot that another phone has added or taken out must not move what the
 * guests have picked.
 */
export interface DayPlan {
  readonly slots: ReadonlySet<string>;
  /** Those who take part. */
  readonly guests: ReadonlySet<string>;
  /** A guest and a slot each. */
  readonly picks: ReadonlySet<string>;
}

const nameOf = ({ start, end }: ClockSlot) => `${start}-${end}`;
const pickOf = (guest: string, slot: string) => `${guest} ${slot}`;

export function planOf(draft: Pick<ScheduleDraft, 'slots' | 'choices'> | JsonObject): DayPlan {
  const slots = readSlots(draft.slots).map(nameOf);
  const choices = Object.entries(asJsonMap(draft.choices));
  const picks = choices.flatMap(([guest, places]) =>
    (Array.isArray(places) ? places : []).flatMap((place) => {
      const slot = slots[jsonIntOrNull(place) ?? -1];
      return slot === undefined ? [] : pickOf(guest, slot);
    }),
  );
  return { slots: new Set(slots), guests: new Set(choices.map(([guest]) => guest)), picks: new Set(picks) };
}

/** The plan as the service takes it. Of slots that overlap since two phones have changed them, `typed` has its own. */
export function draftOf(plan: DayPlan, typed: ScheduleDraft): ScheduleDraft {
  const slots = typed.slots.filter((slot) => plan.slots.has(nameOf(slot)));
  for (const name of plan.slots) {
    const [start = '', end = ''] = name.split('-');
    if (slotsAreValid([...slots, { start, end }])) slots.push({ start, end });
  }
  slots.sort((a, b) => (a.start < b.start ? -1 : 1));
  const placesOf = (guest: string) =>
    slots.flatMap((slot, place) => (plan.picks.has(pickOf(guest, nameOf(slot))) ? place : []));
  const choices = Object.fromEntries([...plan.guests].map((guest) => [guest, placesOf(guest)]));
  return { date: typed.date, slots, choices };
}

const sorted = ({ slots, guests, picks }: DayPlan) => [slots, guests, picks].map((set) => [...set].sort());

export const isSamePlan = (one: DayPlan, other: DayPlan): boolean =>
  JSON.stringify(sorted(one)) === JSON.stringify(sorted(other));
