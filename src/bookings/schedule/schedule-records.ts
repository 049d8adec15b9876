import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { type ListedOrder, readListedOrder } from '../common/listed-order.ts';
import type { ClockSlot } from './clock-slots.ts';

/** The slots of one day, and for each guest who takes part the slots that suit. */
export interface ScheduleDraft {
  readonly date: string;
  readonly slots: readonly ClockSlot[];
  readonly choices: Readonly<Record<string, readonly number[]>>;
}

export interface KeptDraft extends ScheduleDraft {
  /** Else nobody has chosen yet. */
  readonly isSaved: boolean;
}

export const allSlots = (count: number): readonly number[] =>
  Array.from({ length: count }, (_, index) => index);

const readSlots = (value: unknown): ClockSlot[] =>
  asJsonMapList(value).map((slot) => ({ start: textOrEmpty(slot.start), end: textOrEmpty(slot.end) }));

const readPlaces = (value: unknown): readonly number[] =>
  Array.isArray(value) ? value.map((place) => jsonIntOrNull(place) ?? -1) : [];

export function readDraft(json: JsonObject, date: string): KeptDraft {
  const slots = readSlots(json.slots);
  const isSaved = json.saved === true;
  const everySlot = allSlots(slots.length);
  const choices = Object.entries(asJsonMap(isSaved && json.choices)).map(([guest, picks]) => [
    guest,
    Array.isArray(picks) ? readPlaces(picks).filter((place) => place in everySlot) : everySlot,
  ]);
  return { date, slots, choices: Object.fromEntries(choices), isSaved };
}

/** A guest with the time that was found, and its place among the slots. */
export interface Appointment extends ListedOrder {
  readonly slot: number | null;
}

/** A guest for whom there is no slot. */
export interface Conflict extends ListedOrder {
  readonly hasChosen: boolean;
  readonly slots: readonly number[];
  /** The orders that want or have the same slots. */
  readonly rivals: readonly number[];
}

/** What the service found: an appointment for everybody, or else the conflicts. */
export interface SchedulePreview {
  readonly isComplete: boolean;
  readonly date: string;
  readonly appointments: readonly Appointment[];
  readonly isOnlyOne: boolean;
  /** How many guests could have a slot, of how many. */
  readonly placeable: number;
  readonly total: number;
  readonly conflicts: readonly Conflict[];
}

export const readPreview = (reply: JsonObject): SchedulePreview => ({
  isComplete: reply.ok_assign === true,
  date: textOrEmpty(reply.date),
  appointments: asJsonMapList(reply.assignment).map((item) => ({
    ...readListedOrder(item),
    slot: jsonIntOrNull(item.slot) ?? null,
  })),
  isOnlyOne: reply.only_one === true,
  placeable: jsonIntOrNull(reply.placeable) ?? 0,
  total: jsonIntOrNull(reply.total) ?? 0,
  conflicts: asJsonMapList(reply.conflicts).map((item) => ({
    ...readListedOrder(item),
    hasChosen: item.reason !== 'no_choice',
    slots: readPlaces(item.slots),
    rivals: readPlaces(item.rivals),
  })),
});

/** Slots kept under a name. */
export interface SlotTemplate {
  readonly id: number;
  readonly name: string;
  readonly slots: readonly ClockSlot[];
}

export const readTemplate = (json: JsonObject): SlotTemplate => ({
  id: jsonIntOrNull(json.template_id) ?? 0,
  name: textOrEmpty(json.name),
  slots: readSlots(json.slots),
});
