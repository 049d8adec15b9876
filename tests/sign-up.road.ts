/*
 * Registers a new account by e-mail, from the code in the message to the filled-in profile. The
 * code is taken from the service's log, which `startTavlo` collects in `messages`. On the way a
 * wrong code and a dropped request each have to show an error without losing the user's place.
 */
import { expect, test } from 'vitest';
import { startTavlo } from './tavlo.ts';

test('a new user signs up by e-mail, fills in the profile and is in', async () => {
  const { openApp, messages, faults } = await startTavlo();
  const page = await openApp({ as: 'login' });
  const control = (name: string) => page.getByTestId(name);
  await control('login-tab-register').click();
  await control('register-email').fill('xinren@example.com');
  await control('register-email-agree').click();
  await control('register-email-send').click();

  await control('register-verify').waitFor();
  // `keyboard.type` writes to whatever has the focus, so the field must have it first.
  await page.locator('[data-testid="auth-code"]:focus').waitFor();
  // Read once the code page is open, when the latest line of the log is the message with the code.
  const code = /验证码 (\d{6})/.exec(messages.at(-1) ?? '')?.[1] ?? '';
  // Surely wrong: 000000, unless that is the code, and then 000001.
  await page.keyboard.type(code === '000000' ? '000001' : '000000');
  await control('register-verify').click();
  await control('auth-error').waitFor();
  // Entered in two groups, 123456 as `123 456`, which the app has to accept.
  await control('auth-code').fill(`${code.slice(0, 3)} ${code.slice(3)}`);
  await page.keyboard.press('Enter');

  // A password manager has to know whose password it keeps.
  const owner = page
    .locator('form', { has: control('register-password') })
    .locator('[autocomplete=username]');
  expect(await owner.inputValue()).toBe('xinren@example.com');
  await control('register-password').fill('Lange Wege 2026!');
  await control('register-confirm').fill('Lange Wege 2026!');
  await control('register-age').click();
  await control('register-create').click();

  await control('setup-nickname').fill('新来的小满');
  await control('setup-gender').selectOption({ label: '女' });
  await control('setup-role-photographer').click();
  faults.push({ path: '/api/app/v1/account', kind: 'drop' });
  await control('setup-submit').click();
  await control('auth-error').waitFor();
  // The failed save leaves the form filled, so the second try needs no typing.
  expect(await control('setup-nickname').inputValue()).toBe('新来的小满');
  faults.length = 0;
  await control('setup-submit').click();

  await control('profile-setup-page').waitFor({ state: 'detached' });
  await control('top-menu').click();
  await control('drawer-who').getByText('新来的小满').waitFor();
});
