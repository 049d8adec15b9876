import { randomBytes } from 'node:crypto';
import type { SampleSignIn } from '../core/area.ts';
import type { Account } from './account.ts';
import { isPassword, storePassword } from './passwords.ts';
import { demoAccount, isSampleMember } from './samples.ts';

/**
 * A sample account whose password is known, if there is one. They begin with one that anybody can read in this
 * repository: if others can reach the app, those that still have it get a new one, which only this call tells.
 */
export async function offerSample(
  accounts: readonly Account[],
  isReachable: boolean,
): Promise<SampleSignIn | undefined> {
  const samples = accounts.filter(isSampleMember);
  // Most share one hash, and checking one takes a while.
  const hashes = new Map(samples.map(({ password }) => [password?.hash, password]));
  for (const [hash, stored] of hashes)
    if (!stored || !(await isPassword(stored, demoAccount.password))) hashes.delete(hash);
  const open = samples.filter(({ password }) => hashes.has(password?.hash));
  const [first] = open;
  if (!first) return undefined;
  const account = first.phone?.number ?? first.email;
  if (!isReachable) return { account, password: demoAccount.password };
  const password = randomBytes(9).toString('base64url');
  const stored = await storePassword(password);
  for (const one of open) one.password = stored;
  return { account, password };
}
