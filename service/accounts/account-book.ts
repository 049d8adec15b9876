import { createHash } from 'node:crypto';
import { notFound, type ServiceContext } from '../core/area.ts';
import { dropFrom } from '../core/lists.ts';
import { type Account, newAccount, type Phone } from './account.ts';
import type { Target } from './codes.ts';
import { sampleAccounts } from './samples.ts';

/** A phone number without blanks and dashes, or nothing when it can't be one. */
export function readPhone(dial: string, number: string): Phone | undefined {
  const phone = { dial: dial.replace(/\D/g, '') || '86', number: number.replace(/[\s()-]/g, '') };
  const shape = phone.dial === '86' ? /^1[3-9]\d{9}$/ : /^\d{5,14}$/;
  return shape.test(phone.number) ? phone : undefined;
}

export const readEmail = (text: string): string | undefined =>
  text.length <= 254 && /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(text) ? text.toLowerCase() : undefined;

const isSamePhone = (a: Phone | null, b: Phone) => a?.dial === b.dial && a.number === b.number;

/** A hash of a handle, which is all that is kept of it once its account is deleted. */
const traceOf = (handle: string) => createHash('sha256').update(handle.toLowerCase()).digest('base64url');

/** How long a deletion can be taken back. */
export const coolingDays = 15;
export const deletionDueAt = (askedAt: number) => askedAt + coolingDays * 24 * 60 * 60_000;

/** All users of the service. */
export class AccountBook {
  readonly #data: { lastId: number; accounts: Account[]; takenHandles?: string[] };
  readonly #context: ServiceContext;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#data = context.store.section('accounts', () => {
      const accounts = sampleAccounts(context.now().getTime());
      return { lastId: Math.max(...accounts.map((one) => one.id)), accounts };
    });
    // Data written by an older version may lack fields that accounts have got since.
    for (const one of this.#data.accounts) Object.assign(one, newAccount(one.id, one.createdAt, one));
  }

  get all(): readonly Account[] {
    return this.#data.accounts;
  }

  /** Removes the accounts whose waiting period for deletion is over, and gives them. */
  removeLeavers(): Account[] {
    const now = this.#context.now().getTime();
    const isDue = (one: Account) => one.deletionAskedAt !== null && deletionDueAt(one.deletionAskedAt) <= now;
    const leavers = this.#data.accounts.filter(isDue);
    if (leavers.length > 0) {
      const handles = leavers.flatMap(({ handle, formerHandles }) => [handle, ...formerHandles]);
      this.#data.takenHandles = [...(this.#data.takenHandles ?? []), ...handles.map(traceOf)];
      dropFrom(this.#data.accounts, isDue);
    }
    return leavers;
  }

  /** A handle stays taken after its account is deleted: printed links must not lead to somebody else. */
  isHandleFree(handle: string, account?: Account): boolean {
    const owner = this.byHandle(handle);
    return owner ? owner === account : !this.#data.takenHandles?.includes(traceOf(handle));
  }

  find(id: number): Account | undefined {
    return this.all.find((one) => one.id === id);
  }

  get(id: number): Account {
    const account = this.find(id);
    if (!account) throw notFound('用户不存在。');
    return account;
  }

  byPhone(phone: Phone): Account | undefined {
    return this.all.find((one) => isSamePhone(one.phone, phone));
  }

  byEmail(email: string): Account | undefined {
    return this.all.find((one) => one.email !== '' && one.email === email.toLowerCase());
  }

  byTarget(target: Target): Account | undefined {
    return 'phone' in target ? this.byPhone(target.phone) : this.byEmail(target.email);
  }

  /** By the present handle or one given up earlier. */
  byHandle(handle: string): Account | undefined {
    const name = handle.replace(/^@/, '').toLowerCase();
    const accounts = this.all;
    return (
      accounts.find((one) => one.handle.toLowerCase() === name) ??
      accounts.find((one) => one.formerHandles.includes(name))
    );
  }

  /** What people type to sign in: an e-mail address or a phone number. */
  bySignInName(name: string, dial: string): Account | undefined {
    if (name.includes('@')) return this.byEmail(name);
    const phone = readPhone(dial, name);
    return phone && this.byPhone(phone);
  }

  add(fields: Partial<Account>): Account {
    const make = () => newAccount(++this.#data.lastId, this.#context.now().getTime(), fields);
    let account = make();
    // Somebody may have chosen the name that comes with an id.
    while (!this.isHandleFree(account.handle)) account = make();
    this.#data.accounts.push(account);
    return account;
  }
}
