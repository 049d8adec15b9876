/*
 * Drives the states behind the security settings without rendering a page. A handler given to
 * `testSettingsApp` plays the service, the test fills signals and calls methods as a page would,
 * and then compares the signals with the requests that went out. Many cases turn on the order of
 * answers: a lost reply followed by a refusal, or a reply that arrives after the page has closed
 * or the session has ended. Small tables at the end pin the formatting of times and sizes.
 */
import { expect, test, vi } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { AccountDeletionState } from './account-deletion-state.ts';
import { formatByteSize } from './app-upkeep-state.ts';
import { ContactBindingState } from './contact-binding-state.ts';
import { PasswordChangeState } from './password-change-state.ts';
import { parseSignedInDevice } from './security-records.ts';
import { formatRelativeTime, parseServiceTime } from './service-times.ts';
import { SignedInDevicesState } from './signed-in-devices-state.ts';
import { refused, testSettingsApp } from './test-app.ts';

/**
 * Vitest lifts `vi.mock` above the imports, so the list its factory uses has to be hoisted as
 * well. All tests share the list and nothing empties it, so a check should look only at the newest
 * entries.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));

test('a new password goes out as typed and brings the session new tokens', async () => {
  const tokens = { access_token: 'fresh', refresh_token: 'r' };
  const { app, changes, tokens: store } = await testSettingsApp(() => ({ json: { ok: true, tokens } }));
  const onDone = vi.fn();
  const page = new PasswordChangeState(app, onDone);
  page.current.value = ' alt ';
  page.password.value = 'neu-2026 ';
  // Both entries must fail before anything is sent. The second lacks just the trailing space, so a
  // comparison of trimmed passwords would wrongly let it through.
  for (const repeated of ['', 'neu-2026']) {
    page.repeated.value = repeated;
    await page.save();
    expect([page.errorText.value, changes()]).toEqual(['两次输入的新密码不一致。', []]);
  }
  page.repeated.value = 'neu-2026 ';
  await page.save();
  expect(changes()).toEqual([
    ['POST /api/app/v1/settings/password', { old_password: ' alt ', new_password: 'neu-2026 ' }],
  ]);
  expect([onDone.mock.calls.length, (await store.read())?.accessToken]).toEqual([1, 'fresh']);
});

test('a password change whose answer was lost is found out, and not refused for the old password', async () => {
  const answers: TestAnswer[] = [
    refused('wrong_password', '当前密码不正确。'),
    { fault: 'socket' },
    refused('wrong_password', '当前密码不正确。'),
    { json: { ok: true } },
  ];
  const { app, changes } = await testSettingsApp(() => answers.shift()!);
  const onDone = vi.fn();
  const page = new PasswordChangeState(app, onDone);
  page.current.value = 'old';
  page.password.value = 'new-2026';
  page.repeated.value = 'new-2026';
  await page.save();
  // Three of four answers are left: with no earlier try in doubt, the refusal stands and the new
  // password isn't tried as the current one.
  expect([page.errorText.value, answers.length]).toEqual(['当前密码不正确。', 3]);
  await page.save();
  expect(onDone).not.toHaveBeenCalled();
  // The second save lost its reply, so the password may already be changed. This one uses two
  // answers: the old password is refused, then the new one is accepted as the current one, which
  // proves the change.
  await page.save();
  expect(onDone).toHaveBeenCalledOnce();
  expect(changes().at(-1)?.[1]).toEqual({ old_password: 'new-2026', new_password: 'new-2026' });
});

test('a reply that comes after the page was closed closes nothing, but its tokens count', async () => {
  const reply = deferred<TestAnswer>();
  const { app, tokens } = await testSettingsApp(() => reply.promise);
  const onDone = vi.fn();
  const page = new PasswordChangeState(app, onDone);
  // The empty fields are enough here: they equal each other, and `save` leaves a too short
  // password for the service to refuse. The deferred reply keeps the request open until after the
  // page is closed.
  const saving = page.save();
  page.close();
  reply.resolve({ json: { ok: true, tokens: { access_token: 'fresh', refresh_token: 'r' } } });
  await saving;
  expect([onDone.mock.calls.length, (await tokens.read())?.accessToken]).toEqual([0, 'fresh']);
});

async function contactPage(contact: object, kind: 'phone' | 'email' = 'phone') {
  // One handler answers the list of countries, the settings and the request for a code. `contact`
  // is spread last, so a test can add fields to the latter two replies or override them. The first
  // dial code is a number without "+", and must go back as "86".
  const service = await testSettingsApp(({ url }) => {
    if (url.pathname.endsWith('/phone-gate')) {
      return {
        json: {
          ok: true,
          regions: [
            { dial: 86, label: '中国大陆' },
            { dial: '+852', region: '香港' },
          ],
        },
      };
    }
    if (url.pathname.endsWith('/verify')) return refused('code_wrong', '验证码不正确，还可以再试 4 次。');
    return { json: { ok: true, sms_enabled: true, ...contact } };
  });
  const page = new ContactBindingState(service.app, kind, () => {});
  await page.load();
  return { ...service, page };
}

test('a code proves only the number it went to', async () => {
  const { page, changes, phone } = await contactPage({ resend_after: 'soon' });
  expect([page.isCodeSent.value, page.dialCode.value]).toEqual([false, '86']);
  page.target.value = ' 13900001111 ';
  await page.sendCode();
  // The service's "soon" is no number of seconds, so the countdown falls back to 60.
  expect([page.isCodeSent.value, page.secondsLeft.value]).toEqual([true, 60]);
  page.code.value = ' 123456 ';
  await page.verify();
  expect([page.errorText.value, page.code.value]).toEqual(['验证码不正确，还可以再试 4 次。', ' 123456 ']);
  // Whether a code counts is derived from the typed address. One other digit makes it invalid, and
  // typing the former number again restores it without a new request.
  page.target.value = '13900001112';
  expect(page.isCodeSent.value).toBe(false);
  page.target.value = '13900001111';
  expect(page.isCodeSent.value).toBe(true);
  expect(changes()).toEqual([
    ['POST /api/app/v1/settings/phone/code', { dial_code: '86', phone: '13900001111' }],
    ['POST /api/app/v1/settings/phone/verify', { code: '123456' }],
  ]);
  phone.advance(60_000);
  page.close();
  expect(page.secondsLeft.value).toBe(0);
});

/** A service that has just sent a code. `answers` are its replies to the page's next requests. */
async function bindingAfterCode(...answers: TestAnswer[]) {
  // Each GET reads this anew, so changing it later makes the service report another bound number
  // while the page still holds the settings it loaded first.
  let masked = '+86 138****8000';
  const service = await testSettingsApp(({ method }) => {
    // Once the listed answers are used up, every further POST succeeds.
    if (method === 'POST') return answers.shift() ?? { json: { ok: true } };
    const phone = { masked, verified: true, pending: { resend_after: 40 } };
    return { json: { ok: true, sms_enabled: true, phone } };
  });
  const onDone = vi.fn();
  const page = new ContactBindingState(service.app, 'phone', onDone);
  await page.load();
  const send = (number: string) => {
    page.target.value = number;
    return page.sendCode();
  };
  const bindElsewhere = (number: string) => {
    masked = number;
  };
  return { ...service, page, send, onDone, bindElsewhere };
}

