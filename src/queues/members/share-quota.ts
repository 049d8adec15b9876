import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, jsonIntOr, textOrEmpty } from '../../net/json.ts';

/** Used by its owner alone, together with one partner, or with several. */
type ShareKind = 'shoot' | 'collab' | 'multi';

interface ShareQuota {
  readonly kind: ShareKind;
  /** Nobody more can join. */
  readonly blocked: boolean;
  /** A membership would make room. */
  readonly needsVip: boolean;
}

const kinds: readonly ShareKind[] = ['shoot', 'collab'];

const hasRoom = (quota: unknown): boolean => {
  const { used, limit } = asJsonMap(quota);
  return jsonIntOr(used, 0) < jsonIntOr(limit, 0);
};

/** Whether one more may share the queue. The next one decides of which kind it will be. */
export function shareQuotaState({ is_vip, members, quota }: JsonObject): ShareQuota {
  const count = asJsonMapList(members).length;
  const kind = kinds[count] ?? 'multi';
  if (is_vip !== true && count > 0) return { kind, blocked: true, needsVip: true };
  const { collab, multi, multi_members } = asJsonMap(quota);
  const room = {
    shoot: hasRoom(collab),
    collab: hasRoom(multi),
    multi: count + 1 < jsonIntOr(multi_members, 0),
  };
  return { kind, blocked: !room[kind], needsVip: false };
}

/** How much of the allowance is used. */
export function shareQuotaLine(payload: JsonObject): string {
  const { collab, multi, multi_members } = asJsonMap(payload.quota);
  const usedOf = (quota: unknown) => {
    const { used, limit } = asJsonMap(quota);
    return `${textOrEmpty(used)} / ${textOrEmpty(limit)}`;
  };
  if (shareQuotaState(payload).kind !== 'multi') return `双人共享队列 ${usedOf(collab)}`;
  const people = asJsonMapList(payload.members).length + 1;
  return `成员 ${people} / ${textOrEmpty(multi_members)} · 多人共享队列 ${usedOf(multi)}`;
}
