/*
 * Checks ProfileSetupState and ConsentState against a faked service: what they send, what they
 * show after a refusal and when they call onDone. Answers are queued, so their order in a test
 * must match the order of the requests. The app's methods are spies that tell whether an error
 * went to recovery, the session ended or the account was refreshed.
 */
import { expect, test, vi } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { ConsentState } from './consent-state.ts';
import { ProfileSetupState } from './profile-setup-state.ts';

/** A signed-in user whom the service answers in turn. */
async function signedIn(...answers: (TestAnswer | Promise<TestAnswer>)[]) {
  // Each request takes the next answer, and a plain ok follows once the queue is empty. A promise
  // in the queue holds its request open until the test resolves it.
  const { client, phone } = await testClient(() => answers.shift() ?? { json: { ok: true } });
  const app = {
    api: client,
    endSessionWithMessage: vi.fn(async () => {}),
    handleApiErrorWithRecovery: vi.fn(async () => true),
    refreshAccount: vi.fn(async () => {}),
  };
  return { app, phone, onDone: vi.fn() };
}

const ended = { status: 401, json: { ok: false, code: 'session_revoked', message: '已在别处下线' } };
const required = { json: { ok: true, required: true, genders: [{ value: 'female', label: '女' }] } };

test('a new user fills in the profile; occupations keep the order in which they were chosen', async () => {
  const { app, phone, onDone } = await signedIn(required);
  const state = new ProfileSetupState(app, onDone);
  await state.load();
  state.nickname.value = ' 小满 ';
  // On, on, off, on again: the photographer ends up behind the model, which tells the order of
  // choosing from the order of first mention.
  for (const role of ['photographer', 'model', 'photographer', 'photographer']) state.toggleOccupation(role);
  await state.submit();
  // The nickname has lost its blanks, and a gender that was not chosen goes out as an empty text.
  const profile = { nickname: '小满', gender: '', occupations: ['model', 'photographer'] };
  expect(phone.requests.at(-1)?.json).toEqual(profile);
  expect(app.refreshAccount).toHaveBeenCalledWith(true);
  expect(onDone).toHaveBeenCalledOnce();
});

test('the profile is not asked for twice, and a failed load leaves a way to try again', async () => {
  const refused = { status: 403, json: { ok: false, code: 'consent_required', message: '协议有更新' } };
  // The second answer requires nothing, so the second load() leads straight to onDone.
  const { app, onDone } = await signedIn(refused, { json: { ok: true, required: false } });
  const state = new ProfileSetupState(app, onDone);
  await state.load();
  expect(app.handleApiErrorWithRecovery).toHaveBeenCalledOnce();
  expect([state.errorText.value, onDone.mock.calls.length]).toEqual(['协议有更新', 0]);
  await state.load();
  expect(onDone).toHaveBeenCalledOnce();
});

test('a profile saved after the page was closed refreshes the account and leads nowhere', async () => {
  // Keeps the request open, so that close() falls between sending and the answer.
  const answer = deferred<TestAnswer>();
  const { app, onDone } = await signedIn(answer.promise);
  const state = new ProfileSetupState(app, onDone);
  const saving = state.submit();
  state.close();
  answer.resolve({ json: { ok: true } });
  await saving;
  // The service did save the profile, so the account is refreshed all the same; only onDone is
  // left out.
  expect([app.refreshAccount.mock.calls.length, onDone.mock.calls.length]).toEqual([1, 0]);
});

test('agreements that change again are shown anew before they are accepted', async () => {
  // The token carries the version, so the checks below can tell which documents were agreed to.
  const documents = (version: string) => ({
    json: { ok: true, required: true, consent_token: `terms@${version}`, documents: [{ slug: 'terms' }] },
  });
  const changed = { status: 409, json: { ok: false, code: 'consent_changed', message: '协议又有更新' } };
  // The third answer is taken by accept() itself, which loads the documents again after the 409.
  // The last accept() gets the default ok.
  const { app, phone, onDone } = await signedIn(documents('2'), changed, documents('3'));
  const state = new ConsentState(app, onDone);
  await state.load();
  await state.accept();
  expect(state.errorText.value).toBe('请先勾选“我已阅读并同意”。');
  // Still only the request of load(): without the tick nothing is sent.
  expect(phone.requests).toHaveLength(1);

  state.agreed.value = true;
  await state.accept();
  expect([state.errorText.value, state.requirement.value?.consentToken]).toEqual(['协议又有更新', 'terms@3']);
  await state.accept();
  expect(phone.requests.at(-1)?.json).toEqual({ consent_token: 'terms@3', agreement: true });
  expect(onDone).toHaveBeenCalledOnce();
});

test('a session that has ended ends in the app, whatever the user was doing', async () => {
  const { app, onDone } = await signedIn({ json: { ok: true, required: true, consent_token: 't' } }, ended);
  const consent = new ConsentState(app, onDone);
  await consent.load();
  consent.agreed.value = true;
  await consent.accept();
  expect(app.endSessionWithMessage).toHaveBeenCalledWith('已在别处下线');
  // The message went to endSessionWithMessage, so the page shows no error of its own.
  expect(consent.errorText.value).toBe('');
});
