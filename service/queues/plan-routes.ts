/*
 * Lets those who share a queue read, save and share its plan, and lets anybody read it with the
 * token of a link. Each request by queue id first gets the queue for the caller, which throws for
 * a queue that is not his or shared with him. Saving goes by a revision that the client must have
 * read before, so partners cannot overwrite each other unseen; the share requests do not ask for
 * it.
 */
import { limits } from '../billing/members.ts';
import { badRequest, get, type Json, openGet, post, put, Refusal, type Route, remove } from '../core/area.ts';
import { idOf, wholeOf } from '../core/read-fields.ts';
import { describePlanItem, type PlanDesk, tagLabels } from './plan-desk.ts';
import { describeFields, readPlanFields } from './plan-fields.ts';
import type { Queue } from './queue.ts';

/** The plan of each queue, and the link that shows it to others. */
export const planRoutes = (plans: PlanDesk): Route[] => {
  const { queues, members, works, context } = plans.queues;
  const { store } = context;

  const describe = (queue: Queue, userId: number): Json => {
    const [city] = works.accounts.get(userId).regions;
    const { shareDays, canPrint } = members.limitsOf(userId);
    // A queue without a plan is described too, with revision 0 and the fields that fieldsOf gives,
    // so a client can show the form before anything is saved.
    return {
      plan: {
        plan_id: queue.queue_id,
        revision: queue.plan?.revision ?? 0,
        exists: queue.plan !== undefined,
        fields: describeFields(plans.fieldsOf(queue), store),
        meta: { ...(city && { city: { code: city } }) },
        share: plans.describeShare(queue),
      },
      queue: { name: queue.name },
      items: plans.itemsOf(queue, userId).map(describePlanItem),
      tag_labels: tagLabels,
      membership: {
        print_allowed: canPrint,
        share_days: limits.member.shareDays.map((days) => ({ days, allowed: shareDays.includes(days) })),
      },
      polished: { items: queue.plan?.polished?.items ?? [] },
    };
  };

  const path = '/api/reference-queues/:id/plan';
  return [
    get(path, (call) => describe(queues.get(idOf(call), call.userId), call.userId)),
    put(path, (call) => {
      const { body, userId } = call;
      const queue = queues.get(idOf(call), userId);
      const { revision } = queue.plan ?? { revision: 0 };
      // The first save must send 0. If two partners have both read 0, the one who saves first
      // makes it 1, and the other gets the 409 instead of wiping out that work.
      if (wholeOf(body.revision) !== revision) {
        throw new Refusal(409, 'plan_changed', '策划单已经在别处改过，请载入最新内容。');
      }
      // Must come before the plan is opened: a refused form throws here and changes nothing.
      const fields = readPlanFields(body.fields, plans.fieldsOf(queue), store, userId);
      // Replaces the fields and the revision alone, so a link that was shared stays valid.
      Object.assign(plans.open(queue), { fields, revision: revision + 1 });
      return { revision: revision + 1 };
    }),

    post(`${path}/share`, (call) => {
      const queue = queues.get(idOf(call), call.userId);
      const days = wholeOf(call.body.days) ?? 0;
      // A period that even members cannot have is a bad request; one that they can have but this
      // user cannot gets a 403, by which a client can tell that membership would help.
      if (!limits.member.shareDays.includes(days)) throw badRequest('请选择有效期。');
      if (!members.limitsOf(call.userId).shareDays.includes(days)) {
        throw new Refusal(403, 'vip_required', `${days} 天的链接是会员功能。`);
      }
      // Share first, then describe, or the answer would tell of the link as it was before.
      const url = plans.share(queue, call.userId, days);
      return { share: { url, ...plans.describeShare(queue) } };
    }),
    remove(`${path}/share`, (call) => {
      const queue = queues.get(idOf(call), call.userId);
      // Without a plan there is nothing to end and the answer is the same, so the request can be
      // repeated.
      if (queue.plan) queue.plan.share = null;
      return { share: plans.describeShare(queue) };
    }),

    openGet('/api/app/v1/plans/:token', ({ params }) => {
      const queue = plans.behindLink(params.token ?? '');
      // Leaves out the revision, the membership and the queue's id, which are of use only to those
      // who can edit. User 0 sees no work as its maker.
      return {
        plan: {
          queue_name: queue.name,
          fields: describeFields(plans.fieldsOf(queue), store),
          items: plans.itemsOf(queue, 0).map(describePlanItem),
        },
        tag_labels: tagLabels,
      };
    }),
  ];
};
