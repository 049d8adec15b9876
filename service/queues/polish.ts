/*
 * Gives advice for a shoot in exchange for credits and keeps it with the plan. The text is made of
 * set sentences filled in from the form and the visible pictures. A hash of the form and the
 * queue's works tells whether the kept advice still fits; if not, credits are held, the advice is
 * written and the hold is settled.
 */
import { hashOf } from '../accounts/sessions.ts';
import { creditsOf } from '../billing/credits.ts';
import { post, type Route } from '../core/area.ts';
import { idOf } from '../core/read-fields.ts';
import type { PlanDesk, PlanItem } from './plan-desk.ts';
import type { PlanFields } from './queue.ts';

/** The AI's advice for a shoot, with the names, pictures and props of its plan. */
function rewrite({ character, costume, props }: PlanFields, items: readonly PlanItem[]): string[] {
  const who = character || '人物';
  const seen = items.filter(({ isVisible }) => isVisible);
  const first = (type: string) => seen.find((item) => item.type === type);
  // Takes the first visible picture of each type, or undefined. The order of the types must match
  // the names on the left.
  const [pose, composition, lighting] = ['pose', 'composition', 'lighting'].map(first);
  const steps = pose?.work.pose?.steps.join('') || '先站稳，再加手部动作。';
  const missing = props.filter(({ done }) => !done).map(({ text }) => text);
  // What has no picture or no missing prop gives undefined or false and is filtered out. The last
  // sentence is always there, so the result has one to five.
  return [
    pose && `从 #${pose.index}“${pose.work.title}”开始，让${who}热身：${steps}`,
    composition && `#${composition.index}“${composition.work.title}”的机位先拍一张空景，确认背景干净。`,
    lighting && `照 #${lighting.index}“${lighting.work.title}”布主光，对着${who}的脸测光后再加辅光。`,
    missing.length > 0 && `出发前一晚装好：${missing.join('、')}。`,
    `每组最后留一张全身，看清${costume || '服装'}的下摆和鞋。`,
  ].filter((text) => typeof text === 'string');
}

/** Better advice for credits. What the same plan and pictures have been given already costs nothing again. */
export const polishRoutes = (plans: PlanDesk): Route[] => [
  post('/api/shoot-plans/:id/polish', (call) => {
    const queue = plans.queues.queues.get(idOf(call), call.userId);
    // Asks for the items as user 0, since the advice is kept for all who share the queue and must
    // not name a picture that only one of them sees.
    const [fields, items] = [plans.fieldsOf(queue), plans.itemsOf(queue, 0)];
    const basis = hashOf(JSON.stringify([fields, items.map(({ type, work }) => [type, work.id])]));
    const plan = plans.open(queue);
    // Nothing is awaited from this check to the new advice, so of two requests at once the second
    // finds it done.
    if (plan.polished?.basis !== basis) {
      const credits = creditsOf(plans.queues.context);
      // Comes before the writing: if the hold throws, the earlier advice stays in place.
      const task = credits.hold(call.userId, 'shoot_plan_polish', `${queue.queue_id} ${basis}`);
      plan.polished = { basis, items: rewrite(fields, items) };
      credits.settle(task, plan.polished.items.length);
    }
    return { polished: { items: plan.polished.items } };
  }),
];
