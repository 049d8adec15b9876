/*
 * Follows the app from its first start to the sign-in page and back out, and then through starts
 * on which the service, the network or some of the app's own files are missing. Failures of the
 * service are made through the `faults` list, those of files through Playwright routes. Most tests
 * let `openApp` load the page once, set up the failure and then reload or tap on. What they wait
 * for is the page or message that a user would see.
 */
import { expect, test } from 'vitest';
import { signIn, startTavlo } from './tavlo.ts';

test('a person opens the app, agrees, signs in, and signs out again', async () => {
  // The service's own settings page has the way out.
  const { openApp } = await startTavlo({ switches: { native_settings: false } });
  const page = await openApp({ as: 'new' });
  const requests: string[] = [];
  // The agreement is still open at this point, so the list holds what the app asks for while the
  // user declines, goes back and reads the terms.
  page.on('request', (request) => requests.push(request.url()));
  await page.getByTestId('firstrun-decline').click();
  await page.getByTestId('firstrun-back').click();
  await page.getByTestId('firstrun-terms').click();
  await page.getByTestId('legal-doc-terms').getByText('服务内容').waitFor();
  await page.getByTestId('feature-back').click();
  // Nothing may go through the relay before the user has agreed.
  expect(requests.filter((url) => url.includes('/relay/'))).toEqual([]);

  await page.getByTestId('firstrun-accept').click();
  await page.getByTestId('login-account').fill('13800138000');
  await page.getByTestId('login-password').fill('wrong');
  await page.getByTestId('login-agree').click();
  await page.getByTestId('login-submit').click();
  await page.getByTestId('login-notice').waitFor();
  // A wrong password must not cost the user the account name already typed.
  expect(await page.getByTestId('login-account').inputValue()).toBe('13800138000');
  await signIn(page);

  // The session has to outlast a restart; the reload after signing out shows in turn that it is
  // really gone.
  await page.reload();
  await page.getByTestId('main-shell').waitFor();
  await page.getByTestId('top-menu').click();
  await page.getByTestId('drawer-settings').click();
  // The settings page is the service's own web page inside a frame, which locators of the outer
  // page don't reach.
  await page.frameLocator('[data-web-view]').getByText('退出登录').click();
  await page.getByTestId('login-page').waitFor();
  await page.reload();
  await page.getByTestId('login-page').waitFor();
});

test('an unreachable service shows a message, and the app goes on when it is back', async () => {
  const { openApp, faults } = await startTavlo({ faults: [{ path: '/api', kind: 'drop' }] });
  const page = await openApp({ as: 'new' });
  await page.getByTestId('firstrun-accept').click();
  await page.getByText('网络连接失败，请检查网络后重试。').waitFor();
  // Emptied in place, because the service holds this same array; the next request then gets
  // through.
  faults.length = 0;
  await page.getByTestId('offline-retry').click();
  await page.getByTestId('login-page').waitFor();
});

test('without a network the app waits, and goes on by itself once there is one', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ as: 'new' });
  // Only now, since the page itself had to be loaded over the network first.
  await page.context().setOffline(true);
  await page.getByTestId('firstrun-accept').click();
  await page.getByTestId('startup-offline').waitFor();
  // No retry is tapped here: the app has to notice the network by itself.
  await page.context().setOffline(false);
  await page.getByTestId('login-page').waitFor();
});

test('code that does not come keeps no start from telling that the service is out of reach', async () => {
  const { openApp, faults } = await startTavlo();
  const page = await openApp();
  // A handler that does nothing leaves the request open, neither answered nor failed, so the main
  // code never arrives. The message awaited below has to come from what loads without it.
  await page.route('**/assets/main-*.js', () => {});
  faults.push({ path: '/api', kind: 'drop' });
  // The usual wait for the load event could last as long as the script is missing.
  await page.reload({ waitUntil: 'commit' });
  await page.getByTestId('startup-offline').waitFor();
});

test('the app draws nothing before its style has come', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ as: 'new' });
  await page.addInitScript(() => {
    // A link's `sheet` is null until its style has loaded.
    const sheets = () =>
      [...document.querySelectorAll('link[rel="stylesheet"]')].map((link) => 'sheet' in link && link.sheet);
    new MutationObserver((_, observer) => {
      // The splash may stand there earlier; the first other child of `#app` counts as drawing.
      if (!document.querySelector('#app > :not(.brand-splash)')) return;
      // Only the first drawing is judged; a later look would find the style loaded in any case.
      observer.disconnect();
      Object.assign(window, { drawnWithStyle: sheets().every(Boolean) });
    }).observe(document, { childList: true, subtree: true });
  });
  // Holds the style back for a second, so that an app that didn't wait for it would draw first and
  // be caught.
  await page.route('**/assets/index-*.css', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  // The script and the route apply only to loads after they were set, and `openApp` has already
  // loaded the page once.
  await page.reload();
  await page.getByTestId('firstrun-accept').waitFor();
  expect(await page.evaluate('drawnWithStyle')).toBe(true);
});

test('an app that was updated while it was open finds its new files', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ as: 'new' });
  // Stands for the update: the file is missing for the page that is open and there for one that
  // starts anew.
  let isNewStart = false;
  await page.route('**/assets/sign-in-page-*.js', (route) =>
    isNewStart ? route.continue() : route.fulfill({ status: 404 }),
  );
  // The first start loaded this file before it was gone: only a new start misses it.
  await page.reload();
  await page.getByTestId('firstrun-accept').click();
  await page.getByText('页面没有打开').waitFor();
  // `||=` keeps the flag set once a navigation was seen; the requests for scripts that follow
  // would otherwise clear it. So a retry succeeds only if it reloads the whole page.
  page.on('request', (request) => {
    isNewStart ||= request.isNavigationRequest();
  });
  await page.getByTestId('offline-retry').click();
  await page.getByTestId('login-page').waitFor();
});

test('a page whose files did not come opens at the next try', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ as: 'login' });
  // Set after the sign-in page has loaded, so only the files of the next page fail.
  await page.route('**/assets/*', (route) => route.abort());
  await page.getByTestId('login-register').click();
  await page.getByText('页面没有打开').waitFor();
  await page.unroute('**/assets/*');
  await page.getByTestId('offline-retry').click();
  // Had the whole app been reloaded for it, the sign-in page would show.
  await page.getByTestId('register-page').waitFor();
});
