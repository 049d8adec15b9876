/*
 * Drives sign-up, recovery, contacts, deletion, appeals and stored data through the service's
 * routes, with a new service for each test. A flow starts with a send step, whose `flow_token`
 * goes on to verify and then to complete or reset; the code itself comes from `lastCode`. Time
 * moves only by `pass`, which counts in minutes and also goes backwards. Tests about storage read
 * or write `service.json` in the data folder, or start a second service on the same folder.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { Store } from '../core/store.ts';
import { startService } from '../test-service.ts';
import { AccountBook } from './account-book.ts';

/**
 * A test may close this service and put another in its place; `afterEach` then closes the new one.
 */
let service: Awaited<ReturnType<typeof startService>>;
beforeEach(async () => {
  service = await startService();
});
afterEach(() => service.close());

/**
 * Sends no session token: these steps know their caller only by what is in the body.
 */
const auth = (step: string, body: Json) => service.call('POST', `/api/app/v1/auth/${step}`, { body });
const password = 'a whole new password';

/**
 * Fetches the options first, because the agreement token in them has to go along with the request
 * for a code. Gives the whole response, as some tests need the status and others the body.
 */
async function startSignUp(phone: string) {
  const options = (await service.call('GET', '/api/app/v1/auth/register/options')).json;
  const body = { method: 'phone', dial_code: '86', phone, agreement: true };
  return auth('register/send', { ...body, agreement_token: options.agreement_token });
}

test('a new user signs up, completes the profile and is let in', async () => {
  const sent = (await startSignUp('139 0000 1111')).json;
  expect(sent).toMatchObject({ target: '+86 139****1111', resend_after: 60 });
  const { flow_token } = sent;
  // The flow exists already, but without a confirmed code it can't make an account. The refusal
  // doesn't end it: the same token goes on below.
  expect((await auth('register/complete', { flow_token, password })).json.code).toBe('code_required');
  // One of five tries is used up, so the message names four that are left.
  expect((await auth('register/verify', { flow_token, code: 'abcdef' })).json.message).toContain('4 次');
  expect((await auth('register/verify', { flow_token, code: service.lastCode() })).status).toBe(200);
  const complete = { flow_token, password, confirm: password, training_consent: true };
  // Everything but the age is there. This refusal keeps the flow alive too, and the next call
  // succeeds with the same token.
  expect((await auth('register/complete', complete)).json.code).toBe('age_required');
  const created = (await auth('register/complete', { ...complete, age_confirm: true })).json;
  expect(created.next_url).toBe('/register/profile');

  const token = String(created.access_token);
  const ask = (method: string, path: string, body?: Json) => service.call(method, path, { token, body });
  // The new account has a working token, yet the settings stay closed until the profile is set up.
  expect((await ask('GET', '/api/user/settings')).json.code).toBe('profile_required');
  // The blanks around the name must be gone when the profile is read below, and the occupations
  // come back as `identities`.
  const profile = { nickname: '  南风  ', gender: 'female', occupations: ['model', 'cosplayer'] };
  expect((await ask('POST', '/api/app/v1/account/profile/setup', profile)).status).toBe(200);
  expect((await ask('GET', '/api/app/v1/account/profile/setup')).json.required).toBe(false);
  expect((await ask('GET', '/api/user/settings')).json.settings).toMatchObject({
    gender: 'female',
    identities: ['model', 'cosplayer'],
  });
  const { uid, handle } = (await ask('GET', '/api/user/handle')).json;
  const { user } = (await ask('GET', `/api/profile/${uid}`)).json;
  expect(user).toMatchObject({ display_name: '南风', username: handle });
  expect((await ask('GET', '/api/account/consents')).json.training_granted).toBe(true);
});

// The first two names consist of zero-width characters and of fillers that are drawn as blanks,
// some of which `trim` would leave in place. The third has a zero-width joiner as well, but there
// it binds two emoji into one, so such characters can't simply be forbidden.
test.each([
  ['\u200B\u2060\u200B', 400],
  ['\u3164\u2800 \u3164', 400],
  ['👩\u200D🎨 小满', 200],
])('a nickname has something to be seen in it: %j', async (display_name, status) => {
  const { access_token: token } = await service.signIn();
  const body = { display_name };
  expect((await service.call('PATCH', '/api/app/v1/settings/profile', { token, body })).status).toBe(status);
});

