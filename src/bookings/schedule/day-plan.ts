import { type ClockSlot, slotsAreValid } from './clock-slots.ts';
import type { ScheduleDraft } from './schedule-records.ts';

/**
 * A draft with slots named by their times instead of their indexes. So the plans of two phones can be merged:
 * a slot that one has added does not shift the choices of the other.
 */
export interface DayPlan {
  readonly slots: ReadonlySet<string>;
  /** Those who take part. */
  readonly guests: ReadonlySet<string>;
  /** Each is a guest with a slot that suits. */
  readonly picks: ReadonlySet<string>;
}

const nameOf = ({ start, end }: ClockSlot) => `${start}-${end}`;
const pickOf = (guest: string, slot: string) => `${guest} ${slot}`;

/** The plan for all guests, or for these alone. */
export function planOf({ slots, choices }: Omit<ScheduleDraft, 'date'>, only?: ReadonlySet<string>): DayPlan {
  const names = slots.map(nameOf);
  const guests = Object.keys(choices).filter((guest) => !only || only.has(guest));
  const picks = guests.flatMap((guest) => choices[guest]!.map((place) => pickOf(guest, names[place]!)));
  return { slots: new Set(names), guests: new Set(guests), picks: new Set(picks) };
}

/** The plan as the service takes it. Where merged slots overlap, those of `typed` win. */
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
