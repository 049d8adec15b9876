import { asJsonMap, type JsonObject, jsonIntOrNull, textOrEmpty } from '../values/json.ts';
import { formatDueDate } from './due-date.ts';
import { isMember } from './is-member.ts';

/** What the app says of the user's membership, in the drawer and on the own profile. */
export interface VipBarInfo {
  readonly isVip: boolean;
  readonly title: string;
  readonly detail: string;
  readonly action: string;
}

/** Nobody who has paid is called a free member while the answer is on its way. */
export const unknownMembership: VipBarInfo = { isVip: false, title: '会员', detail: '', action: '' };

/** Reads the billing reply: its own texts where it has them, else what the entitlement says. */
export function parseVipBarInfo(billing: JsonObject | undefined, now: number): VipBarInfo {
  const { vip_bar, vip_renewal, entitlement, catalog } = billing ?? {};
  const isVip = billing !== undefined && isMember(billing);
  const renewal = asJsonMap(vip_renewal).action;
  const renewalAction = typeof renewal === 'string' ? renewal : '';
  const bar = asJsonMap(vip_bar);
  if (typeof bar.title === 'string') {
    return {
      isVip,
      title: bar.title,
      detail: isVip ? '' : textOrEmpty(bar.detail),
      action: (isVip && renewalAction) || textOrEmpty(bar.action),
    };
  }
  const { expires, quotas } = asJsonMap(entitlement);
  if (isVip) {
    const validity = typeof expires === 'number' ? `有效期至 ${formatDueDate(expires, now)}` : '会员';
    return { isVip, title: '高级会员', detail: '', action: renewalAction || validity };
  }
  const free = asJsonMap(asJsonMap(asJsonMap(catalog).quotas).free);
  const queues = jsonIntOrNull(asJsonMap(quotas).shoot_queues ?? free.shoot_queues) ?? 0;
  const detail = queues >= 1 ? `· ${queues} 个例图队列` : '';
  return { isVip, title: '免费会员', detail, action: '开通' };
}
