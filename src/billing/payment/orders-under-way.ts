import type { ReadonlySignal } from '@preact/signals';
import type { SecureStorage } from '../../platform/secure-storage.ts';
import { draftOwner } from '../../state/draft-store.ts';

interface Buyer {
  readonly account: ReadonlySignal<{ readonly uid: number } | undefined>;
  readonly deps: { readonly secureStorage: SecureStorage };
}

/** Where this phone notes the orders of its user. Without a network only the phone knows who that is. */
export async function ordersKey({ account, deps }: Buyer): Promise<string> {
  const owner = account.peek()?.uid ?? (await draftOwner(deps.secureStorage).catch(() => 0));
  return `payment_${owner}`;
}

/** Whether an earlier run has left orders whose end nobody has heard of. */
export async function hasOrdersUnderWay(buyer: Buyer): Promise<boolean> {
  const noted = await buyer.deps.secureStorage.read(await ordersKey(buyer)).catch(() => undefined);
  return noted !== undefined;
}
