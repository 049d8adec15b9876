/*
 * Drives AppealState through whole visits against a client with scripted answers, and checks the
 * lines of text in a table. The answers are used up one per request, so their order in a test has
 * to match the order of the requests; one request more or less shifts all that follow.
 */
import { expect, test } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { AppealState } from './appeal-state.ts';
import { appealText, reportText, restrictionText } from './appeal-texts.ts';

/**
 * Once the answers have run out, requests get a plain ok. `headers` gives one value per request,
 * `undefined` where the header was not sent, so its positions match those in `phone.requests`.
 */
async function openAs(signedIn: boolean, ...answers: TestAnswer[]) {
  const { client, phone } = await testClient(() => answers.shift() ?? { json: { ok: true } }, { signedIn });
  const app = { api: client };
  const headers = (name: string) => phone.requests.map((request) => request.headers[name]);
  return { app, phone, headers };
}

/**
 * The state starts with 3 days, so the 5 here shows that the period is read from a refusal too.
 */
const loginFirst = {
  status: 401,
  json: { ok: false, code: 'appeal_login_required', message: '请先登录申诉页。', reply_days: 5 },
};
const status = (fields: object) => ({ json: { ok: true, ...fields } });

// Requests 0 to 3 are the status, the login, the status again and the appeal.
test('someone who can not sign in appeals with a login for that alone', async () => {
  const banned = status({ identity: { banned: true, appeal_only: true }, kinds: [{ value: 'ban' }] });
  const { app, phone, headers } = await openAs(
    false,
    loginFirst,
    { json: { ok: true, appeal_token: 'only-here' } },
    banned,
    { json: { ok: true, message: '申诉已提交' } },
    { fault: 'socket' },
    { fault: 'socket' },
  );
  const state = new AppealState(app);
  await state.load();
  expect([state.showsLogin.value, state.replyDays.value, state.errorText.value]).toEqual([true, 5, '']);

  state.account.value = ' a.very.long.address@studio.example.com ';
  state.password.value = ' secret ';
  await state.login();
  // The account is trimmed, the password is not: spaces may be part of it.
  expect(phone.requests[1]?.json).toEqual({
    email: 'a.very.long.address@studio.example.com',
    password: ' secret ',
  });
  expect([state.showsLogin.value, state.password.value]).toEqual([false, '']);

  state.statement.value = ' 我没有违规 ';
  await state.submit();
  // 'ban' became the kind as the first one offered. It has no target, so the body has no
  // `target_id`.
  expect(phone.requests[3]?.json).toEqual({ kind: 'ban', statement: '我没有违规' });
  // The list could not be loaded again, but the appeal has arrived.
  expect([state.notice.value, state.statement.value]).toEqual(['申诉已提交', '']);
  // The first request carries an empty token, the login no token header at all, and the next two
  // the token that the login gave.
  expect(headers('x-tavlo-appeal-token').slice(0, 4)).toEqual(['', undefined, 'only-here', 'only-here']);
  expect(headers('authorization').every((header) => header === undefined)).toBe(true);

  await state.leave();
  expect([state.status.value, state.showsLogin.value]).toEqual([undefined, true]);
});

// Requests 0 and 2 load the status, 1 and 3 send the appeals.
test('an appeal goes against what the page shows, also when the choice has changed meanwhile', async () => {
  const kinds = [{ value: 'takedown' }, { value: 'restriction' }];
  const image = (id: string) => ({ image_id: id, label: '' });
  const { app, phone, headers } = await openAs(
    true,
    status({ kinds, images: [image('1'), image('2')], restrictions: [{ event_id: 9 }] }),
    { json: { ok: true } },
    status({ kinds, images: [image('3')], restrictions: [{ event_id: 9 }] }),
  );
  const state = new AppealState(app);
  await state.load();
  state.imageId.value = '2';
  await state.submit();
  expect(phone.requests[1]?.json).toMatchObject({ kind: 'takedown', target_id: '2' });
  // Image 2 is missing from the reloaded list, so the choice moves to 3; the kind is still offered
  // and stays.
  expect([state.kind.value, state.imageId.value]).toEqual(['takedown', '3']);
  state.kind.value = 'restriction';
  await state.submit();
  // The id 9 came as a number, but the options hold text, so it goes out as '9'.
  expect(phone.requests[3]?.json).toMatchObject({ kind: 'restriction', target_id: '9' });
  expect(headers('authorization')[0]).toBe('Bearer access-first');
});

// No appeals are known at first, so a list with one shows that the lost request arrived.
test('an appeal whose answer was lost counts as sent once it is listed', async () => {
  const kinds = [{ value: 'ban' }];
  const refused = { status: 409, json: { ok: false, code: 'appeal_open', message: '正在处理' } };
  const listed = status({ kinds, appeals: [{ id: 1 }] });
  const { app } = await openAs(
    true,
    status({ kinds }),
    { fault: 'socket' },
    refused,
    listed,
    listed,
    refused,
  );
  const state = new AppealState(app);
  await state.load();
  state.statement.value = '我没有违规';
  await state.submit();
  // Nothing shows yet that the appeal arrived, so its text stays for another try.
  expect(state.statement.value).toBe('我没有违规');
  await state.submit();
  // The service's own message was lost with the answer, so the notice is the state's default text.
  expect([state.notice.value, state.errorText.value, state.statement.value]).toEqual([
    '申诉已提交。',
    '',
    '',
  ]);
  state.statement.value = '再说一次';
  await state.submit();
  // One appeal is known by now, so a list with one would prove nothing new: the refusal stands and
  // the text is kept.
  expect([state.errorText.value, state.statement.value]).toEqual(['正在处理', '再说一次']);
});

const done = { status: 'done', result: '已恢复' };

// The finished line is also the test's name. 'T' and 'D' come out unchanged because times are not
// parsed.
test.each([
  [restrictionText({ label: '上传作品', expires_at: null }), '上传作品（长期）'],
  [restrictionText({ label: '上传作品', expires_at: '2026-11-20' }), '上传作品（至 2026-11-20 UTC）'],
  [
    appealText({
      id: 3,
      kind: 'takedown',
      kind_label: '图片被下架',
      target_id: 'x1',
      created_at: 'T',
      ...done,
    }),
    '#3 图片被下架 x1 · T（UTC）· 已恢复',
  ],
  [
    appealText({ id: 3, kind_label: '图片被下架', created_at: 'T', ...done, note: '是本人作品' }),
    '#3 图片被下架 · T（UTC）· 已恢复：是本人作品',
  ],
  [
    appealText({ id: 3, kind_label: '停用', created_at: 'T', reply_by: 'D' }),
    '#3 停用 · T（UTC）· 处理中，D 前答复',
  ],
  [
    reportText({ id: 7, target_label: '图片', reason_label: '其他', created_at: 'T', status: 'open' }),
    '#7 图片 · 其他 · T（UTC）· 处理中',
  ],
])('%s', (line, expected) => {
  expect(line).toBe(expected);
});