test('a new account has a name of its own, whatever others have chosen', () => {
  const log = () => {};
  // A folder of its own keeps this book's data apart from that of the running service.
  const store = new Store(join(service.dataFolder, 'others'), log);
  const book = new AccountBook({ store, now: () => new Date(), log, switches: {}, faults: [] });
  const first = book.add({});
  const next = `tavlo${first.id + 1}`;
  // Takes the handle that the next id would bring. If the first id were 7, `tavlo8` would be found
  // among the former handles, and `add` would go on to 9. The skipped id is not used again.
  first.formerHandles = [next];
  expect(book.add({}).handle).not.toBe(next);
});

test('a code asked for twice leads on, but a stranger gains nothing by it', async () => {
  const { flow_token } = (await startSignUp('13900001111')).json;
  const code = service.lastCode();
  const again = await startSignUp('13900001111');
  expect(again.json).toMatchObject({ code: 'rate_limited', step: 'verify' });
  await auth('register/verify', { flow_token, code });
  // The second request got a token of its own. Confirming the code with the first token must not
  // confirm this one, or anybody who asks for the same number could finish the owner's sign-up.
  const stranger = { flow_token: again.json.flow_token, password, confirm: password, age_confirm: true };
  expect((await auth('register/complete', stranger)).json.code).toBe('code_required');
});

test('a clock that was set back keeps nobody from asking for a code', async () => {
  const statuses: number[] = [];
  for (let count = 0; count < 7; count++) {
    statuses.push((await startSignUp('13900007777')).status);
    // Two minutes are more than the 60 seconds between codes, so the seventh request can only fail
    // by the number of requests before it.
    service.pass(2);
  }
  expect(statuses).toEqual([...Array(6).fill(200), 429]);
  // The clock was at 14 minutes and is now at minus 46, so all earlier requests lie in the future.
  // If they still counted, the number would stay blocked until the clock caught up.
  service.pass(-60);
  expect((await startSignUp('13900007777')).status).toBe(200);
});

test('nobody learns whether a number is registered, and its owner is told', async () => {
  const taken = await startSignUp('13800138000');
  const free = await startSignUp('13900001111');
  // Only the names of the fields are compared, since target and token differ anyway. An extra or
  // absent field would give away that the number is taken.
  expect(Object.keys(taken.json)).toEqual(Object.keys(free.json));
  expect(service.messages.find((line) => line.includes('13800138000'))).toContain('已经注册过');
});

test.each([
  ['after ten minutes', async () => service.pass(11)],
  [
    'after five wrong ones',
    async (flow_token: unknown) => {
      // An empty code counts as a wrong try like any other.
      for (let tries = 0; tries < 5; tries++) await auth('recover/verify', { flow_token, code: '' });
    },
  ],
])('a code no longer counts %s', async (_, spoil) => {
  const { flow_token } = (await auth('recover/send', { channel: 'email', email: 'linxia@example.com' })).json;
  // Read before the code is spoiled, so that the right one is refused below, not just some other.
  const code = service.lastCode();
  await spoil(flow_token);
  expect((await auth('recover/verify', { flow_token, code })).json.code).toBe('code_expired');
});

test('a recovery goes on with the code whose answer was lost', async () => {
  const send = async () => (await auth('recover/send', { channel: 'sms', phone: '13800138000' })).json;
  // The answer with its token is thrown away, as when the connection breaks. The code from this
  // first message must then work with the token of the second request.
  await send();
  const code = service.lastCode();
  const { flow_token } = await send();
  expect((await auth('recover/verify', { flow_token, code })).status).toBe(200);
});

test('whoever asks for help without an account can neither fill the data nor keep others from asking', async () => {
  const ask = (note: string) =>
    service.call('POST', '/api/app/v1/auth/recover/manual', {
      body: { dial_code: '86', phone: '13800138000', email: '', contact: 'QQ 10001', note },
    });
  expect((await ask('长'.repeat(2001))).json.message).toBe('补充说明最多 2000 个字。');
  // It looks like one character, but takes a hundred thousand on the disk.
  expect((await ask(`e${'\u0301'.repeat(100_000)}`)).status).toBe(400);
  // Twenty more than are kept. Each request is accepted and the oldest give way, so the file ends
  // with those numbered 20 to 119.
  const notes = Array.from({ length: 120 }, (_, index) => `第 ${index} 次`);
  for (const note of notes) expect((await ask(note)).status).toBe(200);
  const data = JSON.parse(readFileSync(join(service.dataFolder, 'service.json'), 'utf8'));
  expect(data.recoveryRequests.map((one: Json) => one.note)).toEqual(notes.slice(-100));
});

