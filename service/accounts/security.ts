/*
 * Lets signed-in users change their password, see their devices and sign them out, and ask for the
 * end of their account. A new password needs the old one, and a deletion needs the password or a
 * code sent to the phone. Asking for deletion only notes the time: the account stays through a
 * waiting period counted from it, and cancelling clears that time again.
 */
import { shortestPassword } from '../../src/account/auth/password-length.ts';
import { Sales } from '../billing/sales.ts';
import { badRequest, type Call, get, type Json, notFound, post, type Route, remove } from '../core/area.ts';
import { textOf, trimmed } from '../core/values.ts';
import type { Account } from './account.ts';
import { coolingDays, deletionDueAt } from './account-book.ts';
import { phoneEntry } from './contact.ts';
import type { AccountDesk } from './desk.ts';
import { checkNewPassword, storePassword } from './passwords.ts';
import type { Session } from './sessions.ts';

const typeLabels = { phone: '手机', tablet: '平板', desktop: '电脑' };
const day = 24 * 60 * 60_000;

const listed = ({ id, device, lastSeenAt, createdAt }: Session, current: number): Json => ({
  device_id: id,
  type: device.type,
  type_label: typeLabels[device.type],
  scope: 'app',
  browser: device.browser,
  os: device.os,
  location: device.location,
  last_seen_at: new Date(lastSeenAt).toISOString(),
  created_at: new Date(createdAt).toISOString(),
  is_current: id === current,
});

function deletionOf(account: Account, now: number): Json {
  const askedAt = account.deletionAskedAt;
  // A day that has begun counts in full: with two days and an hour left, this gives 3.
  const remaining = askedAt === null ? 0 : Math.ceil((deletionDueAt(askedAt) - now) / day);
  return {
    status: askedAt === null ? 'none' : 'pending',
    allowed: true,
    cooling_days: coolingDays,
    pending: askedAt === null ? null : { remaining_days: remaining },
    phone: phoneEntry(account).masked,
    sms_enabled: account.phone !== null,
  };
}

async function askDeletion(desk: AccountDesk, call: Call): Promise<void> {
  const { body } = call;
  const account = desk.of(call);
  if (body.confirm !== true) throw badRequest('请先确认你已了解注销的后果。');
  const code = trimmed(body.code);
  const password = textOf(body.password);
  // A code counts only if the account has a phone; without one, the password is tried even if a
  // code was sent along. If both could be used, only the code is checked.
  if (code && account.phone) desk.codes.check('delete', { phone: account.phone }, code);
  else if (password) await desk.confirmCaller(call, password, '登录密码不正确。');
  else throw badRequest('请输入登录密码或短信验证码。');
  // Asking again keeps the first time, so a second request on day 3 doesn't start the waiting
  // period anew. After a cancellation the field is null, and the count begins afresh.
  account.deletionAskedAt ??= desk.now;
  const sales = new Sales(desk.context);
  // Ends the automatic payments too: during the waiting period the user couldn't.
  if (sales.contractOf(account.id)?.state === 'ACTIVE') sales.cancelRenewal(account.id);
}

/** Password, signed-in devices and the end of an account. */
export const securityRoutes = (desk: AccountDesk): Route[] => [
  post('/api/app/v1/settings/password', async (call) => {
    const password = textOf(call.body.new_password);
    // First, so that nothing happens between the check of the old one and the change.
    const stored = await storePassword(password);
    await desk.confirmCaller(call, textOf(call.body.old_password), '当前密码不正确。');
    // If this throws, the old password still holds and the hash made above is simply dropped. No
    // line from here on waits, so no other request comes between this check and the change.
    checkNewPassword(password, shortestPassword.whenChanged);
    desk.of(call).password = stored;
    // Ends the other sessions but spares the caller's, which goes on with the new tokens in the
    // reply.
    desk.sessions.end(call.userId, ({ id }) => id !== call.sessionId, '密码已修改，请重新登录。');
    return { tokens: desk.sessions.renew(call.sessionId) };
  }),

  get('/api/user/devices', ({ userId, sessionId }) => ({
    devices: desk.sessions.of(userId).map((session) => listed(session, sessionId)),
  })),

  remove('/api/user/devices/:id', ({ userId, sessionId, params }) => {
    const chosen = Number(params.id);
    if (chosen === sessionId) throw badRequest('这是当前设备，请用“退出登录”。');
    const reason = '这台设备的登录已在其他设备上退出，请重新登录。';
    // Only sessions of this user are searched. The id of somebody else's device ends nothing and
    // gets the same reply as one already signed out, and so does an id that isn't a number, as NaN
    // equals nothing.
    if (desk.sessions.end(userId, ({ id }) => id === chosen, reason) === 0)
      throw notFound('这台设备已退出。');
    return {};
  }),

  post('/api/user/devices/sign-out-others', ({ userId, sessionId }) => ({
    count: desk.sessions.end(
      userId,
      ({ id }) => id !== sessionId,
      '这台设备的登录已在其他设备上退出，请重新登录。',
    ),
  })),

  get('/api/app/v1/settings/deletion', (call) => deletionOf(desk.of(call), desk.now)),

  post('/api/app/v1/settings/deletion', async (call) => {
    await askDeletion(desk, call);
    return {};
  }),

  post('/api/app/v1/settings/deletion/cancel', (call) => {
    // Takes back the deletion alone: automatic payments that askDeletion has ended aren't started
    // again.
    desk.of(call).deletionAskedAt = null;
    return {};
  }),

  post('/api/app/v1/settings/deletion/code', (call) => {
    const { phone } = desk.of(call);
    if (!phone) throw badRequest('账号没有绑定手机号，请用密码确认。');
    desk.codes.send('delete', { phone });
    return {};
  }),
];
