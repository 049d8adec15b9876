/*
 * Plays whole sign-ups against a test client whose answers are scripted, and checks both the state
 * the page would show and the requests that went out. `signUp` loads the options first and then
 * gives the scripted answers in the order of the user's actions, so their order in a test must
 * match the calls below them. Password strength has a table of its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { passwordStrength } from './password-strength.ts';
import { SignUpState } from './sign-up-state.ts';

// The countdown ticks on timers, which vi moves, but measures time by the phone's clock, which
// `phone.advance` moves. Tests of it need both.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The second dial code has no `dial`; the tests below still end up with 852 as the code in use.
 */
const options = {
  ok: true,
  email_enabled: true,
  phone_enabled: true,
  dial_codes: [{ dial: 852, label: '中国香港' }, { label: '?' }],
  agreement_token: 'terms@2',
  consent: { training_default: true },
};
const session = { ok: true, access_token: 'a', refresh_token: 'r', next_url: '/register/profile' };

/** The sign-up page with its options; `answers` are given in turn to what the user does then. */
async function signUp(...answers: TestAnswer[]) {
  // GET requests get the options and use up no scripted answer. Once the answers run out, a plain
  // success is given.
  const { client, phone } = await testClient(
    ({ method }) => (method === 'GET' ? { json: options } : (answers.shift() ?? { json: { ok: true } })),
    { signedIn: false },
  );
  const adoptSignIn = vi.fn(async () => {});
  const state = new SignUpState({ api: client, adoptSignIn, requireUpdate: vi.fn() });
  await state.load();
  // Forgets the request for the options, so that `sent` starts with the user's first action.
  phone.requests.length = 0;
  const sent = () => phone.requests.map(({ url, json }) => [url.pathname.split('/').at(-1), json]);
  return { state, phone, adoptSignIn, sent };
}

test('an account is created by e-mail, with a code that had to be sent twice', async () => {
  const sentCode = { json: { ok: true, flow_token: 'f1', target: 'xi***@example.com', resend_after: 30 } };
  const { state, phone, adoptSignIn, sent } = await signUp(
    sentCode,
    { json: { ok: true, target: 'xi***@example.com' } },
    { status: 400, json: { ok: false, code: 'code_wrong', message: '验证码不正确' } },
    { json: { ok: true } },
    { json: session },
  );
  state.email.value = ' ｘiaoman＠example.com ';
  state.agreed.email.value = true;
  await state.sendCode('email');
  expect([state.step.value, state.target.value]).toEqual(['verify', 'xi***@example.com']);

  // The page slept while the user read the mail.
  phone.advance(25_000);
  // The timers move by one second, yet 25 have passed on the clock: 30 − 25 leaves 5. Counting
  // ticks instead would give 29.
  vi.advanceTimersByTime(1000);
  expect(state.countdown.secondsLeft.value).toBe(5);
  phone.advance(5000);
  vi.advanceTimersByTime(1000);
  expect(state.countdown.secondsLeft.value).toBe(0);
  await state.sendCode('email', true);
  // The second answer names no `resend_after`, so the wait falls back to 60.
  expect(state.countdown.secondsLeft.value).toBe(60);

  // The first check is refused and the typed code stays in the field; the same code then passes
  // with the next answer.
  state.code.value = '111111';
  await state.verifyCode();
  expect([state.step.value, state.errorText.value, state.code.value]).toEqual([
    'verify',
    '验证码不正确',
    '111111',
  ]);
  await state.verifyCode();
  // The password must arrive with its outer blanks, unlike the code, which is trimmed.
  state.password.value = ' twelve letters ';
  state.confirm.value = ' twelve letters ';
  state.isOfAge.value = true;
  // Comes from `training_default` in the options; the user's change to false is what must be sent.
  expect(state.allowsTraining.value).toBe(true);
  state.allowsTraining.value = false;
  await state.complete();

  const send = {
    method: 'email',
    email: 'xiaoman@example.com',
    agreement: true,
    agreement_token: 'terms@2',
  };
  expect(sent()).toEqual([
    ['send', send],
    ['send', { ...send, flow_token: 'f1' }],
    ['verify', { flow_token: 'f1', code: '111111' }],
    ['verify', { flow_token: 'f1', code: '111111' }],
    [
      'complete',
      expect.objectContaining({
        flow_token: 'f1',
        password: ' twelve letters ',
        confirm: ' twelve letters ',
        age_confirm: true,
        training_consent: false,
        device_type: 'phone',
      }),
    ],
  ]);
  // `nextPath` is the session's `next_url`; the answer describes no account, hence undefined.
  expect(adoptSignIn).toHaveBeenCalledWith({ account: undefined, nextPath: '/register/profile' });
});

