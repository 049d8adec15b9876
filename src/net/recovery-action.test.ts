/*
 * Checks which way out a failed request offers the user, and that an address named by the reply
 * replaces the built-in path only if it is a path inside the app.
 */
import { expect, test } from 'vitest';
import { ApiError } from './api-error.ts';
import { recoveryAction } from './recovery-action.ts';

test.each([
  [401, 'session_revoked', {}, 'session', undefined],
  [426, 'consent_required', { download_url: 'https://a.test' }, 'update', 'https://a.test'],
  [403, 'consent_required', { consent_url: 'https://evil.test/' }, 'consent', '/account/consent'],
  [
    403,
    'consent_required',
    { consent_url: '/account/consent?next=/a' },
    'consent',
    '/account/consent?next=/a',
  ],
  [403, 'phone_verification_required', { bind_url: '//evil.test' }, 'phone', '/account/phone'],
  [403, 'captcha_required', {}, 'captcha', '/search'],
  [500, 'odd', {}, 'notice', undefined],
])('%i %s with %j leads to %s at %s', (status, code, details, kind, target) => {
  // `upload` has no leading slash, so it fails as a return path and the captcha row ends at
  // `/search`.
  expect(recoveryAction(new ApiError(status, code, 'm', details), 'upload')).toMatchObject({
    kind,
    message: 'm',
  });
  // Rows without a button expect `undefined` here; the update row keeps its full address.
  expect(recoveryAction(new ApiError(status, code, 'm', details), 'upload').target).toBe(target);
});
