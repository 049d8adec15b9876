import type { ReadonlySignal } from '@preact/signals';
import { type ImagePlace, readImagePlace } from '../artwork/places/image-place.ts';
import type { JsonObject } from '../net/api-error.ts';
import { asJsonMap, asJsonMapList, textOrEmpty } from '../net/json.ts';

export interface PlanProp {
  readonly text: string;
  /** Packed already. */
  readonly done: boolean;
}

/** What is planned for the shoot of a queue. */
export interface PlanFields {
  /** "YYYY-MM-DD"; empty while it is open. */
  readonly shootDate: string;
  readonly place: ImagePlace | null;
  readonly character: string;
  readonly costume: string;
  readonly props: readonly PlanProp[];
  readonly notes: string;
}

export const mostProps = 40;
export const longestProp = 40;

export function readPlanFields(value: unknown): PlanFields {
  const fields = asJsonMap(value);
  return {
    shootDate: textOrEmpty(fields.shoot_date),
    place: readImagePlace(fields.place),
    character: textOrEmpty(fields.character),
    costume: textOrEmpty(fields.costume),
    props: asJsonMapList(fields.props).map(({ text, done }) => ({
      text: textOrEmpty(text),
      done: done === true,
    })),
    notes: textOrEmpty(fields.notes),
  };
}

/** As the service takes them, always with the same keys in the same order. */
export const writePlanFields = ({ place, ...fields }: PlanFields): JsonObject => ({
  shoot_date: fields.shootDate,
  place: place && {
    place_id: place.placeId ?? null,
    name: place.name,
    pending: place.isPending,
    city_code: place.cityCode,
  },
  character: fields.character.trim(),
  costume: fields.costume.trim(),
  props: fields.props.map(({ text, done }) => ({ text, done })),
  notes: fields.notes.trim(),
});

/** Two plans with the same signature say the same: a place is the same whatever it is called by now. */
export function shootPlanSignature(fields: PlanFields): string {
  const { shoot_date, character, costume, notes } = writePlanFields(fields);
  const props = fields.props.map(({ text, done }) => [text, done]);
  return JSON.stringify([shoot_date, fields.place?.placeId ?? null, character, costume, props, notes]);
}

/** A plan that stands open in its editor, for what opens over it. */
export interface OpenPlan {
  readonly queueId: number;
  /** The service's last word on the plan, its pictures, and what its reader may do with it. */
  readonly reply: ReadonlySignal<JsonObject | undefined>;
  /** The form as it stands, saved or not, as the service takes it. */
  readonly body: JsonObject;
  /** Waits for a save that runs and saves what is left. Fails with the reason why it can't. */
  saveRest(): Promise<void>;
  /** The plan's link was made or ended; the plan itself stands on the service since. */
  takeShare(share: JsonObject): void;
}
