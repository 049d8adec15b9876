/*
 * Changes the password on one of two signed-in pages and follows what that does to the other. A
 * wrong old password is refused first; the right one then leaves this page signed in, while the
 * other is told to sign in again once it has been left and returned to. The device count tells the
 * same story: 4, then 1, then 2.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { demoAccount } from '../service/accounts/samples.ts';
import { leaveAndReturn, startTavlo } from './tavlo.ts';

const newPassword = 'tavlo-next-2027';

async function openSettings(page: Page): Promise<void> {
  await page.getByTestId('top-menu').click();
  await page.getByTestId('drawer-settings').click();
}

test('a new password keeps this phone signed in and sends the other one to sign in again', async () => {
  const { openApp } = await startTavlo();
  const [own, other] = [await openApp(), await openApp()];
  // The other page has its settings open, so that the count of 0 after the notice means that they
  // were closed.
  await openSettings(other);
  await openSettings(own);
  await own.getByTestId('settings-tab-account').click();
  await own.getByTestId('set-devices').getByText('4 台').waitFor();
  await own.getByTestId('set-password').click();
  const save = own.getByTestId('password-save');
  await own.getByTestId('password-old').fill('not-my-password');
  await own.getByTestId('password-new').fill(newPassword);
  await own.getByTestId('password-again').fill(newPassword);
  await save.click();
  await own.getByTestId('password-error').getByText('当前密码不正确。').waitFor();
  // The old password alone is typed again: the refused attempt must have left both fields of the
  // new one filled.
  await own.getByTestId('password-old').fill(demoAccount.password);
  await save.click();
  await own.getByText('密码已修改，其他设备已退出登录').waitFor();
  await own.getByTestId('set-devices').getByText('1 台').waitFor();

  const notice = other.getByTestId('session-notice');
  await leaveAndReturn(other);
  await notice.getByText('密码已修改，请重新登录。').waitFor();
  await other.getByTestId('session-notice-ok').click();
  expect(await other.getByTestId('settings-page').count()).toBe(0);
  await other.getByTestId('login-account').fill(demoAccount.account);
  await other.getByTestId('login-password').fill(newPassword);
  await other.getByTestId('login-agree').click();
  await other.getByTestId('login-submit').click();
  await other.getByTestId('main-shell').waitFor();

  // Still signed in after a reload, this page counts itself and the other one that has just come
  // back.
  await own.reload();
  await openSettings(own);
  await own.getByTestId('settings-tab-account').click();
  await own.getByTestId('set-devices').getByText('2 台').waitFor();
});
