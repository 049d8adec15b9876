import { asJsonMap, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import type { ReferenceQueue } from '../reference-queue.ts';

export interface QueueQuota {
  readonly text: string;
  /** How much of the allowance is used, from 0 to 1. */
  readonly share: number;
  /** How many queues a membership would allow; empty for members, and when it would allow none. */
  readonly offer: string;
}

/** How many of the allowed queues the user has. Queues that are shared with members don't count. */
export function readQueueQuota(
  billing: JsonObject,
  queues: readonly ReferenceQueue[],
): QueueQuota | undefined {
  const entitlement = asJsonMap(billing.entitlement);
  const mine = asJsonMap(entitlement.quotas);
  const vip = asJsonMap(asJsonMap(asJsonMap(billing.catalog).quotas).vip);
  const limit = jsonIntOrNull(mine.shoot_queues) ?? 0;
  if (limit < 1) return undefined;
  const used = queues.filter((queue) => !queue.hasMembers).length;
  const pictures = textOrEmpty(mine.shoot_queue_items);
  const offersMore = entitlement.tier !== 'VIP' && (jsonIntOrNull(vip.shoot_queues) ?? 0) > 0;
  return {
    text: `已用 ${used} / ${limit} 个队列${pictures && ` · 每个最多 ${pictures} 张`}`,
    share: Math.min(used / limit, 1),
    offer: offersMore
      ? `会员可建 ${textOrEmpty(vip.shoot_queues)} 个、每个 ${textOrEmpty(vip.shoot_queue_items)} 张`
      : '',
  };
}