const tooSoon = refused('rate_limited', '验证码刚刚发送过，请 40 秒后再试。', 429);
const lost: TestAnswer = { fault: 'socket' };

test('whoever left the page and comes back with the code in hand can enter it', async () => {
  const { page, send, changes, onDone } = await bindingAfterCode(tooSoon);
  // The page has asked for no code before, so the refusal as too soon makes it read the settings
  // again. Their pending 40 seconds are then taken to belong to the number just typed. The error
  // is still shown, and the full-width digits go out as plain ones.
  await send('１３９ 0000 1111');
  expect([page.errorText.value, page.isCodeSent.value, page.secondsLeft.value]).toEqual([
    '验证码刚刚发送过，请 40 秒后再试。',
    true,
    40,
  ]);
  page.code.value = '１２3 456';
  await page.verify();
  expect(changes().map(([, body]) => body)).toEqual([
    { dial_code: '86', phone: '13900001111' },
    { code: '123456' },
  ]);
  expect(onDone).toHaveBeenCalledOnce();
  page.close();
});

test('a code whose answer was lost is not taken for one to a number that was typed since', async () => {
  // The lost first request leaves 13900001111 as the number last asked for. The refusal for
  // 13900002222 restores that number and finds no code, since the pending one may belong to the
  // other. Only the third request matches it, so its refusal leads to the pending code.
  const { page, send } = await bindingAfterCode(lost, tooSoon, tooSoon);
  await send('13900001111');
  await send('13900002222');
  expect(page.isCodeSent.value).toBe(false);
  await send('13900001111');
  expect(page.isCodeSent.value).toBe(true);
  page.close();
});

