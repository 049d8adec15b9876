import type { HasLeft } from '../core/leavers.ts';
import { withdrawFile } from '../core/picture-files.ts';
import { addressOf, type Target } from './codes.ts';
import type { AccountDesk } from './desk.ts';
import { forgetRequests } from './recovery.ts';

/**
 * Removes the accounts whose deletion is due, and gives a test for the users whose data the other areas have
 * to delete. The first search covers everybody deleted earlier too, as some of their data may be left.
 */
export function createLeaverSearch({ book, codes, context }: AccountDesk): () => HasLeft | undefined {
  let isFirst = true;
  return () => {
    const leavers = book.removeLeavers();
    if (leavers.length === 0 && !isFirst) return undefined;
    isFirst = false;

    const targets = leavers.flatMap(({ phone, pendingPhone, email, pendingEmail }): Target[] => [
      ...[phone, pendingPhone].flatMap((one) => (one ? [{ phone: one }] : [])),
      ...[email, pendingEmail].flatMap((one) => (one ? [{ email: one }] : [])),
    ]);
    // An address that they had not confirmed may belong to another account, whose data stays.
    const addresses = new Set(targets.filter((one) => !book.byTarget(one)).map(addressOf));
    codes.forget(addresses);
    forgetRequests(context.store, addresses);
    for (const { avatarUrl } of leavers) withdrawFile(context.store, avatarUrl);

    const present = new Set(book.all.map(({ id }) => id));
    return (userId) => userId > 0 && !present.has(userId);
  };
}
