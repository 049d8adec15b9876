import { type Call, type Json, Refusal } from '../core/area.ts';
import type { Account } from './account.ts';
import { openAgreements } from './agreements.ts';

interface Step {
  readonly code: string;
  readonly message: string;
  readonly path: string;
  readonly details?: Json;
}

/** What an account has to settle before it can go on, if anything. */
export function openStep(account: Account): Step | undefined {
  if (account.deletionAskedAt !== null) {
    return {
      code: 'account_deletion_pending',
      message: '账号正在注销冷静期，撤销注销后可以继续使用。',
      path: '/account/deletion',
    };
  }
  if (openAgreements(account.agreed).length > 0) {
    const next = account.profileDone ? '/' : '/register/profile';
    const path = `/account/consent?next=${encodeURIComponent(next)}`;
    return {
      code: 'consent_required',
      message: '协议有更新，请阅读并同意后继续使用。',
      path,
      details: { consent_url: path },
    };
  }
  if (!account.profileDone) {
    return { code: 'profile_required', message: '请先完善资料。', path: '/register/profile' };
  }
  return undefined;
}

/**
 * Open during a step: the requests of the steps themselves, and those of the app's frame around every screen.
 */
const alwaysOpen = [
  '/api/app/v1/auth/',
  '/api/app/v1/account/',
  '/api/app/v1/settings/deletion',
  '/api/app/v1/appeals',
  '/api/app/v1/nav',
  '/api/app/v1/mini-apps',
  '/api/billing/account',
  '/api/notifications',
  '/api/profile/',
  '/api/user/handle',
];

const restrictedPaths: Record<string, readonly string[]> = {
  upload: ['/api/upload', '/api/app/v1/upload/', '/upload'],
  report: ['/api/reports'],
};

/** Refuses a request of an account with an open step, or of one that may not use the feature. */
export function checkGates(account: Account, call: Call, now: number): void {
  const step = openStep(account);
  if (step && !alwaysOpen.some((path) => call.path.startsWith(path))) {
    throw new Refusal(403, step.code, step.message, step.details);
  }
  if (call.method === 'GET') return;
  for (const { feature, label, expiresAt } of account.restrictions) {
    const isOver = expiresAt !== null && expiresAt <= now;
    if (isOver || !restrictedPaths[feature]?.some((path) => call.path.startsWith(path))) continue;
    throw new Refusal(403, 'account_restricted', `你的账号目前不能使用“${label}”，可以提交申诉。`, {
      appeal_url: '/appeal',
    });
  }
}