test('a number bound by a lost answer does not pass for another one whose code is wrong', async () => {
  const wrong = refused('code_wrong', '验证码不正确。');
  const sent: TestAnswer = { json: { ok: true } };
  const { page, send, onDone, bindElsewhere } = await bindingAfterCode(sent, lost, sent, wrong);
  await send('13900001111');
  await page.verify();
  // From here the settings show a verified number that differs from the one loaded, which is just
  // what `verify` looks for after a lost reply. The lost try was for the first number, though, so
  // the refusal for the second must stand.
  bindElsewhere('+86 139****1111');
  await send('13900002222');
  await page.verify();
  expect([page.errorText.value, onDone.mock.calls.length]).toEqual(['验证码不正确。', 0]);
  page.close();
});

test('a number that was bound when the answer got lost counts as bound', async () => {
  let masked = '';
  const { app } = await testSettingsApp(({ url }) => {
    const isBound = masked !== '';
    if (!url.pathname.endsWith('/verify')) {
      return { json: { ok: true, sms_enabled: true, phone: { masked, verified: isBound } } };
    }
    // `isBound` was read before this, so the first verification binds the number and loses its
    // reply, while the second is refused because the number is already bound. The settings then
    // show a verified number where the page had loaded an empty one, and that counts as success.
    masked = '+86 139****1111';
    return isBound ? refused('code_expired', '验证码已失效，请重新获取。') : { fault: 'socket' };
  });
  const onDone = vi.fn();
  const page = new ContactBindingState(app, 'phone', onDone);
  await page.load();
  await page.verify();
  expect([page.errorText.value, onDone.mock.calls.length]).toEqual(['网络连接失败，请检查网络后重试。', 0]);
  await page.verify();
  expect(onDone).toHaveBeenCalledOnce();
});

test('a code sent before the page was opened can be entered at once', async () => {
  const entry = { masked: 'a***@example.com', verified: true, pending: { resend_after: 42 } };
  const { page, changes } = await contactPage({ email: entry, mail_enabled: false }, 'email');
  // The pending code counts for the still empty field. `isBindable` only informs the page:
  // `sendCode` checks neither it nor the running countdown, so the request below goes out all the
  // same.
  expect([page.isCodeSent.value, page.secondsLeft.value, page.isBindable.value]).toEqual([true, 42, false]);
  page.target.value = 'ｂ＠example.com';
  expect(page.isCodeSent.value).toBe(false);
  await page.sendCode();
  expect(changes()).toEqual([['POST /api/app/v1/settings/email/code', { email: 'b@example.com' }]]);
  page.close();
});

test('an account is deleted only with the consequences confirmed, and the request can be taken back', async () => {
  // The handler keeps this between requests: a POST to the cancel path resets it, any other POST
  // sets it to pending, and every reply reports the result.
  let status = 'none';
  const { app, changes, phone } = await testSettingsApp(({ method, url }) => {
    if (method === 'POST') status = url.pathname.endsWith('/cancel') ? 'none' : 'pending';
    return { json: { ok: true, status, allowed: true, pending: { remaining_days: 15 } } };
  });
  const page = new AccountDeletionState(app);
  await page.load();
  page.password.value = ' geheim ';
  await page.request();
  expect(changes()).toEqual([]);
  page.isConfirmed.value = true;
  await page.request();
  // The replies name no cooling period, so 15 is the parser's default, while the remaining days
  // come from `pending`.
  expect(page.status.value).toMatchObject({ isPending: true, remainingDays: 15, coolingDays: 15 });
  // The second tap of a double tap.
  await page.withdraw();
  expect(page.status.value?.isPending).toBe(true);
  // Until a second has passed on the test's clock, a withdrawal is ignored. The list of changes
  // below holds a single cancel request, which shows that the first tap sent nothing.
  phone.advance(1000);
  await page.withdraw();
  expect([page.status.value?.isPending, page.password.value]).toEqual([false, '']);
  // Nor does a double tap on "撤销注销" request the deletion again: the box is no longer ticked.
  await page.request();
  page.isConfirmed.value = true;
  page.usesCode.value = true;
  page.code.value = ' 123456 ';
  await page.request();
  const path = 'POST /api/app/v1/settings/deletion';
  expect(changes()).toEqual([
    [path, { password: ' geheim ', confirm: true }],
    [`${path}/cancel`, {}],
    [path, { code: '123456', confirm: true }],
  ]);
});

