import { formatCentsAsYuan } from '../../values/money.ts';
import type { AutoRenewContract } from '../auto-renew-contract.ts';
import { formatTimestamp } from '../formats.ts';
import type { BillingOverview } from '../overview.ts';

const chargingText = '本期扣款处理中，结果确认前会员不会中断';

/** What a user may buy or end, by their membership and their contract. */
export function describeOffer(overview: BillingOverview, contract: AutoRenewContract | undefined) {
  const { compare, membership, vipCheckout } = overview;
  const isActive = contract?.isActive === true;
  /** The contract could not be loaded: only the service's web page can show and end it. */
  const isManagedOnWeb = membership.autoRenew && !contract;
  /** A user who is charged by a contract must not pay a second time. */
  const mayBuy = !isActive && !isManagedOnWeb && contract?.charging !== true;
  /** After a price change the contract charges nothing more, except for a charge already under way. */
  const charges = isActive && (contract.charging || !contract.priceChanged);
  return {
    isManagedOnWeb,
    mayBuy,
    canOpen: mayBuy && !membership.isVip && vipCheckout.plans.length > 0,
    canRenew: mayBuy && compare.vip.renew_button !== '',
    buttonText: isActive && membership.isVip ? '当前方案 · 连续包月' : undefined,
    statusText: charges ? nextCharge(overview, contract) : validity(overview, contract),
  };
}

function nextCharge({ membership }: BillingOverview, contract: AutoRenewContract): string {
  const { amount, charging, contractAmount = amount, periodEnd = membership.expires } = contract;
  if (charging) return chargingText;
  const price = contractAmount === undefined ? '' : ` · ¥${formatCentsAsYuan(contractAmount)}`;
  return `下次扣费 ${formatTimestamp(periodEnd, true)}${price}`;
}

function validity({ membership }: BillingOverview, contract: AutoRenewContract | undefined): string {
  const { cancelledText, charging, isCancelled, terminationText, unsignedDays } = contract ?? {};
  const cancelled = isCancelled ? `${cancelledText}（正在同步到微信）` : '';
  const parts = [];
  if (membership.isVip) {
    if (unsignedDays !== undefined) parts.push(`单次 ${unsignedDays} 天（自动续费没有开通）`);
    else if (membership.plan_label) parts.push(membership.plan_label);
    parts.push(`有效期至 ${formatTimestamp(membership.expires, true)}`);
    if (!cancelled && terminationText) parts.push(`${terminationText}，到期后不再扣费`);
  }
  if (cancelled) parts.push(cancelled);
  // A charge that began before the cancellation may still succeed.
  if (charging) parts.push(chargingText);
  return parts.join(' · ');
}
