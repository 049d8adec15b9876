import { randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { longestPassword } from '../../src/account/auth/password-length.ts';
import { badRequest, Refusal } from '../core/area.ts';
import { dropFrom } from '../core/lists.ts';
import { isRecent } from '../core/moments.ts';
import { takeTurns } from '../core/turns.ts';
import { isLonger } from '../core/values.ts';
import type { Account } from './account.ts';

const triesAllowed = 5;
const triesWindow = 15 * 60_000;

export interface StoredPassword {
  readonly salt: string;
  readonly hash: string;
}

const derive = promisify<string, string, number, Buffer>(scrypt);
const hashBytes = 32;
const hashOf = (password: string, salt: string) => derive(password.normalize('NFKC'), salt, hashBytes);
const newSalt = () => randomBytes(16).toString('hex');

/**
 * One hash at a time, beside the thread that answers requests, and each account in turn. Others are answered
 * meanwhile: what was checked before may no longer hold.
 */
const inTurn = takeTurns(1);

export const storePassword = (password: string): Promise<StoredPassword> =>
  inTurn(async () => {
    const salt = newSalt();
    return { salt, hash: (await hashOf(password, salt)).toString('hex') };
  });

/** For the sample accounts of the first start, when nobody waits for the thread. */
export function storePasswordAtOnce(password: string): StoredPassword {
  const salt = newSalt();
  return { salt, hash: scryptSync(password.normalize('NFKC'), salt, hashBytes).toString('hex') };
}

export const isPassword = async (stored: StoredPassword, password: string): Promise<boolean> =>
  timingSafeEqual(Buffer.from(stored.hash, 'hex'), await hashOf(password, stored.salt));

/** Refuses what may not become a password; `least`: one of `shortestPassword`. */
export function checkNewPassword(password: string, least: number): void {
  if (!isLonger(password, least - 1) || isLonger(password, longestPassword))
    throw badRequest(`密码需要 ${least}–${longestPassword} 位。`, 'password_invalid');
  if (password !== password.trim()) throw badRequest('密码首尾不能有空格。', 'password_invalid');
  if (new Set(password).size < 4) throw badRequest('密码太简单，请换一个。', 'password_invalid');
}

/**
 * Checks the password of an account. `failures` gives the times of wrong ones, in this session or on this way of
 * signing in: after too many, none is taken there for a while. Tries run one after another, or many at once would
 * pass that limit.
 */
export const confirmPassword = (
  account: Account,
  password: string,
  failures: () => number[],
  now: number,
  wrong: string,
): Promise<void> =>
  inTurn(async () => {
    const earlier = failures();
    dropFrom(earlier, (time) => !isRecent(time, now, triesWindow));
    if (earlier.length >= triesAllowed) {
      const minutes = Math.ceil((earlier[0]! + triesWindow - now) / 60_000);
      throw new Refusal(429, 'rate_limited', `密码输错次数过多，请 ${minutes} 分钟后再试。`);
    }
    const stored = account.password;
    const isRight = stored !== null && (await isPassword(stored, password));
    if (isRight && account.password === stored) failures().length = 0;
    else {
      failures().push(now);
      throw new Refusal(400, 'wrong_password', wrong);
    }
  }, account.id);
