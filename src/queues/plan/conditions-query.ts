import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, textOrEmpty } from '../../net/json.ts';
import type { PlanForm } from './plan-form.ts';

/** The plan's id on the service; empty while it has none. */
export function planIdOf(plan: JsonObject): string {
  const id = textOrEmpty(plan.plan_id);
  return id === 'null' ? '' : id;
}

/** The day, the hours and the place whose conditions count, as the service is asked for them. */
export function conditionsQuery(
  plan: JsonObject,
  form: Pick<PlanForm, 'shootDate' | 'place'>,
): Readonly<Record<string, string>> {
  const meta = asJsonMap(plan.meta);
  const placeId = form.place.value?.placeId;
  const tags = asJsonMapList(meta.character_tags).map((tag) => textOrEmpty(tag.tag_id));
  const known = {
    start: textOrEmpty(meta.start),
    end: textOrEmpty(meta.end),
    scene_kind: textOrEmpty(meta.scene_kind),
    place: textOrEmpty(placeId),
    city: placeId === undefined ? textOrEmpty(asJsonMap(meta.city).code) : '',
    tags: tags.filter((id) => id !== '').join(','),
    plan_id: planIdOf(plan),
  };
  const given = Object.entries(known).filter(([, value]) => value !== '');
  return { date: form.shootDate.value, ...Object.fromEntries(given) };
}
