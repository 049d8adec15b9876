import { badRequest, type Call, type Json, openPost, post, Refusal, type Route } from '../core/area.ts';
import { textOf, trimmed } from '../core/values.ts';
import type { Account } from './account.ts';
import type { AccountDesk } from './desk.ts';
import { openStep } from './gates.ts';
import { confirmPassword } from './passwords.ts';
import { deviceOf } from './sessions.ts';

/** The account that somebody has named, if the password is right. Sign-in and appeals count wrong ones apart. */
export async function confirmed(
  account: Account | undefined,
  password: string,
  count: 'wrongPasswords' | 'wrongAtAppeals',
  now: number,
): Promise<Account> {
  const wrong = '账号或密码不正确。';
  if (!account) throw new Refusal(400, 'wrong_password', wrong);
  await confirmPassword(account, password, () => account[count], now, wrong);
  return account;
}

/** The account that someone signs in to with what he has typed. */
export const accountBySignIn = (
  { book, now }: AccountDesk,
  name: string,
  dialCode: string,
  password: string,
): Promise<Account> => confirmed(book.bySignInName(name, dialCode), password, 'wrongPasswords', now);

/** Opens a session for the calling device. Gives the reply that all ways of signing in share. */
export function openSession(desk: AccountDesk, account: Account, call: Call): Json {
  if (account.banned) {
    throw new Refusal(403, 'account_restricted', '账号已被停用，可以提交申诉。', { appeal_url: '/appeal' });
  }
  return {
    ...desk.sessions.open(account.id, deviceOf(call)),
    user: { user_id: account.id, display_name: account.displayName, username: account.handle },
    next_url: openStep(account)?.path ?? '/',
  };
}

export const signInRoutes = (desk: AccountDesk): Route[] => [
  openPost('/api/app/v1/auth/login', async (call) => {
    const { body } = call;
    const name = trimmed(body.email);
    const password = textOf(body.password);
    if (!name || !password) throw badRequest('请输入手机号或邮箱和密码。');
    return openSession(desk, await accountBySignIn(desk, name, textOf(body.dial_code), password), call);
  }),

  openPost('/api/app/v1/auth/refresh', ({ body }) => desk.sessions.refresh(textOf(body.refresh_token))),

  openPost('/api/app/v1/auth/logout', ({ body }) => {
    desk.sessions.signOut(textOf(body.refresh_token));
    return {};
  }),

  post('/api/app/v1/auth/web-session', (call) => ({ code: desk.sessions.issueWebCode(call.sessionId) })),
];
