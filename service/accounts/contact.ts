/*
 * Binds a phone number or email address to an account in two requests. The first sends a code and
 * notes the address as pending on the account; the second checks the code and moves the address
 * from pending to bound. Both kinds share the same handlers, and the bound number also decides
 * whether the account still needs a phone for uploading.
 */
import { badRequest, get, type Json, post, Refusal, type Route } from '../core/area.ts';
import { textOf, trimmed } from '../core/values.ts';
import type { Account } from './account.ts';
import { maskedTarget, resendAfter, type Target } from './codes.ts';
import type { AccountDesk } from './desk.ts';
import { dialCodes, readTarget } from './read-target.ts';

type Kind = 'phone' | 'email';

const boundTarget = ({ phone, email }: Account, kind: Kind): Target | undefined => {
  if (kind === 'phone') return phone ? { phone } : undefined;
  return email ? { email } : undefined;
};

const pendingTarget = ({ pendingPhone, pendingEmail }: Account, kind: Kind): Target | undefined => {
  if (kind === 'phone') return pendingPhone ? { phone: pendingPhone } : undefined;
  return pendingEmail ? { email: pendingEmail } : undefined;
};

/** A bound phone number as every page shows it. */
export function phoneEntry({ phone }: Account): { masked: string; verified: boolean; foreign: boolean } {
  return {
    masked: phone ? maskedTarget({ phone }) : '',
    verified: phone !== null,
    foreign: phone !== null && phone.dial !== '86',
  };
}

/** Uploading needs a number of mainland China. */
export function needsPhone(account: Account): boolean {
  // Both parts are needed, as an account without a number counts as not foreign. No number or one
  // with dial code 1 gives true, one with 86 gives false.
  const { verified, foreign } = phoneEntry(account);
  return !verified || foreign;
}

function contactOf(desk: AccountDesk, account: Account): Json {
  const pending = (kind: Kind) => {
    const target = pendingTarget(account, kind);
    // The pending address stays on the account after its code has expired or was mistyped too
    // often, so the codes have to be asked as well.
    if (!target || !desk.codes.isPending('bind', target)) return null;
    return { resend_after: desk.codes.secondsLeft('bind', target) };
  };
  return {
    phone: { ...phoneEntry(account), pending: pending('phone') },
    email: {
      masked: account.email && maskedTarget({ email: account.email }),
      verified: account.email !== '',
      pending: pending('email'),
    },
    sms_enabled: true,
    mail_enabled: true,
  };
}

function checkFree(desk: AccountDesk, account: Account, target: Target): void {
  const owner = desk.book.byTarget(target);
  if (owner === account) throw badRequest('这就是当前绑定的，不需要更换。');
  if (owner) throw new Refusal(409, 'contact_taken', '已绑定其他账号，请换一个。');
}

export const contactRoutes = (desk: AccountDesk): Route[] => {
  const sending = (kind: Kind) =>
    post(`/api/app/v1/settings/${kind}/code`, async (call) => {
      const account = desk.of(call);
      const target = readTarget(kind, call.body);
      // The password is asked for only when replacing a bound address of this kind; the first one
      // can be added without it.
      if (boundTarget(account, kind)) {
        await desk.confirmCaller(call, textOf(call.body.password), '当前登录密码不正确。');
      }
      checkFree(desk, account, target);
      // Throws if a code went out too recently or too often. The address is noted as pending only
      // afterwards, so a refusal leaves the earlier pending one in place.
      desk.codes.send('bind', target);
      if ('phone' in target) account.pendingPhone = target.phone;
      else account.pendingEmail = target.email;
      return { resend_after: resendAfter };
    });

  const verifying = (kind: Kind) =>
    post(`/api/app/v1/settings/${kind}/verify`, (call) => {
      const account = desk.of(call);
      // The address comes from the account and not from the request, so the code can confirm only
      // the address noted when it was sent.
      const target = pendingTarget(account, kind);
      if (!target) throw badRequest('请先获取验证码。', 'code_expired');
      desk.codes.check('bind', target, trimmed(call.body.code));
      // Checked again, because another account may have bound the address since the code was sent.
      // The code is used up by then, so a refusal here means asking for a new one.
      checkFree(desk, account, target);
      if ('phone' in target) Object.assign(account, { phone: target.phone, pendingPhone: null });
      else Object.assign(account, { email: target.email, pendingEmail: '' });
      return { tokens: desk.sessions.renew(call.sessionId), [kind]: maskedTarget(target) };
    });

  return [
    get('/api/app/v1/settings/contact', (call) => contactOf(desk, desk.of(call))),
    sending('phone'),
    sending('email'),
    verifying('phone'),
    verifying('email'),
    get('/api/app/v1/upload/phone-gate', (call) => {
      const account = desk.of(call);
      return { regions: dialCodes, required: needsPhone(account), phone: phoneEntry(account) };
    }),
  ];
};
