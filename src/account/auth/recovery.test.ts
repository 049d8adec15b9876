/*
 * Drives RecoveryState against a scripted service and checks which step it ends on, what stays in
 * the fields and what was sent. The recover helper loads the config first, as the page would, and
 * leaves the answers to all later requests to the test. The cases cover an ended flow, a lost
 * answer, an answer that comes too late and the manual request.
 */
import { expect, test, vi } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import { deferred, type TestAnswer, type TestService } from '../../platform/test-dependencies.ts';
import { RecoveryState } from './recovery-state.ts';

/**
 * Answers each GET with the config itself, so the service given by a test sees just the requests
 * that send something. The config names no dial codes, which leaves the default '86' in place.
 */
async function recover(service: TestService) {
  const { client, phone } = await testClient(
    (request) => (request.method === 'GET' ? { json: { ok: true, sms_enabled: true } } : service(request)),
    { signedIn: false },
  );
  const state = new RecoveryState({ api: client, adoptSignIn: vi.fn(), requireUpdate: vi.fn() });
  await state.load();
  return { state, phone };
}

const sentCode = { json: { ok: true, flow_token: 'f1', target: '+86 138****8000' } };

test('a flow that has ended starts again with the message', async () => {
  const ended = { ok: false, code: 'code_expired', message: '验证码已失效' };
  // The code is sent without trouble, and the check that follows is refused with one of the codes
  // in flowEnded. The step goes back, but the message and the typed number must survive.
  const { state } = await recover(({ url }) =>
    url.pathname.endsWith('send') ? sentCode : { status: 400, json: ended },
  );
  state.phone.value = '13800138000';
  await state.sendCode('phone');
  await state.verifyCode();
  expect([state.step.value, state.errorText.value, state.phone.value]).toEqual([
    'choose',
    '验证码已失效',
    '13800138000',
  ]);
});

test('a code that arrived though its answer was lost can be entered', async () => {
  const justSent = {
    ok: false,
    code: 'rate_limited',
    message: '请稍后再试',
    step: 'verify',
    flow_token: 'f2',
  };
  // The first send breaks off without an answer, so the step stays 'choose'. The second is refused
  // as too early but names the running flow 'f2'. Once the list is empty, requests succeed.
  const answers: TestAnswer[] = [{ fault: 'socket' }, { status: 429, json: justSent }];
  const { state, phone } = await recover(() => answers.shift() ?? { json: { ok: true } });
  state.email.value = 'li＠ｅxample.com';
  await state.sendCode('email');
  expect(state.step.value).toBe('choose');
  await state.sendCode('email');
  // The refusal carries no target, so the state shows the address it sent, with the full-width
  // characters typed above turned into plain ones.
  expect([state.step.value, state.target.value]).toEqual(['verify', 'li@example.com']);
  state.code.value = '123456';
  await state.verifyCode();
  expect([state.step.value, phone.requests.at(-1)?.json]).toEqual([
    'reset',
    { flow_token: 'f2', code: '123456' },
  ]);
});

test('a late answer does not pull the user out of the way chosen meanwhile', async () => {
  const answer = deferred<TestAnswer>();
  const { state } = await recover(({ url }) => (url.pathname.endsWith('send') ? sentCode : answer.promise));
  await state.sendCode('phone');
  const verifying = state.verifyCode();
  // The order matters: the check is still waiting when the user goes back, and its success arrives
  // afterwards. Without the step check in verifyCode, the page would jump to 'reset'.
  state.backToChoose();
  answer.resolve({ json: { ok: true } });
  await verifying;
  expect(state.step.value).toBe('choose');
});

test('a request to people carries every field, empty ones too', async () => {
  const { state, phone } = await recover(() => ({ json: { ok: true } }));
  state.openManual();
  // The spaces around the text show the trimming: 'QQ 10001' is what gets sent. The untouched
  // fields go out as empty strings instead of being left out.
  state.manual.contact.value = ' QQ 10001 ';
  await state.submitManual();
  expect(state.step.value).toBe('done');
  expect(phone.requests.at(-1)?.json).toEqual({
    dial_code: '86',
    phone: '',
    email: '',
    contact: 'QQ 10001',
    note: '',
  });
});