test('a recovered password ends every older session, and wrong ones before it no longer count', async () => {
  const { access_token } = await service.signIn();
  // Five wrong passwords use up the limit for signing in, so the next try would be refused
  // whatever was typed.
  for (let tries = 0; tries < 5; tries++) await auth('login', { email: '13800138000', password: 'wrong' });
  const { flow_token } = (await auth('recover/send', { channel: 'sms', phone: '13800138000' })).json;
  await auth('recover/verify', { flow_token, code: service.lastCode() });
  const reset = (await auth('recover/reset', { flow_token, password, confirm: password })).json;
  const handle = (token: unknown) => service.call('GET', '/api/user/handle', { token: String(token) });
  expect((await handle(reset.access_token)).status).toBe(200);
  expect((await handle(access_token)).json.code).toBe('session_revoked');
  // This still sends the earlier password. The answer is `wrong_password` and not `rate_limited`,
  // which shows both that the old password is gone and that the count started anew.
  expect(await service.signIn()).toMatchObject({ code: 'wrong_password' });
});

test('a password change renews this device and signs the other out', async () => {
  const [phone, tablet] = [await service.signIn(), await service.signIn()];
  const change = (old_password: string) =>
    service.call('POST', '/api/app/v1/settings/password', {
      token: phone.access_token,
      body: { old_password, new_password: password },
    });
  expect((await change('wrong')).json.message).toBe('当前密码不正确。');
  const { tokens } = (await change('tavlo-demo-2026')).json as { tokens: typeof phone };
  const devices = (token: string) => service.call('GET', '/api/user/devices', { token });
  // `toMatchObject` compares the length of arrays too, so the tablet must have left the list.
  expect((await devices(tokens.access_token)).json.devices).toMatchObject([{ is_current: true }]);
  // The two old tokens end differently: this one is merely out of date because its session goes on
  // with new tokens, while the tablet's session itself is over.
  expect((await devices(phone.access_token)).json.code).toBe('app_token_expired');
  const refused = await devices(tablet.access_token);
  expect(refused.json).toMatchObject({ code: 'session_revoked', message: '密码已修改，请重新登录。' });
});

test('a new phone number is bound by the code it got, and signs in', async () => {
  const { access_token: token } = await service.signIn('xiaoman@example.com');
  const call = (path: string, body?: Json) =>
    service.call(body ? 'POST' : 'GET', `/api/app/v1/${path}`, { token, body });
  // This account signs in by e-mail and has no phone number yet, so uploading asks for one.
  expect((await call('upload/phone-gate')).json.required).toBe(true);
  // Unlike at sign-up, somebody who is signed in is told that the number belongs to another
  // account.
  const taken = await call('settings/phone/code', { dial_code: '+86', phone: '13800138000' });
  expect(taken.json.code).toBe('contact_taken');
  await call('settings/phone/code', { dial_code: '+86', phone: '13900002222' });
  const { phone } = (await call('settings/contact')).json;
  expect(phone).toMatchObject({ verified: false, pending: { resend_after: 60 } });
  const bound = (await call('settings/phone/verify', { code: service.lastCode() })).json;
  expect(bound.phone).toBe('+86 139****2222');
  // Signing in by the number leads to the account that was opened by e-mail before, not to a new
  // one.
  expect(await service.signIn('13900002222')).toMatchObject({ user: { display_name: '小满' } });
});

test('who leaves takes nothing along that belongs to an address of somebody else', async () => {
  const { access_token: token } = await service.signIn('xiaoman@example.com');
  const number = { dial_code: '86', phone: '13900002222' };
  await service.call('POST', '/api/app/v1/settings/phone/code', { token, body: number });
  const body = { password: 'tavlo-demo-2026', confirm: true };
  await service.call('POST', '/api/app/v1/settings/deletion', { token, body });
  // Five minutes before the deletion is due: the leaving account still exists and still has the
  // number as pending.
  service.pass(15 * 24 * 60 - 5);
  // The number was never confirmed: its owner signs up.
  const { flow_token } = (await startSignUp(number.phone)).json;
  await auth('register/verify', { flow_token, code: service.lastCode() });
  const complete = { flow_token, password, confirm: password, age_confirm: true };
  expect((await auth('register/complete', complete)).status).toBe(200);
  await auth('recover/manual', { ...number, contact: 'QQ 10001' });
  // Now it is five minutes overdue. The request for help was made under the number that the leaver
  // never confirmed, so it must survive the removal.
  service.pass(10);
  await service.signIn();
  const data = JSON.parse(readFileSync(join(service.dataFolder, 'service.json'), 'utf8'));
  expect(data.accounts.accounts.some(({ email }: Json) => email === 'xiaoman@example.com')).toBe(false);
  expect(data.recoveryRequests).toMatchObject([{ contact: 'QQ 10001' }]);
});

