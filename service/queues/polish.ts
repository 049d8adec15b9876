import { hashOf } from '../accounts/sessions.ts';
import { creditsOf } from '../billing/credits.ts';
import { post, type Route } from '../core/area.ts';
import { idOf } from '../core/read-fields.ts';
import type { PlanDesk, PlanItem } from './plan-desk.ts';
import type { PlanFields } from './queue.ts';

/** What to mind at the shoot, as its plan and pictures have it. */
export function adviceFor(fields: PlanFields, items: readonly PlanItem[]): string[] {
  const count = (type: string) => items.filter((item) => item.type === type).length;
  const missing = fields.props.filter(({ done }) => !done).length;
  return [
    count('pose') > 0 && `动作参考有 ${count('pose')} 张，先拍站姿，再拍幅度大的动作。`,
    count('composition') > 0 && `构图参考有 ${count('composition')} 张，到场先走一遍机位。`,
    count('lighting') > 0 && `布光参考有 ${count('lighting')} 张，人物站位前先试好主光。`,
    missing > 0 && `还有 ${missing} 件道具没有备好。`,
    '每组拍完当场看一遍，缺的马上补。',
  ].filter((text) => text !== false);
}

/** The same with names and steps in it: what the AI makes of the advice. */
function rewrite({ character, costume, props }: PlanFields, items: readonly PlanItem[]): string[] {
  const who = character || '人物';
  const seen = items.filter(({ isVisible }) => isVisible);
  const first = (type: string) => seen.find((item) => item.type === type);
  const [pose, composition, lighting] = ['pose', 'composition', 'lighting'].map(first);
  const steps = pose?.work.pose?.steps.join('') || '先站稳，再加手部动作。';
  const missing = props.filter(({ done }) => !done).map(({ text }) => text);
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
    const [fields, items] = [plans.fieldsOf(queue), plans.itemsOf(queue, 0)];
    const basis = hashOf(JSON.stringify([fields, items.map(({ type, work }) => [type, work.id])]));
    const plan = plans.open(queue);
    if (plan.polished?.basis !== basis) {
      const credits = creditsOf(plans.queues.context);
      const task = credits.hold(call.userId, 'shoot_plan_polish', `${queue.queue_id} ${basis}`);
      plan.polished = { basis, items: rewrite(fields, items) };
      credits.settle(task, plan.polished.items.length);
    }
    return { polished: { items: plan.polished.items } };
  }),
];
