import type { Json } from '../core/area.ts';
import { planOf, signingProvider, tierOf } from './catalogue.ts';
import type { Contract } from './contract.ts';

/** One purchase. Times are in seconds where the app reads them, else in milliseconds. */
export interface Order {
  readonly id: number;
  readonly user_id: number;
  readonly kind: 'VIP_PURCHASE' | 'VIP_RENEWAL' | 'AI_TOPUP';
  /** The id of the plan, or the price of the tier. */
  readonly item: string;
  readonly provider: string;
  readonly amount: number;
  readonly created: number;
  /** The buyer's own name for this purchase: sent again, it leads to this order. */
  readonly key: string;
  /** Opens the pay page without a session. */
  readonly pass: string;
  status: 'PENDING' | 'PAID' | 'FAILED' | 'CANCELLED' | 'EXPIRED' | 'REFUNDED';
  refunded: number;
  /** Set when the order is paid, but the provider reports it only from this time on. */
  told_from?: number;
  /** The membership that it has bought. */
  stretch?: { readonly start: number; readonly end: number; readonly extended: boolean };
}

export interface SalesData {
  lastId: number;
  readonly orders: Order[];
  readonly contracts: Record<string, Contract>;
}

const seconds = (time: number) => Math.floor(time / 1000);

/** As the buyer's records show it. */
export function orderRecord(order: Order): Json & { readonly id: number } {
  const { id, kind, status, provider, amount, refunded, created, stretch } = order;
  return {
    ...{ id, kind, status, provider, amount, refunded, created, currency: 'CNY' },
    ...(stretch && {
      membership_start: seconds(stretch.start),
      membership_end: seconds(stretch.end),
      membership_revoked: status === 'REFUNDED',
      extended: stretch.extended,
    }),
  };
}

/** What the plan is called as it was paid: only one provider signs a contract for further months. */
export function planText({ item, provider }: Order): string {
  const { name = '', days = 0, renews = false } = planOf(item) ?? {};
  return renews && provider !== signingProvider ? `单次 ${days} 天` : name;
}

/** What was bought, in words. */
export function itemText(order: Order): string {
  if (order.kind === 'AI_TOPUP') return `${tierOf(Number(order.item))?.credits ?? 0} 积分`;
  return `高级会员 · ${planText(order)}`;
}
