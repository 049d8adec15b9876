import type { ReadonlySignal } from '@preact/signals';
import type { JsonObject } from '../values/json.ts';
import { isMember } from './is-member.ts';

/** Calls `listener` when the user becomes a member or stops being one. Gives the undo. */
export function onMembershipChange(
  billingAccount: ReadonlySignal<JsonObject | undefined>,
  listener: () => void,
): () => void {
  let wasVip: boolean | undefined;
  return billingAccount.subscribe((billing) => {
    const isVip = billing && isMember(billing);
    if (wasVip !== undefined && isVip !== undefined && isVip !== wasVip) listener();
    wasVip = isVip;
  });
}
