/*
 * Tests SignInState with a scripted service and mock functions in place of the sheet, the dialog
 * and the app. The signIn helper gives one fixed answer to every request, so a test varies the
 * answer and the typed text and then looks at the requests, the mocks and the error. Together the
 * cases cover what is sent, what holds a request back and where each kind of refusal leads.
 */
import { expect, test, vi } from 'vitest';
import type { SignInResult } from '../../app-scope.ts';
import { testClient } from '../../net/test-client.ts';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { SignInState } from './sign-in-state.ts';

/**
 * The least that a successful answer needs here: no user and no lifetime, which single tests add.
 */
const session = { ok: true, access_token: 'a', refresh_token: 'r' };

/**
 * The agreement box starts unticked, so the first complete submit calls ask, and agrees decides
 * how that ends.
 */
async function signIn(answer: TestAnswer, agrees = true) {
  const { client, phone, tokens } = await testClient(() => answer, { signedIn: false });
  const adoptSignIn = vi.fn(async (_: SignInResult) => {});
  const requireUpdate = vi.fn();
  const ask = vi.fn(async () => agrees);
  const offerAppeal = vi.fn(async () => {});
  const state = new SignInState({ api: client, adoptSignIn, requireUpdate }, ask, offerAppeal);
  return { state, client, phone, tokens, adoptSignIn, requireUpdate, ask, offerAppeal };
}

test('the account is trimmed, the password is not; only phone numbers take a dial code', async () => {
  // A next_url starting with two slashes would lead to another host. It must come out as '/', as
  // checked at the end, and the username missing here must become an empty handle.
  const reply = { ...session, user: { user_id: 7, display_name: '小满' }, next_url: '//evil.test' };
  const { state, phone, tokens, adoptSignIn, ask } = await signIn({ json: reply });
  state.account.value = ' 13800138000 ';
  state.password.value = ' p ';
  await state.submit();
  // The password and the agreement are still set from the first round, so this submit goes through
  // without a second question; that is why ask is expected just once.
  state.account.value = 'a@example.com';
  await state.submit();
  expect(phone.requests.map((request) => request.json)).toMatchObject([
    { email: '13800138000', password: ' p ', dial_code: '86', platform: 'android' },
    { email: 'a@example.com' },
  ]);
  // toMatchObject overlooks additional fields, so the missing dial code needs a check of its own.
  expect(phone.requests[1]?.json).not.toHaveProperty('dial_code');
  expect(phone.requests[0]?.headers).not.toHaveProperty('authorization');
  expect(ask).toHaveBeenCalledTimes(1);
  expect((await tokens.read())?.accessToken).toBe('a');
  expect(adoptSignIn.mock.calls[0]?.[0]).toEqual({
    account: { uid: 7, displayName: '小满', handle: '' },
    nextPath: '/',
  });
});

// All rows use the default dial code '86'. A prefix written as +86 or 0086 is dropped, also in
// full-width digits, and so are invisible direction marks. The same digits without a plus or zeros
// stay whole, another country's number keeps its plus, and a name that merely contains digits is
// not touched.
test.each([
  ['+86 138-0013-8000', '13800138000'],
  ['００８６１３８００１３８０００', '13800138000'],
  ['\u202d138 0013 8000\u202c', '13800138000'],
  ['8613800138000', '8613800138000'],
  ['+852 5123 0006', '+85251230006'],
  ['lin-xia 86', 'lin-xia 86'],
  ['lin＠example.com', 'lin@example.com'],
])('whoever signs in as "%s" is looked for as "%s"', async (typed, sent) => {
  const { state, phone } = await signIn({ json: session });
  state.account.value = typed;
  state.password.value = 'p';
  await state.submit();
  expect(phone.requests[0]?.json).toMatchObject({ email: sent });
});

// One answer gives a lifetime of an hour and the other gives none. In both cases the session must
// still count as fresh after 30 minutes, so no request for new tokens slips in before the tap.
test.each([{ expires_in: 3600 }, {}])(
  'half an hour after signing in, one tap sends one request (%o)',
  async (life) => {
    const { state, client, phone } = await signIn({ json: { ...session, ...life } });
    state.account.value = 'a@example.com';
    state.password.value = 'p';
    await state.submit();
    phone.advance(30 * 60_000);
    await client.requestJson('POST', '/api/tap');
    expect(phone.requests.map(({ url }) => url.pathname)).toEqual(['/api/app/v1/auth/login', '/api/tap']);
  },
);

// Two obstacles in turn: an account of nothing but spaces counts as empty after trimming, and then
// a complete form meets a user who declines the agreement. The list of requests stays empty
// through both, and the declined box stays unticked.
test('nothing is sent without an account, a password and the agreement', async () => {
  const { state, phone } = await signIn({ json: session }, false);
  state.account.value = '  ';
  state.password.value = 'x';
  await state.submit();
  expect(state.errorText.value).toBe('请输入手机号或邮箱和密码。');
  state.account.value = 'a@example.com';
  await state.submit();
  expect(phone.requests).toEqual([]);
  expect(state.agreed.value).toBe(false);
});

test('a refusal is shown and the form stays; an old version leads to the update page', async () => {
  const refused = await signIn({ status: 400, json: { ok: false, code: 'wrong', message: '密码不对' } });
  refused.state.account.value = 'a@example.com';
  refused.state.password.value = 'x';
  await refused.state.submit();
  expect(refused.state.errorText.value).toBe('密码不对');
  // After a refusal the form must be ready for another try: no longer busy, and with the password
  // still in place.
  expect([refused.state.busy.value, refused.state.password.value]).toEqual([false, 'x']);

  // Status 426 is enough by itself, as this answer has no error code. The address goes to
  // requireUpdate, and the empty error text shows that the failure counted as handled.
  const old = await signIn({ status: 426, json: { ok: false, download_url: 'https://tavlo.test/app' } });
  old.state.account.value = 'a@example.com';
  old.state.password.value = 'x';
  await old.state.submit();
  expect(old.requireUpdate).toHaveBeenCalledWith('https://tavlo.test/app');
  expect(old.state.errorText.value).toBe('');
});

test('a disabled account is led to its appeal', async () => {
  const json = { ok: false, code: 'account_restricted', message: '账号已被停用' };
  const { state, offerAppeal } = await signIn({ status: 403, json });
  state.account.value = 'a@example.com';
  state.password.value = 'x';
  await state.submit();
  // The answer names no path, so the target '/appeal' comes from recoveryAction. The message is
  // expected as well, because it stays on the page beneath the dialog.
  expect(offerAppeal).toHaveBeenCalledWith(expect.objectContaining({ target: '/appeal' }));
  expect(state.errorText.value).toBe('账号已被停用');
});
