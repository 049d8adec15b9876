/*
 * Signs browsers in and out. The app arrives with a web code, and the login form has one issued
 * for the session it opens, so both end in `enter`, which swaps the code for a session and sets
 * the cookie. Targets taken from a request go through `nextPath` before they are used in a
 * redirect or the form.
 */
import { validateInAppPath } from '../../src/net/in-app-path.ts';
import type { AccountDesk } from '../accounts/desk.ts';
import { deviceOf } from '../accounts/sessions.ts';
import { accountBySignIn } from '../accounts/sign-in.ts';
import { type Call, openGet, openPost, Refusal, type Route, redirect } from '../core/area.ts';
import { textOf, trimmed } from '../core/values.ts';
import { html } from './markup.ts';
import { asPage, sitePage } from './site-page.ts';

/**
 * With 0 seconds the browser drops the cookie at once, which is how `/logout` uses it.
 */
const cookie = (value: string, seconds: number) =>
  `tavlo_web=${value}; Path=/; Max-Age=${seconds}; HttpOnly; Secure; SameSite=Lax`;

/** A path that a header can carry; anything else leads home. */
function nextPath(text: string | null): string {
  const path = validateInAppPath(text);
  if (!path) return '/';
  // The host is there only because `URL` needs a base; it isn't part of the result. Parsing also
  // percent-encodes letters that a header can't hold.
  const { pathname, search, hash } = new URL(path, 'https://service');
  // Has to be checked after parsing, since resolving `..` can leave two slashes in front, and a
  // browser reads what follows them as a host.
  return pathname.startsWith('//') ? '/' : pathname + search + hash;
}

function enter(desk: AccountDesk, code: string, next: string) {
  // A code works once, so reloading this address later is refused.
  const session = desk.sessions.takeWebCode(code);
  if (!session) throw new Refusal(401, 'web_code_invalid', '登录已过期，请重新打开这个页面。');
  return redirect(next, { 'set-cookie': cookie(session, 30 * 24 * 3600), 'cache-control': 'no-store' });
}

function signInPage(call: Call, next: string, error = '', account = '') {
  const body = html`<h1>登录</h1><p class="lead">登录后可以继续打开刚才的页面。</p>
${error && html`<p class="error" role="alert">${error}</p>`}
<form method="post" action="/login"><input type="hidden" name="next" value="${next}">
<label>手机号 / 邮箱<input name="account" autocomplete="username" value="${account}" required></label>
<label>密码<input name="password" type="password" autocomplete="current-password" required></label>
<button>登录</button></form>`;
  return sitePage(call, '登录', body, error ? 400 : 200);
}

async function signIn(desk: AccountDesk, call: Call) {
  // Checked again although the form was given a checked path, because the field comes back from
  // the browser.
  const next = nextPath(textOf(call.body.next));
  const name = trimmed(call.body.account);
  try {
    const account = await accountBySignIn(desk, name, '86', textOf(call.body.password));
    if (account.banned) throw new Refusal(403, 'account_restricted', '账号已被停用，可以在 App 里提交申诉。');
    const { session_id } = desk.sessions.open(account.id, { ...deviceOf(call), browser: '浏览器' });
    return enter(desk, desk.sessions.issueWebCode(session_id), next);
  } catch (error) {
    // Refusals, the one for banned accounts included, bring the form back with the account name
    // filled in but not the password. Other errors go on to the caller.
    if (!(error instanceof Refusal)) throw error;
    return signInPage(call, next, error.message, name);
  }
}

/** How the web pages know who looks at them. */
export const sessionPages = (desk: AccountDesk): Route[] => [
  openGet(
    '/app/session',
    asPage(({ query }) => enter(desk, query.get('code') ?? '', nextPath(query.get('next')))),
  ),
  openGet('/login', (call) => {
    const next = nextPath(call.query.get('next'));
    return call.userId ? redirect(next) : signInPage(call, next);
  }),
  openPost('/login', (call) => signIn(desk, call)),
  openPost('/logout', ({ userId, sessionId }) => {
    // Ends just the session that this request came with, not the user's others.
    desk.sessions.end(userId, ({ id }) => id === sessionId, '已退出登录，请重新登录。');
    return redirect('/', { 'set-cookie': cookie('', 0) });
  }),
];
