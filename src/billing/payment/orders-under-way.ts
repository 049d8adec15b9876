import type { ReadonlySignal } from '@preact/signals';
import type { SecureStorage } from '../../platform/secure-storage.ts';
import { draftOwner } from '../../state/draft-store.ts';

interface Buyer {
  readonly account: ReadonlySignal<{ readonly uid: number } | undefined>;
  readonly deps: { readonly secureStorage: SecureStorage };
}

/**
 * The storage key for the user's orders. Without a network the account may not have loaded, but the phone
 * remembers whose it is.
 */
export async function ordersKey({ account, deps }: Buyer): Promise<string> {
  const owner = account.peek()?.uid ?? (await draftOwner(deps.secureStorage).catch(() => 0));
  return `payment_${owner}`;
}

/** Whether an earlier run of the app has left orders whose result the user has not been told. */
export async function hasOrdersUnderWay(buyer: Buyer): Promise<boolean> {
  const noted = await buyer.deps.secureStorage.read(await ordersKey(buyer)).catch(() => undefined);
  return noted !== undefined;
}
