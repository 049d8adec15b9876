/*
 * Turns the form of a shoot plan from what a client sends into the fields that are stored, and
 * those into what apps and pages show. Reading throws on the first value it refuses, so a caller
 * that gets a result can store it whole. The stored form holds just the id of a place; both ways
 * out look the place up anew, and one that is no longer found shows as none.
 */
import { badRequest, type Json } from '../core/area.ts';
import { readDay, readText, wholeOf } from '../core/read-fields.ts';
import type { Store } from '../core/store.ts';
import { describePlace, placeFor, placesOf } from '../works/places.ts';
import type { PlanFields } from './queue.ts';

/**
 * A form with 40 props passes, one with 41 is refused as a whole.
 */
const mostProps = 40;

export const emptyFields: PlanFields = {
  shoot_date: '',
  placeId: null,
  character: '',
  costume: '',
  props: [],
  notes: '',
};

/** A proposed place can be chosen by its proposer alone. Partners may keep one that the plan has already. */
function readPlace(value: unknown, kept: number | null, store: Store, userId: number): number | null {
  // Leaving the place out clears it, also when the plan had one: a client that wants to keep it
  // must send its id back.
  if (value === null || value === undefined) return null;
  const id = wholeOf((value as Json).place_id) ?? null;
  // Null is tested first because a plan without a place has null as kept, which would otherwise
  // match an unreadable id.
  if (id !== null && id === kept) return id;
  const place = placeFor(store, id, userId);
  if (!place) throw badRequest('这个地点已经不存在，请重新选择。');
  return place.place_id;
}

/** The form as a client sends it. */
export function readPlanFields(given: unknown, stored: PlanFields, store: Store, userId: number): PlanFields {
  if (typeof given !== 'object' || given === null) throw badRequest('策划单的内容不完整，请重试。');
  const fields = given as Json;
  const props = Array.isArray(fields.props) ? (fields.props as Json[]) : [];
  if (props.length > mostProps) throw badRequest(`道具最多 ${mostProps} 件。`);
  // Only a literal true marks a prop as done; a text such as "true" counts as not done.
  return {
    shoot_date: fields.shoot_date ? readDay(fields, 'shoot_date') : '',
    placeId: readPlace(fields.place, stored.placeId, store, userId),
    character: readText(fields, 'character', '角色', 80),
    costume: readText(fields, 'costume', '服装', 80),
    props: props.map((prop) => ({ text: readText(prop, 'text', '道具', 80), done: prop.done === true })),
    notes: readText(fields, 'notes', '注意事项', 2000),
  };
}

/** The form as clients read it. */
export function describeFields({ placeId, ...fields }: PlanFields, store: Store): Json {
  const place = placesOf(store).find((one) => one.place_id === placeId);
  return { ...fields, place: place ? describePlace(place) : null };
}

/** The plan's fields as lines of text, for the shared page and the long picture. */
export function fieldRows(fields: PlanFields, store: Store): (readonly [label: string, text: string])[] {
  const place = placesOf(store).find((one) => one.place_id === fields.placeId);
  const props = fields.props.map(({ text, done }) => `${text}（${done ? '已备' : '未备'}）`);
  const rows = [
    ['拍摄日期', fields.shoot_date],
    ['拍摄地点', place?.name ?? ''],
    ['角色', fields.character],
    ['服装', fields.costume],
    ['道具清单', props.join('\n')],
    ['注意事项', fields.notes],
  ] as const;
  // A missing place and an empty list of props have both become '' above, so this one test drops
  // every row that was not filled in.
  return rows.filter(([, text]) => text !== '');
}