test('a deletion whose answer was lost is found out, though its code counts only once', async () => {
  const answers: TestAnswer[] = [lost, refused('code_expired', '验证码已失效，请重新获取。')];
  let status = 'none';
  const { app, changes } = await testSettingsApp(({ method }) => {
    if (method === 'GET') return { json: { ok: true, status, allowed: true } };
    // Set before the answer is picked, so even the request whose reply is lost has its effect. The
    // second one is refused for its used code, and the status then shows that the deletion is
    // pending.
    status = 'pending';
    return answers.shift()!;
  });
  const page = new AccountDeletionState(app);
  await page.load();
  page.isConfirmed.value = true;
  page.usesCode.value = true;
  page.code.value = '１２３ 456';
  await page.request();
  expect([page.errorText.value, page.status.value?.isPending]).toEqual([
    '网络连接失败，请检查网络后重试。',
    false,
  ]);
  await page.request();
  expect([page.errorText.value, page.status.value?.isPending]).toEqual(['', true]);
  expect(changes()[0]?.[1]).toEqual({ code: '123456', confirm: true });
});

test('a deletion counts as asked for and as taken back, also when nothing can be read after it', async () => {
  let isDown = false;
  const { app, phone } = await testSettingsApp(({ method }) =>
    method === 'GET' && isDown ? lost : { json: { ok: true, allowed: true, cooling_days: 15 } },
  );
  const page = new AccountDeletionState(app);
  await page.load();
  isDown = true;
  page.isConfirmed.value = true;
  await page.request();
  expect(page.errorText.value).toBe('');
  // No reply here carries a status or remaining days. The accepted request alone makes the
  // deletion pending, and the 15 days are the cooling period.
  expect(page.status.value).toMatchObject({ isPending: true, remainingDays: 15 });
  phone.advance(1000);
  await page.withdraw();
  expect(page.errorText.value).toBe('');
  expect(page.status.value).toMatchObject({ isPending: false });
});

test('a deletion is taken back while its status still loads, whose late answer does not bring it back', async () => {
  const late = deferred<TestAnswer>();
  // Counts GET requests only, as the method is tested first. The first is the load; the second
  // follows the deletion request and hangs until `late` is resolved.
  let reads = 0;
  const { app, phone } = await testSettingsApp(({ method }) =>
    method === 'GET' && ++reads === 2 ? late.promise : { json: { ok: true, allowed: true } },
  );
  const page = new AccountDeletionState(app);
  await page.load();
  page.isConfirmed.value = true;
  // Not awaited, because it can't end before the held read does. Polling for the second read makes
  // sure that the deletion was accepted before it is withdrawn.
  void page.request();
  await expect.poll(() => reads).toBe(2);
  phone.advance(1000);
  await page.withdraw();
  late.resolve({ json: { ok: true, allowed: true, status: 'pending' } });
  await expect.poll(() => page.busy.value).toBe(false);
  expect([reads, page.status.value?.isPending]).toEqual([3, false]);
});

test('a device that is signed out leaves the list, also when that cannot be loaded after it', async () => {
  let isDown = false;
  const { app } = await testSettingsApp(({ method }) => {
    if (method === 'GET' && isDown) return lost;
    return { json: { ok: true, devices: [{ device_id: 1 }, { device_id: 2 }] } };
  });
  const page = new SignedInDevicesState(app);
  await page.load();
  isDown = true;
  // The DELETE still succeeds and only the reload fails, so the device has to be taken out of the
  // list already loaded.
  await page.signOutDevice(page.reply.value![0]!);
  expect([page.reply.value?.map(({ id }) => id), page.errorText.value]).toEqual([[2], '']);
  page.close();
});

