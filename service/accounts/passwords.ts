import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';
import { longestPassword } from '../../src/account/auth/password-length.ts';
import { badRequest, Refusal } from '../core/area.ts';
import { dropFrom } from '../core/lists.ts';
import { isRecent } from '../core/moments.ts';
import { isLonger } from '../core/values.ts';
import type { Account } from './account.ts';

const triesAllowed = 5;
const triesWindow = 15 * 60_000;

export interface StoredPassword {
  readonly salt: string;
  readonly hash: string;
}

const hashOf = (password: string, salt: string) => scryptSync(password.normalize('NFKC'), salt, 32);

export function storePassword(password: string): StoredPassword {
  const salt = randomBytes(16).toString('hex');
  return { salt, hash: hashOf(password, salt).toString('hex') };
}

const isPassword = (stored: StoredPassword, password: string): boolean =>
  timingSafeEqual(Buffer.from(stored.hash, 'hex'), hashOf(password, stored.salt));

/** Refuses what may not become a password; `least`: one of `shortestPassword`. */
export function checkNewPassword(password: string, least: number): void {
  if (!isLonger(password, least - 1) || isLonger(password, longestPassword))
    throw badRequest(`密码需要 ${least}–${longestPassword} 位。`, 'password_invalid');
  if (password !== password.trim()) throw badRequest('密码首尾不能有空格。', 'password_invalid');
  if (new Set(password).size < 4) throw badRequest('密码太简单，请换一个。', 'password_invalid');
}

/**
 * Checks the password of an account. `failures` are the times of wrong ones, in this session or on this way of
 * signing in: after too many, none is taken there for a while.
 */
export function confirmPassword(
  account: Account,
  password: string,
  failures: number[],
  now: number,
  wrong: string,
): void {
  dropFrom(failures, (time) => !isRecent(time, now, triesWindow));
  if (failures.length >= triesAllowed) {
    const minutes = Math.ceil((failures[0]! + triesWindow - now) / 60_000);
    throw new Refusal(429, 'rate_limited', `密码输错次数过多，请 ${minutes} 分钟后再试。`);
  }
  if (account.password && isPassword(account.password, password)) failures.length = 0;
  else {
    failures.push(now);
    throw new Refusal(400, 'wrong_password', wrong);
  }
}