test('a deletion can be taken back for fifteen days', async () => {
  const first = await service.signIn();
  const body = { password: 'tavlo-demo-2026', confirm: true };
  const path = '/api/app/v1/settings/deletion';
  await service.call('POST', path, { token: first.access_token, body });
  // Half a day is left, which is shown as one day, not as none. Signing in alone doesn't take the
  // deletion back: it is still pending.
  service.pass(14.5 * 24 * 60);
  const { access_token: token, next_url } = await service.signIn();
  expect(next_url).toBe('/account/deletion');
  expect((await service.call('GET', path, { token })).json.pending).toEqual({ remaining_days: 1 });
  service.pass(24 * 60);
  // After 15.5 days the account is gone, and the answer is the same as for a wrong password.
  expect(await service.signIn()).toMatchObject({ code: 'wrong_password' });
});

test('a banned user appeals with a token of his own', async () => {
  const path = '/api/app/v1/appeals';
  const appeals = (token: string) =>
    service.call('GET', path, { headers: { 'x-tavlo-appeal-token': token } });
  expect((await appeals('')).json).toMatchObject({ code: 'appeal_login_required', reply_days: 3 });
  const login = { email: '13800138003', dial_code: '86', password: 'tavlo-demo-2026' };
  const token = String((await service.call('POST', `${path}/login`, { body: login })).json.appeal_token);
  // The appeal token travels in a header of its own, not as the session token of the other calls.
  const headers = { 'x-tavlo-appeal-token': token };
  const body = { kind: 'ban', statement: '账号是被盗后发的广告。' };
  expect((await service.call('POST', path, { headers, body })).json.message).toContain('3 个工作日');
  expect((await appeals(token)).json).toMatchObject({
    identity: { banned: true, appeal_only: true },
    appeals: [{ kind_label: '账号被停用', status: 'open', reply_by: '2026-11-18' }],
  });
  await service.call('POST', `${path}/logout`, { headers });
  expect((await appeals(token)).status).toBe(401);
});

// Covers full pinyin, initials and names without their ending. 重 has two readings, and in 重庆 it is
// "chong", so the initials are `cq`.
test.each([
  ['hangzhou', '杭州市'],
  ['hz', '杭州市'],
  ['重庆', '重庆市'],
  ['cq', '重庆市'],
  ['延边', '延边朝鲜族自治州'],
])('the city search finds %s', async (text, name) => {
  const { items } = (await service.call('GET', `/api/regions?q=${encodeURIComponent(text)}`)).json;
  expect(items).toContainEqual(expect.objectContaining({ name }));
});

test('data and sessions outlive a restart, also one without a proper end', async () => {
  const { access_token: token } = await service.signIn();
  const body = { display_name: '林夏工作室' };
  await service.call('PATCH', '/api/app/v1/settings/profile', { token, body });
  // The first service is still running, so the second can only know what was on the disk already,
  // without a last write on closing.
  const second = await startService({ dataFolder: service.dataFolder });
  const { user } = (await second.call('GET', '/api/profile/1001', { token })).json;
  expect(user).toMatchObject({ display_name: '林夏工作室' });
  expect((await second.call('GET', '/api/user/handle', { token })).status).toBe(200);
  await second.close({ keepData: true });
});

test('requests of any length that an earlier version has stored go, and those of people stay', async () => {
  const { dataFolder } = service;
  // Closed before the file is edited, so that the running service can't write over the change.
  await service.close({ keepData: true });
  const file = join(dataFolder, 'service.json');
  const data = JSON.parse(readFileSync(file, 'utf8'));
  const request = { phone: '+86 13800138000', email: '', contact: 'QQ 10001', at: 0 };
  // Longer than the 2000 characters allowed for new requests, but plausible for a person, so it
  // stays. The one with five million goes.
  const kept = { ...request, note: '长'.repeat(5000) };
  data.recoveryRequests = [{ ...request, note: 'x'.repeat(5_000_000) }, kept];
  writeFileSync(file, JSON.stringify(data));
  service = await startService({ dataFolder });
  await service.signIn();
  expect(JSON.parse(readFileSync(file, 'utf8')).recoveryRequests).toEqual([kept]);
});

