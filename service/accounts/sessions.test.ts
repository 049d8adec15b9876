/*
 * Plays the parts of phones and tablets that sign in, renew their tokens and sign out, and checks
 * what the service answers them. Each test calls a service started just for it, so a session or a
 * count of wrong passwords from one test does not reach the next. Time moves by service.pass, in
 * minutes, which lets tokens and locks run out without waiting. Most checks read the code of a
 * reply, since that tells the app what to do next.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { startService } from '../test-service.ts';
import { newAccount } from './account.ts';
import { openStep } from './gates.ts';

let service: Awaited<ReturnType<typeof startService>>;
beforeEach(async () => {
  service = await startService();
});
afterEach(() => service.close());

const handle = (token: string) => service.call('GET', '/api/user/handle', { token });
const refresh = (token: string) =>
  service.call('POST', '/api/app/v1/auth/refresh', { body: { refresh_token: token } });

// Both sides lose the session when an old refresh token turns up late: the service can't tell
// which of the two holders is the real one.
test('a session lives by its refresh token, and a copied one ends it', async () => {
  const first = await service.signIn();
  expect((await handle(first.access_token)).json).toMatchObject({ ok: true, uid: 1001, handle: 'linxia' });

  // An access token lasts 3600 seconds, so 61 minutes are just past it, while the refresh token
  // still has weeks to run.
  service.pass(61);
  expect((await handle(first.access_token)).json.code).toBe('app_token_expired');
  const second = (await refresh(first.refresh_token)).json as typeof first;
  // This use is needed for what follows: it proves that the new tokens arrived. Without it the
  // first refresh token would still be taken as a repeat after a lost reply.
  expect((await handle(second.access_token)).status).toBe(200);

  expect((await refresh(first.refresh_token)).json.code).toBe('app_refresh_reused');
  expect((await handle(second.access_token)).json.code).toBe('session_revoked');
  // The newest refresh token fails too, because the end is marked on the session and is looked at
  // before the token's own state.
  expect((await refresh(second.refresh_token)).json.code).toBe('session_revoked');
});

// Both paths replace the tokens of the session. One body carries the fields of both, so the same
// steps can run for each.
test.each(['auth/refresh', 'settings/password'])('lost tokens of %s can be asked for again', async (path) => {
  const first = await service.signIn();
  const [old_password, new_password] = ['tavlo-demo-2026', 'tavlo-next-2027'];
  const body = { refresh_token: first.refresh_token, old_password, new_password };
  // The reply is dropped on purpose, as if it had been lost on the way.
  await service.call('POST', `/api/app/v1/${path}`, { token: first.access_token, body });
  // A second lost reply: the token first presented stays the replaced one, so asking twice works
  // as well as once.
  await refresh(first.refresh_token);
  const found = (await refresh(first.refresh_token)).json as typeof first;
  // Using a found token closes the way back, which is why the same refresh token is refused on the
  // next line.
  expect((await handle(found.access_token)).status).toBe(200);
  expect((await refresh(first.refresh_token)).json.code).toBe('app_refresh_reused');
});

// The Android rows also contain "Linux", so they pass only while Android is looked for first. The
// two Android tablets and phones differ by "Mobile" alone. The last row names no system, so the
// type falls back to a phone and the system to the device name sent in the body.
test.each([
  ['(Windows NT 10.0; Win64; x64) AppleWebKit/537.36 Chrome/130.0.0.0 Safari/537.36', '电脑 Windows'],
  ['(X11; Linux x86_64; rv:153.0) Gecko/20100101 Firefox/153.0', '电脑 Linux'],
  ['(Macintosh; Intel Mac OS X 10_15_7) Version/18.0 Safari/605.1.15', '电脑 macOS'],
  ['(iPhone; CPU iPhone OS 18_0 like Mac OS X) Mobile/15E148 Safari/604.1', '手机 iOS'],
  ['(Linux; Android 14; Pixel 7) Chrome/130.0.0.0 Mobile Safari/537.36', '手机 Android'],
  ['(Linux; Android 14; Tab) Chrome/130.0.0.0 Safari/537.36', '平板 Android'],
  ['', '手机 Android'],
])('a device is listed as what its browser names: %s', async (browser, expected) => {
  const { access_token: token } = await service.signIn(
    undefined,
    `Mozilla/5.0 ${browser} TavloApp/1 (android)`,
  );
  const { devices } = (await service.call('GET', '/api/user/devices', { token })).json;
  // An account can have several sessions, so the one that made this call is picked out.
  const { type_label, os } = (devices as Json[]).find((one) => one.is_current)!;
  expect(`${type_label} ${os}`).toBe(expected);
});

// A refresh adds an access token to the session and leaves the earlier ones to expire by
// themselves.
test('a request under way keeps its token over a refresh', async () => {
  const { access_token, refresh_token } = await service.signIn();
  await refresh(refresh_token);
  expect((await handle(access_token)).status).toBe(200);
});

// The phone signs out with a refresh token that is already spent. The session is found by its
// spent tokens too, and ending it stops its access tokens at once.
test('signing out ends this session alone, even with a token already traded in', async () => {
  const [phone, tablet] = [await service.signIn(), await service.signIn()];
  await refresh(phone.refresh_token);
  await service.call('POST', '/api/app/v1/auth/logout', { body: { refresh_token: phone.refresh_token } });
  expect((await handle(phone.access_token)).json.code).toBe('session_revoked');
  expect((await handle(tablet.access_token)).status).toBe(200);
});

test.each([
  ['', 'login_required'],
  ['made-up', 'app_token_invalid'],
])('the token "%s" is answered with %s', async (token, code) => {
  // The empty row sends no token at all, which is a different case from sending an unknown one.
  const reply = await service.call('GET', '/api/user/handle', token ? { token } : {});
  expect([reply.status, reply.json.code]).toEqual([401, code]);
});

// Had the right password not cleared the first four, the second wrong one of the next five would
// already meet the lock.
test('too many wrong passwords shut the door for a while, but a right one wipes out those before it', async () => {
  const signIn = (password: string) =>
    service.call('POST', '/api/app/v1/auth/login', { body: { email: '13800138000', password } });
  for (let tries = 0; tries < 4; tries++) await signIn('wrong');
  expect((await signIn('tavlo-demo-2026')).status).toBe(200);
  for (let tries = 0; tries < 5; tries++) expect((await signIn('wrong')).json.code).toBe('wrong_password');
  // While the door is shut even the right password is refused, with a status that differs from
  // that of a wrong one.
  const shut = await signIn('tavlo-demo-2026');
  expect([shut.status, shut.json.message]).toEqual([429, '密码输错次数过多，请 15 分钟后再试。']);
  service.pass(16);
  expect((await signIn('tavlo-demo-2026')).status).toBe(200);
});

// These accounts do get tokens, since they need them to take the open step. Other calls, such as
// the list of devices, are refused until it is done.
test.each([
  ['13800138001', '/register/profile', 'profile_required'],
  ['13800138002', '/account/consent?next=%2F', 'consent_required'],
  ['13800138005', '/account/deletion', 'account_deletion_pending'],
])('%s is led to %s and refused elsewhere', async (account, path, code) => {
  const { next_url, access_token } = await service.signIn(account);
  expect(next_url).toBe(path);
  const refused = await service.call('GET', '/api/user/devices', { token: access_token });
  expect([refused.status, refused.json.code]).toEqual([403, code]);
});

// The profile is not lost when consent comes first: its path travels, percent-encoded, as the next
// page of the consent path.
test('new terms lead on to the profile where both are open', () => {
  const account = { ...newAccount(1, 0, { profileDone: false }), agreed: {} };
  expect(openStep(account)?.path).toBe('/account/consent?next=%2Fregister%2Fprofile');
});

// The ban is checked before a session is opened, so the refusal carries no tokens.
test('a banned account gets no session but the way to its appeal', async () => {
  expect(await service.signIn('13800138003')).toMatchObject({
    ok: false,
    code: 'account_restricted',
    appeal_url: '/appeal',
  });
});
