/*
 * Signs a guest in through the mini-apps tab, in eight concurrent runs that each start a service
 * and a page of their own. API answers and failed requests gather in a log as the taps go on. A
 * run that breaks prints that log and takes a screenshot.
 */
import { test } from 'vitest';
import { demoAccount } from '../service/accounts/samples.ts';
import { startTavlo } from './tavlo.ts';
test.concurrent.each([1, 2, 3, 4, 5, 6, 7, 8])('guest %s', async (n) => {
  const { openApp } = await startTavlo({ switches: { guest_browse: true } });
  const page = await openApp({ as: 'guest' });
  const log: string[] = [];
  page.on('response', (r) => /api/.test(r.url()) && log.push(`${r.status()} ${r.request().method()} ${r.url().replace(/.*tavlo.test/, '')}`));
  page.on('requestfailed', (r) => log.push(`FAILED ${r.method()} ${r.url().replace(/.*tavlo.test/, '')} ${r.failure()?.errorText}`));
  const on = (id: string) => page.getByTestId(id);
  try {
    await on('tab-miniApps').click();
    await on('guest-login-go').click();
    await on('login-account').fill(demoAccount.account);
    await on('login-password').fill(demoAccount.password);
    await on('login-agree').click();
    await on('login-submit').click();
    await on('more-edit').click();
  } catch (e) {
    console.log(n, String(e).slice(0, 120), log.join('\n'));
    await page.screenshot({ path: `/tmp/look/guest-${n}.png` });
    // Thrown again, since the catch would otherwise let a broken run pass.
    throw e;
  }
});
