import { asJsonMap, asJsonMapList, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import { readListedOrder } from '../common/listed-order.ts';
import { allSlots, type ClockSlot } from './clock-slots.ts';

/** The slots of one day, and for each guest who takes part the slots that suit. */
export interface ScheduleDraft {
  readonly date: string;
  readonly slots: readonly ClockSlot[];
  readonly choices: Readonly<Record<string, readonly number[]>>;
}

const readSlots = (value: unknown): readonly ClockSlot[] =>
  asJsonMapList(value).map((slot) => ({ start: textOrEmpty(slot.start), end: textOrEmpty(slot.end) }));

const readPlaces = (value: unknown): readonly number[] =>
  Array.isArray(value) ? value.map((place) => jsonIntOrNull(place) ?? -1) : [];

/** A draft that is not saved yet has only suggested slots, and no choices. */
export function readDraft(json: JsonObject, date: string): ScheduleDraft & { readonly isSaved: boolean } {
  const slots = readSlots(json.slots);
  const isSaved = json.saved === true;
  const everySlot = allSlots(slots.length);
  const choices = Object.entries(asJsonMap(isSaved && json.choices)).map(([guest, picks]) => [
    guest,
    Array.isArray(picks) ? readPlaces(picks).filter((place) => place in everySlot) : everySlot,
  ]);
  return { date, slots, choices: Object.fromEntries(choices), isSaved };
}
export type KeptDraft = ReturnType<typeof readDraft>;

/** A guest for whom there is no slot. */
const readConflict = (json: JsonObject) => ({
  ...readListedOrder(json),
  hasChosen: json.reason !== 'no_choice',
  slots: readPlaces(json.slots),
  /** The ids of orders that want or have the same slots. */
  rivals: readPlaces(json.rivals),
});
export type Conflict = Readonly<ReturnType<typeof readConflict>>;

/** What the service found: a time for every guest, or else the conflicts. */
export const readPreview = (reply: JsonObject) => ({
  isComplete: reply.ok_assign === true,
  date: textOrEmpty(reply.date),
  appointments: asJsonMapList(reply.assignment).map((item) => ({
    ...readListedOrder(item),
    slot: jsonIntOrNull(item.slot) ?? null,
  })),
  isOnlyOne: reply.only_one === true,
  /** How many guests could get a slot, out of `total`. */
  placeable: jsonIntOrNull(reply.placeable) ?? 0,
  total: jsonIntOrNull(reply.total) ?? 0,
  conflicts: asJsonMapList(reply.conflicts).map(readConflict),
});
export type SchedulePreview = Readonly<ReturnType<typeof readPreview>>;

/** Slots kept under a name. */
export const readTemplate = (json: JsonObject) => ({
  id: jsonIntOrNull(json.template_id) ?? 0,
  name: textOrEmpty(json.name),
  slots: readSlots(json.slots),
});
export type SlotTemplate = Readonly<ReturnType<typeof readTemplate>>;
