import { isJsonObject, type JsonObject, jsonIntOrNull, textOrEmpty } from '../values/json.ts';

/** Reads the contract for automatic monthly payments. For users without one the reply has no status. */
export function readAutoRenewContract(reply: JsonObject) {
  const status = textOrEmpty(reply.status);
  return {
    isActive: status === 'ACTIVE',
    /** The payment provider does not know of the cancellation yet. */
    isCancelled: status === 'CANCELLED',
    cancelledText: textOrEmpty(reply.cancelled_text),
    terminationText: textOrEmpty(reply.termination_text),
    /** The length of a single month that was paid without signing a contract. */
    unsignedDays: isJsonObject(reply.unsigned_paid) ? (jsonIntOrNull(reply.days) ?? 0) : undefined,
    periodEnd: jsonIntOrNull(reply.period_end),
    /** A charge is under way: it may still succeed, whatever is cancelled now. */
    charging: reply.charging === true,
    /** In fen: as signed, and as it is now. */
    contractAmount: jsonIntOrNull(reply.contract_amount),
    amount: jsonIntOrNull(reply.amount),
    priceChanged: reply.price_changed === true,
    canRefund: reply.can_refund === true,
  };
}
export type AutoRenewContract = ReturnType<typeof readAutoRenewContract>;
