import type { QueueMembers, QuotaUse } from './queue-members.ts';

/** Whether a queue is used by its owner alone, together with one partner, or with several. */
type ShareKind = 'shoot' | 'collab' | 'multi';

interface ShareQuota {
  readonly kind: ShareKind;
  /** Nobody more can join. */
  readonly blocked: boolean;
  /** A membership would make room. */
  readonly needsVip: boolean;
}

const kinds: readonly ShareKind[] = ['shoot', 'collab'];

const hasRoom = ({ used = 0, limit = 0 }: QuotaUse): boolean => used < limit;

/** Whether one more may share the queue. How many share it already decides which quota counts. */
export function shareQuotaState({ isVip, members, quota }: QueueMembers): ShareQuota {
  const count = members.length;
  const kind = kinds[count] ?? 'multi';
  if (!isVip && count > 0) return { kind, blocked: true, needsVip: true };
  const room = {
    shoot: hasRoom(quota.pairs),
    collab: hasRoom(quota.groups),
    multi: count + 1 < (quota.people ?? 0),
  };
  return { kind, blocked: !room[kind], needsVip: false };
}

/** How much of the allowance is used. */
export function shareQuotaLine(queue: QueueMembers): string {
  const { pairs, groups, people } = queue.quota;
  const describe = ({ used, limit }: QuotaUse) => `${used ?? ''} / ${limit ?? ''}`;
  if (shareQuotaState(queue).kind !== 'multi') return `双人共享队列 ${describe(pairs)}`;
  return `成员 ${queue.members.length + 1} / ${people ?? ''} · 多人共享队列 ${describe(groups)}`;
}
