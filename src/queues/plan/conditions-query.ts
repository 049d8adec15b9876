import { textOrEmpty } from '../../values/json.ts';
import type { ShootPlan } from '../shoot-plan.ts';
import type { PlanForm } from './plan-form.ts';

/** The query for the weather and light of a plan: its day, hours and place. */
export function conditionsQuery(
  { id, scene }: ShootPlan,
  form: Pick<PlanForm, 'shootDate' | 'place'>,
): Readonly<Record<string, string>> {
  const placeId = form.place.value?.placeId;
  const known = {
    start: scene.start,
    end: scene.end,
    scene_kind: scene.kind,
    place: textOrEmpty(placeId),
    city: placeId === undefined ? scene.cityCode : '',
    tags: scene.tagIds.join(','),
    plan_id: id,
  };
  const given = Object.entries(known).filter(([, value]) => value !== '');
  return { date: form.shootDate.value, ...Object.fromEntries(given) };
}