test('a code that went out a moment ago can still be entered, and sent again the same way', async () => {
  // A refusal that carries a step and a token. It has no target and no `resend_after`, so the
  // address is built from what was typed and the wait is 60 seconds.
  const details = { step: 'verify', flow_token: 'f2' };
  const { state, sent } = await signUp({
    status: 429,
    json: { ok: false, code: 'rate_limited', message: '请稍后再试', ...details },
  });
  state.phone.value = '51230006';
  await state.sendCode('phone');
  expect([state.step.value, state.target.value, state.errorText.value]).toEqual([
    'verify',
    '+852 51230006',
    '请稍后再试',
  ]);
  expect(state.countdown.secondsLeft.value).toBe(60);
  await state.sendCode(state.method.value, true);
  // The token of the refusal, f2, must be used for the resend.
  expect(sent()[1]).toEqual([
    'send',
    expect.objectContaining({ method: 'phone', dial_code: '852', phone: '51230006', flow_token: 'f2' }),
  ]);

  // Restarting clears the countdown but keeps the typed number.
  await state.restart();
  expect([state.step.value, state.phone.value, state.countdown.secondsLeft.value]).toEqual([
    'start',
    '51230006',
    0,
  ]);
});

test('a password that is too long is refused, not cut', async () => {
  const { state, phone } = await signUp();
  // One character over the limit of 128; no request may go out.
  state.password.value = 'x'.repeat(129);
  await state.complete();
  expect(state.errorText.value).toBe('密码最多 128 位。');
  expect(phone.requests).toEqual([]);
});

// Length weighs most: eleven characters of four kinds score 1, while twelve lower-case letters
// score 2. Sixteen lower-case letters reach 3, the same as twelve with one capital, and 4 is the
// top.
test.each([
  ['', 0],
  ['Ab1!Ab1!Ab1', 1],
  ['abcdefghijkl', 2],
  ['abcdefghijk1!', 3],
  ['abcdefghijklmnop', 3],
  ['Abcdefghijkl', 3],
  ['Abcdefghij1!', 4],
  ['Abcdefghijklmn1!', 4],
])('the password "%s" has strength %i', (password, strength) => {
  expect(passwordStrength(password)).toBe(strength);
});

// The first answer is lost on the way, so the account may exist already. The second try is told
// that the flow has expired, and a login with the same password follows.
test('an account whose answer was lost signs in with its password instead of being refused', async () => {
  const ended = { ok: false, code: 'flow_expired', message: '操作已超时' };
  const { state, adoptSignIn, sent } = await signUp(
    { fault: 'socket' },
    { status: 400, json: ended },
    { json: session },
    { status: 400, json: ended },
  );
  state.phone.value = '13900001111';
  state.password.value = 'twelve letters';
  await state.complete();
  expect([adoptSignIn.mock.calls.length, state.errorText.value]).toEqual([
    0,
    '网络连接失败，请检查网络后重试。',
  ]);
  await state.complete();
  expect(adoptSignIn).toHaveBeenCalledOnce();
  // The login carries the phone number in its `email` field, with the dial code beside it.
  expect(sent().at(-1)).toEqual([
    'login',
    expect.objectContaining({ email: '13900001111', dial_code: '852', password: 'twelve letters' }),
  ]);
  // This time the expired flow is not followed by a login: its message is shown and the user is
  // back at the first step.
  await state.complete();
  expect([state.step.value, state.errorText.value]).toEqual(['start', '操作已超时']);
});
