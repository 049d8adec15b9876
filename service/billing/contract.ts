import type { Json } from '../core/area.ts';
import { planOf } from './catalogue.ts';

const minute = 60_000;
const hour = 60 * minute;
const day = 24 * hour;

/** A charge begins this long before the period ends, and the bank takes its time over it. */
const chargeLeadMs = day;
const chargeMs = 12 * hour;
/** The payment provider takes note of a cancellation within this time. */
const syncMs = 10 * minute;
const refundDays = 7;

/** The contract for automatic monthly payments. Times are in milliseconds. */
export interface Contract {
  readonly plan: string;
  /** In fen, as it was signed. */
  readonly amount: number;
  /** 'UNSIGNED': the month was paid in a way that signs nothing. */
  state: 'ACTIVE' | 'CANCELLED' | 'ENDED' | 'UNSIGNED';
  /** The order that has paid for the present period, and when. */
  order: number;
  paid: number;
  period_end: number;
  /** While a charge is under way: when the bank answers. It does so whatever is cancelled meanwhile. */
  charged?: number;
  cancelled?: number;
  /** Why it has ended. */
  reason?: string;
}

const isCharging = ({ charged }: Contract): boolean => charged !== undefined;

/** When the charge for the period after the present one begins. */
export const nextChargeAt = ({ period_end }: Contract): number => period_end - chargeLeadMs;

/** At a price that is no more, the contract charges nothing further. */
const isOldPrice = ({ plan, amount }: Contract): boolean => amount !== planOf(plan)?.minor;

/** Nobody buys a membership beside a contract that runs. */
export const isRunning = (contract: Contract): boolean => contract.state === 'ACTIVE' || isCharging(contract);

/** Whether a further month is charged without anybody buying it. */
export const renews = (contract: Contract): boolean =>
  isCharging(contract) || (contract.state === 'ACTIVE' && !isOldPrice(contract));

export const isRefundable = (contract: Contract, now: number): boolean =>
  contract.state === 'ACTIVE' && !isCharging(contract) && now - contract.paid < refundDays * day;

/**
 * Brings a contract up to date: begins charges when they are due, and ends it where it has run out. Calls
 * `charge` with the moment at which a charge has succeeded.
 */
export function catchUpWith(contract: Contract, now: number, charge: (at: number) => void): void {
  for (;;) {
    const begins = nextChargeAt(contract);
    if (contract.charged !== undefined && contract.charged <= now) {
      const at = contract.charged;
      delete contract.charged;
      charge(at);
    } else if (!isCharging(contract) && renews(contract) && begins <= now) {
      contract.charged = begins + chargeMs;
    } else break;
  }
  if (contract.state === 'CANCELLED' && (contract.cancelled ?? 0) + syncMs <= now) {
    Object.assign(contract, { state: 'ENDED', reason: '自动续费已取消' });
  }
  if (contract.state === 'ACTIVE' && isOldPrice(contract) && contract.period_end <= now) {
    Object.assign(contract, { state: 'ENDED', reason: '连续包月价格已调整' });
  }
}

/**
 * The reply that the app reads; empty for users without a contract. It stands beside the membership: `isPaidApart`
 * says that this has been paid for without the contract, whose end then says nothing about it.
 */
export function describeContract(contract: Contract | undefined, now: number, isPaidApart: boolean): Json {
  if (!contract) return {};
  const { state, plan, amount, reason } = contract;
  const { minor = amount, days = 0 } = planOf(plan) ?? {};
  if (state === 'UNSIGNED') return { status: 'NONE', unsigned_paid: {}, days };
  return {
    status: state,
    period_end: Math.floor(nextChargeAt(contract) / 1000),
    contract_amount: amount,
    amount: minor,
    price_changed: isOldPrice(contract),
    charging: isCharging(contract),
    can_refund: isRefundable(contract, now),
    cancelled_text: state === 'CANCELLED' ? '自动续费已取消' : '',
    termination_text: state === 'ENDED' && !isPaidApart ? (reason ?? '') : '',
  };
}
