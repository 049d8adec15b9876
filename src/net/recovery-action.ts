import { textOrEmpty } from '../values/json.ts';
import type { ApiError } from './api-error.ts';
import { inAppPathOr, validateInAppPath } from './in-app-path.ts';

export type RecoveryKind =
  | 'session'
  | 'update'
  | 'consent'
  | 'profile'
  | 'phone'
  | 'deletion'
  | 'restricted'
  | 'membership'
  | 'captcha'
  | 'notice';

/** What the user can do about a failed request. */
export interface RecoveryAction {
  readonly kind: RecoveryKind;
  readonly message: string;
  /** The in-app path that the button opens; for an update the download address. */
  readonly target?: string;
  readonly buttonLabel?: string;
}

/** `returnTo` is the path of the screen that sent the request: a captcha is answered there. */
export function recoveryAction(error: ApiError, returnTo = '/search'): RecoveryAction {
  const { code, details, message, status } = error;
  const offer = (kind: RecoveryKind, target: string, buttonLabel: string): RecoveryAction => ({
    kind,
    message,
    target,
    buttonLabel,
  });
  if (error.isSessionEnded) return { kind: 'session', message };
  if (status === 426 || code === 'app_update_required') {
    return { kind: 'update', message, target: textOrEmpty(details.download_url) };
  }
  switch (code) {
    case 'consent_required':
      return offer('consent', inAppPathOr(details, 'consent_url', '/account/consent'), '查看并同意');
    case 'profile_required':
      return offer('profile', '/register/profile', '去完善资料');
    case 'phone_verification_required':
      return offer('phone', inAppPathOr(details, 'bind_url', '/account/phone'), '去绑定手机号');
    case 'account_deletion_pending':
      return offer('deletion', '/account/deletion', '查看注销状态');
    case 'account_restricted':
      return offer('restricted', inAppPathOr(details, 'appeal_url', '/appeal'), '去申诉');
    case 'membership_required':
      return offer('membership', '/billing/vip', '了解会员');
    case 'captcha_required':
      return offer('captcha', validateInAppPath(returnTo) ?? '/search', '去验证');
    default:
      return { kind: 'notice', message };
  }
}
