import type { JsonObject } from '../../net/api-error.ts';
import { jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import type { IconCommands } from '../../ui/look/icons.tsx';
import { coin } from '../billing-icons.ts';
import { formatTimestamp, formatYuan } from '../formats.ts';
import { type BillingOverview, labelOf } from '../overview.ts';

export type RecordKind = 'orders' | 'ledger' | 'tasks';
export type RecordLabels = BillingOverview['labels'];

interface DescribedRecord {
  readonly id: string;
  readonly title: string;
  readonly meta: string;
  /** The code of how it stands; a movement of credits has none. */
  readonly state?: string;
  readonly amount: string;
  readonly refund?: string;
  readonly icon: IconCommands;
  readonly look: 'paidBack' | 'membership' | 'credits' | 'task';
}

const crown = ['p:m3 8 4.5 4L12 5l4.5 7L21 8l-2 11H5Z'];
const plus = ['c:12,12,9', 'p:M8 12h8M12 8v8'];
const sparkle = ['p:M12 3l1.8 5.2L19 10l-5.2 1.8L12 17l-1.8-5.2L5 10l5.2-1.8Z'];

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
      icon: plus,
      look: 'credits',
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
      icon: sparkle,
      look: 'task',
    };
  }
  const isMembership = ['VIP_PURCHASE', 'VIP_RENEWAL'].includes(text('kind'));
  const currency = text('currency');
  // One rule for both amounts: a refund never reads a hundred times as large as it was.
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
    icon: isMembership ? crown : coin,
    look: refunded > 0 ? 'paidBack' : isMembership ? 'membership' : 'credits',
  };
}

/** The membership that an order has bought. */
function stretchOf({ extended, membership_end, membership_revoked, membership_start }: JsonObject): string[] {
  const start = jsonIntOrNull(membership_start);
  if (start === undefined) return [];
  const suffix = membership_revoked === true ? '（权益已撤销）' : extended === true ? '（续购顺延）' : '';
  const end = formatTimestamp(jsonIntOrNull(membership_end), true);
  return [`有效期 ${formatTimestamp(start, true)} — ${end}${suffix}`];
}
