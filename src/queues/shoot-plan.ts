import type { ReadonlySignal } from '@preact/signals';
import { readImagePlace } from '../artwork/places/image-place.ts';
import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  type JsonObject,
  jsonIntOrNull,
  jsonToDouble,
  textOrEmpty,
  type Written,
} from '../values/json.ts';
import { readReferenceType } from './reference-queue.ts';

export const mostProps = 40;
export const longestProp = 40;

const readProp = ({ text, done }: JsonObject) => ({
  text: textOrEmpty(text),
  /** The prop is packed. */
  done: done === true,
});
export type PlanProp = Readonly<ReturnType<typeof readProp>>;

/** The fields of a shoot plan. */
export function readPlanFields(value: unknown) {
  const fields = asJsonMap(value);
  const props: readonly PlanProp[] = asJsonMapList(fields.props).map(readProp);
  return {
    /** "YYYY-MM-DD"; empty until a day is chosen. */
    shootDate: textOrEmpty(fields.shoot_date),
    place: readImagePlace(fields.place),
    character: textOrEmpty(fields.character),
    costume: textOrEmpty(fields.costume),
    props,
    notes: textOrEmpty(fields.notes),
  };
}
export type PlanFields = Readonly<ReturnType<typeof readPlanFields>>;

/** The fields as the service expects them, always with the same keys in the same order. */
export const writePlanFields = ({ place, ...fields }: PlanFields): Written<PlanFields> => ({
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

/** Equal for plans with the same content. A place that was only renamed counts as the same. */
export const shootPlanSignature = (fields: PlanFields): string =>
  JSON.stringify({ ...writePlanFields(fields), place: fields.place?.placeId ?? null });

/** The link that shows a plan to others. */
export const readPlanShare = (json: JsonObject) => ({
  isActive: json.active === true,
  /** When the link expires, in seconds. */
  expiresAt: jsonIntOrNull(json.expires_at),
  days: jsonIntOrNull(json.days),
});
export type PlanShare = Readonly<ReturnType<typeof readPlanShare>>;

const tagGroups = { shot: '景别', angle: '角度', brightness: '明度', scene: '场景' };

/** A picture as a plan lists it. The `labels` are what the service calls the groups of tags. */
const readPlanItem = (json: JsonObject, labels: JsonObject) => ({
  index: jsonIntOrNull(json.index) ?? 0,
  isVisible: json.visible === true,
  type: readReferenceType(json.reference_type),
  thumbUrl: textOrEmpty(json.thumb_url),
  aspectRatio: jsonToDouble(json.aspect_ratio),
  tags: Object.entries(tagGroups).flatMap(([group, name]) => {
    const values = asStringList(asJsonMap(json.tags)[group]);
    return values.length > 0 ? [{ group, label: textOrEmpty(labels[group]) || name, values }] : [];
  }),
  posePoints: asStringList(json.pose_points),
  lightingUrl: textOrEmpty(json.lighting_url),
});
export type PlanItem = Readonly<ReturnType<typeof readPlanItem>>;

const readPlanItems = (items: unknown, labels: unknown) =>
  asJsonMapList(items).map((item) => readPlanItem(item, asJsonMap(labels)));

/** A plan as those read it who have its link. */
export function readSharedPlan(reply: JsonObject) {
  const plan = asJsonMap(reply.plan);
  return {
    queueName: textOrEmpty(plan.queue_name),
    fields: readPlanFields(plan.fields),
    items: readPlanItems(plan.items, reply.tag_labels),
  };
}
export type SharedPlan = Readonly<ReturnType<typeof readSharedPlan>>;

/** A plan with all that its editor shows. */
export function readShootPlan(reply: JsonObject) {
  const [plan, membership] = [asJsonMap(reply.plan), asJsonMap(reply.membership)];
  const meta = asJsonMap(plan.meta);
  const id = textOrEmpty(plan.plan_id);
  return {
    /** Empty until the service has stored the plan. */
    id: id === 'null' ? '' : id,
    revision: jsonIntOrNull(plan.revision) ?? 0,
    queueName: textOrEmpty(asJsonMap(reply.queue).name),
    fields: readPlanFields(plan.fields),
    items: readPlanItems(reply.items, reply.tag_labels),
    share: readPlanShare(asJsonMap(plan.share)),
    /** What the request for the weather and light needs beside the form's fields. */
    scene: {
      start: textOrEmpty(meta.start),
      end: textOrEmpty(meta.end),
      kind: textOrEmpty(meta.scene_kind),
      cityCode: textOrEmpty(asJsonMap(meta.city).code),
      tagIds: asJsonMapList(meta.character_tags).flatMap((tag) => textOrEmpty(tag.tag_id) || []),
    },
    /** Advice that an AI has written. */
    polished: asStringList(asJsonMap(reply.polished).items),
    canPrint: membership.print_allowed === true,
    /** For how many days a link can be valid; some choices are only for members. */
    shareDays: asJsonMapList(membership.share_days).map(({ days, allowed }) => ({
      days: jsonIntOrNull(days),
      isAllowed: allowed === true,
    })),
  };
}
export type ShootPlan = Readonly<ReturnType<typeof readShootPlan>>;

/** A plan that stands open in its editor, for what opens over it. */
export interface OpenPlan {
  readonly queueId: number;
  /** The plan as the service has it. */
  readonly reply: ReadonlySignal<ShootPlan | undefined>;
  /** The form's present content, saved or not, as the service expects it. */
  readonly body: JsonObject;
  /** Waits for a save that runs and saves what is left. Fails with the reason why it can't. */
  saveRest(): Promise<void>;
  /** Takes over the plan's link after it was made or revoked. */
  takeShare(share: PlanShare): void;
}