test('a damaged data file is put aside, and the service starts', async () => {
  await service.signIn();
  const file = join(service.dataFolder, 'service.json');
  // Cut off in the middle, as after a write that didn't finish.
  writeFileSync(file, '{"accounts":{"lastId":11');
  const second = await startService({ dataFolder: service.dataFolder });
  expect(await second.signIn()).toMatchObject({ ok: true });
  expect(second.messages[0]).toContain('could not be read');
  expect(readdirSync(service.dataFolder).some((name) => name.includes('damaged'))).toBe(true);
  await second.close({ keepData: true });
});

test('whoever guesses at a password locks neither out who knows it better nor who is signed in', async () => {
  const { access_token: token } = await service.signIn();
  const right = 'tavlo-demo-2026';
  const signIn = (email: string, typed = 'wrong') => auth('login', { email, password: typed });
  const appeal = (email: string, typed = 'wrong') =>
    service.call('POST', '/api/app/v1/appeals/login', { body: { email, dial_code: '86', password: typed } });
  const change = (old_password: string) =>
    service.call('POST', '/api/app/v1/settings/password', {
      token,
      body: { old_password, new_password: password },
    });
  // Gives the status of the sixth try only: 400 means that the guesses weren't counted, 429 that
  // they were.
  const sixTimes = async (guess: () => Promise<{ status: number }>) => {
    for (let tries = 0; tries < 5; tries++) await guess();
    return (await guess()).status;
  };
  // The name stands on a public card: nobody signs in with it, and only the page for appeals takes it.
  expect(await sixTimes(() => signIn('linxia'))).toBe(400);
  expect((await signIn('linxia', right)).status).toBe(400);
  expect(await sixTimes(() => appeal('linxia'))).toBe(429);
  // The limit reached at the appeals page doesn't touch signing in, which keeps its own count.
  expect((await signIn('13800138000', right)).status).toBe(200);
  expect(await sixTimes(() => signIn('13800138000'))).toBe(429);
  // Sign-in is blocked by now, but who is signed in can still change the password.
  expect((await change(right)).status).toBe(200);
});

test('a phone left lying about is no place to guess the password, and the next phone is free', async () => {
  const [phone, tablet] = [await service.signIn(), await service.signIn()];
  const askDeletion = (token: string, typed: string) =>
    service.call('POST', '/api/app/v1/settings/deletion', {
      token,
      body: { password: typed, confirm: true },
    });
  // Wrong passwords count per session here: the phone is refused even with the right one, while
  // the tablet, on the same account, goes through.
  for (let tries = 0; tries < 5; tries++) await askDeletion(phone.access_token, 'wrong');
  expect((await askDeletion(phone.access_token, 'tavlo-demo-2026')).status).toBe(429);
  expect((await askDeletion(tablet.access_token, 'tavlo-demo-2026')).status).toBe(200);
});

test('many guesses at once count like those one after another', async () => {
  const guess = async () =>
    (await auth('login', { email: '13800138000', password: 'wrong' })).json.code ?? 'let in';
  // Hashing takes time, so a count raised only afterwards would let all eight pass the check. Five
  // are tried and three refused.
  const codes = await Promise.all(Array.from({ length: 8 }, guess));
  expect(codes.filter((code) => code === 'rate_limited')).toHaveLength(3);
});

test('what changes while a password is hashed counts', async () => {
  // Sends both before either is answered. The statuses are sorted because it doesn't matter which
  // request wins.
  const twice = async (send: () => Promise<{ status: number }>) =>
    (await Promise.all([send(), send()])).map(({ status }) => status).sort();

  const { flow_token } = (await startSignUp('13900001111')).json;
  await auth('register/verify', { flow_token, code: service.lastCode() });
  const complete = { flow_token, password, confirm: password, age_confirm: true };
  // One confirmed flow makes one account, even if both requests found it open when they came in.
  expect(await twice(() => auth('register/complete', complete))).toEqual([200, 400]);

  const { access_token: token } = await service.signIn();
  const body = { old_password: 'tavlo-demo-2026', new_password: password };
  const change = () => service.call('POST', '/api/app/v1/settings/password', { token, body });
  // The old password was right when both were sent, but after the first change it no longer is, so
  // the second must fail.
  expect(await twice(change)).toEqual([200, 400]);
});
