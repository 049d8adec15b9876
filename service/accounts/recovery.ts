/*
 * Lets somebody set a new password with a code sent to their phone or e-mail address, or leave a
 * request for help. A flow token ties the steps together: sending opens the flow, a right code
 * marks it as verified, and the reset stores the password, closes the flow and signs the caller
 * in. Requests for help lie in their own section of the store, from which other areas can have
 * entries removed.
 */
import { badRequest, type Call, type Json, openGet, openPost, type Route } from '../core/area.ts';
import { addNewest, dropFrom } from '../core/lists.ts';
import { readTrimmed } from '../core/read-fields.ts';
import type { Store } from '../core/store.ts';
import { textOf, trimmed } from '../core/values.ts';
import { maskedTarget } from './codes.ts';
import type { AccountDesk } from './desk.ts';
import { dialCodes, readTarget } from './read-target.ts';
import { openSession } from './sign-in.ts';

/** A request for help, for the support staff to look at. */
interface Request {
  /**
   * Dial code and number in one text, such as "+86 13800138000", or empty if only an e-mail
   * address was given.
   */
  readonly phone: string;
  readonly email: string;
  readonly contact: string;
  readonly note: string;
  readonly at: number;
}

/** The newest are kept, as anybody can send any number. */
const mostRequests = 100;
const requestsOf = (store: Store) => store.section<Request[]>('recoveryRequests', () => []);

/**
 * Earlier versions stored texts of any length, and a huge one slows down each save. Nobody types this much.
 */
const longestOfHand = 100_000;
export const dropFloods = (store: Store): void =>
  dropFrom(requestsOf(store), (request) =>
    Object.values(request).some((value) => textOf(value).length > longestOfHand),
  );

/**
 * One match is enough: a request goes if either its phone or its e-mail address is in the set.
 */
export const forgetRequests = (store: Store, addresses: ReadonlySet<string>): void =>
  dropFrom(requestsOf(store), ({ phone, email }) => addresses.has(phone) || addresses.has(email));

async function resetPassword(desk: AccountDesk, call: Call): Promise<Json> {
  const { body } = call;
  const { target, stored } = await desk.readNewPassword('recover', body);
  // Looked up after the wait, as the account may have been removed since the flow was opened.
  const account = desk.book.byTarget(target);
  if (!account) throw badRequest('这个账号已注销。', 'flow_expired');
  account.password = stored;
  // Tries counted against the old password must not hold back the new one.
  Object.assign(account, { wrongPasswords: [], wrongAtAppeals: [] });
  // This has to come before openSession: it ends each session of the account, and would end the
  // new one too.
  desk.sessions.end(account.id, () => true, '密码已重置，请重新登录。');
  desk.codes.closeFlow(textOf(body.flow_token));
  return openSession(desk, account, call);
}

export const recoveryRoutes = (desk: AccountDesk): Route[] => [
  openGet('/api/app/v1/auth/recover/options', () => ({
    sms_enabled: true,
    mail_enabled: true,
    dial_codes: dialCodes,
  })),

  openPost('/api/app/v1/auth/recover/send', ({ body }) => {
    const target = readTarget(body.channel === 'email' ? 'email' : 'phone', body);
    // An unknown address gets a flow and a token as well, so the reply doesn't tell whether there
    // is an account. Only the owner of the address learns it, from the message.
    const isKnown = desk.book.byTarget(target) !== undefined;
    const flow = desk.codes.openFlow('recover', target);
    desk.codes.sendFor(flow, isKnown ? undefined : '有人想找回密码，但这里没有注册过账号。');
    return { flow_token: flow.token, target: maskedTarget(target) };
  }),

  openPost('/api/app/v1/auth/recover/verify', ({ body }) => {
    const flow = desk.codes.flow('recover', textOf(body.flow_token));
    // A code can be used once, but the app repeats this request when its reply was lost.
    if (!flow.verified) desk.codes.check('recover', flow.target, trimmed(body.code));
    flow.verified = true;
    return {};
  }),

  openPost('/api/app/v1/auth/recover/reset', (call) => resetPassword(desk, call)),

  openPost('/api/app/v1/auth/recover/manual', ({ body }) => {
    const text = (key: string, label: string, most: number) => readTrimmed(body, key, label, most);
    const phone = text('phone', '手机号', 20);
    // Without a number the phone stays empty and the dial code isn't read. A lone "+86 " would
    // otherwise pass for a phone in the check below.
    const request = {
      phone: phone && `+${text('dial_code', '国家或地区', 20)} ${phone}`,
      email: text('email', '邮箱', 254),
      contact: text('contact', '联系方式', 200),
      note: text('note', '补充说明', 2000),
    };
    if (!request.phone && !request.email) throw badRequest('请填写账号绑定的手机号或邮箱。');
    if (!request.contact) throw badRequest('请填写现在能联系到你的方式。');
    addNewest(requestsOf(desk.context.store), { ...request, at: desk.now }, mostRequests);
    return {};
  }),
];
