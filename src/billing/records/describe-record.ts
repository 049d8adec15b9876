import { type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import { formatTimestamp, formatYuan } from '../formats.ts';
import { type BillingOverview, labelOf } from '../overview.ts';

export type RecordKind = 'orders' | 'ledger' | 'tasks';
export type RecordLabels = BillingOverview['labels'];

interface DescribedRecord {
  readonly id: string;
  readonly title: string;
  readonly meta: string;
  /** The code of its status; a movement of credits has none. */
  readonly state?: string;
  readonly amount: string;
  readonly refund?: string;
  /** Which icon stands before it, and in which colours. */
  readonly look: 'membership' | 'membershipPaidBack' | 'topUp' | 'topUpPaidBack' | 'movement' | 'task';
}

const joined = (...parts: readonly string[]) => parts.join(' · ');

/** A record of the service in the words and signs of its row. */
export function describeRecord(record: JsonObject, kind: RecordKind, labels: RecordLabels): DescribedRecord {
  const text = (key: string) => textOrEmpty(record[key]);
  const whole = (key: string) => jsonIntOrNull(record[key]) ?? 0;
  const id = text('id');
  const created = formatTimestamp(jsonIntOrNull(record.created));
  if (kind === 'ledger') {
    const change = whole('available_delta');
    const frozen = whole('frozen_delta');
    return {
      id,
      title: labelOf(labels.kinds, text('kind')),
      meta: joined(text('region'), created, ...(frozen ? [`冻结变动 ${frozen}`] : [])),
      amount: change > 0 ? `+${change}` : String(change),
      look: 'movement',
    };
  }
  if (kind === 'tasks') {
    const isKnown = record.actual !== undefined && record.actual !== null;
    return {
      id,
      title: text('model'),
      meta: joined(text('region'), created, `最高 ${text('maximum')}`),
      state: text('state'),
      amount: isKnown ? `-${text('actual')}` : '待确认',
      look: 'task',
    };
  }
  const isMembership = ['VIP_PURCHASE', 'VIP_RENEWAL'].includes(text('kind'));
  const currency = text('currency');
  // The same rule for both amounts, or a refund could read a hundred times too large.
  const money = (value: number) =>
    currency === 'CNY' || !currency ? formatYuan(value) : `${value} ${currency}`;
  const refunded = whole('refunded');
  const provider = labelOf(labels.providers, text('provider'));
  return {
    id,
    title: labelOf(labels.kinds, text('kind')),
    meta: joined(created, provider, `订单 ${id}`, ...stretchOf(record)),
    state: text('status'),
    amount: money(whole('amount')),
    refund: refunded > 0 ? `已退 ${money(refunded)}` : undefined,
    look: `${isMembership ? 'membership' : 'topUp'}${refunded > 0 ? 'PaidBack' : ''}`,
  };
}

/** The period of membership that an order has bought. */
function stretchOf({ extended, membership_end, membership_revoked, membership_start }: JsonObject): string[] {
  const start = jsonIntOrNull(membership_start);
  if (start === undefined) return [];
  const suffix = membership_revoked === true ? '（权益已撤销）' : extended === true ? '（续购顺延）' : '';
  const end = formatTimestamp(jsonIntOrNull(membership_end), true);
  return [`有效期 ${formatTimestamp(start, true)} — ${end}${suffix}`];
}