test('who leaves the list of devices hears that one may still be signed in', async () => {
  const { app } = await testSettingsApp(() => lost);
  const page = new SignedInDevicesState(app);
  const leaving = page.signOutDevice(parseSignedInDevice({ device_id: 4001 }));
  // Closed before the reply is in, so the failure can't be shown on the page and has to reach the
  // user as a snack message.
  page.close();
  await leaving;
  expect(said.slice(-1)).toEqual(['那台设备可能还登录着，请再退出一次。']);
});

test('a device that is signed out leaves the list; an ended session asks for nothing more', async () => {
  let answer: TestAnswer = { json: { ok: true, devices: [] } };
  const { app, phone } = await testSettingsApp(() => answer);
  const page = new SignedInDevicesState(app);
  const device = parseSignedInDevice({ device_id: 4001 });
  await page.signOutDevice(device);
  expect(phone.requests.map(({ method, url }) => `${method} ${url.pathname}`)).toEqual([
    'DELETE /api/user/devices/4001',
    'GET /api/user/devices',
  ]);
  answer = refused('session_revoked', '已在别处退出。', 401);
  await page.signOutDevice(device);
  // Two requests came from the first sign-out, its DELETE and the reload. The refused one adds
  // only its DELETE, and the device doesn't stay marked as leaving.
  expect([phone.requests.length, page.leaving.value]).toEqual([3, []]);
});

test('a device is called by what is known of it', () => {
  const name = (device: object) => parseSignedInDevice(device as never).displayName;
  expect(name({ os: ' ', browser: 'Edge', type_label: '电脑' })).toBe('Edge');
  expect(name({ os: 'Windows', browser: 'Edge' })).toBe('Windows · Edge');
  expect([name({ type_label: '电脑' }), name({})]).toEqual(['电脑', '设备']);
  // An unreadable time of last use falls back to the time of sign-in. Months count from 0 in
  // `Date`, so 2 is March.
  const seen = parseSignedInDevice({ last_seen_at: 'gestern', created_at: '2026-03-05' });
  expect(seen.lastSeenAt).toEqual(new Date(2026, 2, 5));
});

test.each([
  [89, '刚刚'],
  [90, '2 分钟前'],
  [3599, '60 分钟前'],
  [86_399, '24 小时前'],
  [2_591_999, '30 天前'],
  [2_592_000, '2026-04-01'],
])('%i seconds ago reads %s', (seconds, text) => {
  const now = new Date(2026, 4, 1).getTime();
  expect(formatRelativeTime(new Date(now - seconds * 1000), now)).toBe(text);
});

test("times without a zone are UTC, and days the phone's own", () => {
  expect(parseServiceTime('2026-03-05')).toEqual(new Date(2026, 2, 5));
  expect(parseServiceTime('2026-03-05 10:00')).toEqual(new Date('2026-03-05T10:00:00Z'));
  expect(parseServiceTime('2026-03-05T10:00:00.5+0000')).toEqual(new Date('2026-03-05T10:00:00.500Z'));
  // A month 13, a bare digit and a value that isn't a string all give `undefined` instead of an
  // invalid date.
  expect([parseServiceTime('2026-13-05'), parseServiceTime('5'), parseServiceTime(5)]).toEqual(
    Array(3).fill(undefined),
  );
});

test.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1_048_576, '1.0 MB'],
  [1_073_741_823, '1024.0 MB'],
  [1_073_741_824, '1.00 GB'],
])('%i bytes are %s', (bytes, text) => expect(formatByteSize(bytes)).toBe(text));

test('new tokens that come after signing out sign nobody in again', async () => {
  const reply = deferred<TestAnswer>();
  const { app, phone, tokens } = await testSettingsApp(() => reply.promise);
  const page = new PasswordChangeState(app, () => {});
  page.current.value = 'old';
  page.password.value = page.repeated.value = 'neu-2026';
  const saving = page.save();
  // The request must be on its way before the tokens are cleared; otherwise the test wouldn't
  // cover a reply that outlives its session.
  await expect.poll(() => phone.requests.length).toBe(1);
  await tokens.clear();
  reply.resolve({ json: { ok: true, tokens: { access_token: 'fresh', refresh_token: 'r' } } });
  await saving;
  expect(await tokens.read()).toBeUndefined();
});
