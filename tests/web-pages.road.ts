/*
 * Walks through the service's web pages as they appear inside the app, in a real browser. Both
 * tests start from one helper that turns off two native screens, so that home and settings come
 * from the service. What lies in the web page is then reached through `web`, and the app's own
 * controls through `on`. Each test is one long walk on a single page: a step begins on the screen
 * where the one before it ended, so the order matters.
 */
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { pullDown, startTavlo } from './tavlo.ts';

const picture = fileURLToPath(new URL('../service/samples/202609180002-thumb.webp', import.meta.url));

async function openWithWebSettings(now?: string) {
  // Where the app has no screen of its own, the service's page shows.
  const tavlo = await startTavlo({ now, switches: { native_home: false, native_settings: false } });
  const page = await tavlo.openApp();
  const web = page.frameLocator('[data-web-view]');
  const on = (id: string) => page.getByTestId(id);
  const openFromDrawer = async (entry: string) => {
    await on('top-menu').tap();
    await on(entry).tap();
  };
  // Callers tap in the web page at once, so its content must be there before they get it.
  await web.getByText('月下持剑').waitFor();
  return { ...tavlo, page, web, on, openFromDrawer };
}

test('the service has its pages inside the app: signed in, with its pictures, files and native screens', async () => {
  const { page, web, on, openFromDrawer } = await openWithWebSettings();
  await web.getByText('月下持剑').tap();
  // The wait for the download begins before the tap: an event that came first would be missed.
  const [saved] = await Promise.all([page.waitForEvent('download'), web.getByText('保存').tap()]);
  expect(saved.suggestedFilename()).toBe('202609180009.jpg');
  await page.getByText('已保存到相册').waitFor();
  // Not awaited yet: the pull below causes this request, and the listener must be in place before
  // it.
  const again = page.waitForRequest((request) => request.url().endsWith('/artwork/202609180009'));
  // The tap has scrolled to its button.
  await web.locator('html').evaluate((root) => root.scrollTo(0, 0));
  await pullDown(page, 120);
  await again;
  await web.getByText('月下持剑').waitFor();
  await web.getByText('看大图').tap();
  await on('viewer-share').waitFor();
  await on('viewer-close').tap();
  await on('viewer-page').waitFor({ state: 'detached' });
  // The focus is inside the web page, and the back button still leaves it.
  await page.keyboard.press('Escape');
  await web.getByText('找到下一场创作的灵感').waitFor();

  await openFromDrawer('drawer-help');
  await web.getByText('我的任务').tap();
  await on('tk-page').waitFor();
  await on('feature-back').tap();
  await on('top-back').tap();

  await openFromDrawer('drawer-settings');
  await web.getByText('@linxia').waitFor();
  await web.getByLabel('选择头像').tap();
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), on('source-gallery').tap()]);
  await chooser.setFiles(picture);
  // Playwright reports a redirect as a response of its own, so the 302 can be checked itself and
  // not only the page it leads to.
  const sent = page.waitForResponse((response) => response.url().endsWith('/settings/avatar'));
  await web.getByText('更换头像').tap();
  expect((await sent).status()).toBe(302);

  await web.getByText('退出登录').tap();
  await on('login-page').waitFor();
  await page.getByText('《用户协议》').tap();
  await web.getByText('请在使用前完整阅读').waitFor();
  await page.keyboard.press('Escape');
  await on('titled-page').waitFor({ state: 'detached' });
});

test('a page that fails holds up nothing else, and a lost web session is renewed unseen', async () => {
  const { page, web, on, openFromDrawer, faults } = await openWithWebSettings('2029-03-01T10:00:00+08:00');
  faults.push({ path: '/manual', kind: 'stall' });
  await openFromDrawer('drawer-help');
  await on('web-progress').waitFor();
  await on('tab-miniApps').tap();
  await on('more-tile-bookings_tasks').tap();
  await on('tk-page').waitFor();
  await on('feature-back').tap();
  await on('tab-home').tap();

  // Swaps the stalled fault for a failing one within the same array. The running service was given
  // its faults through this list, so it is changed in place here and emptied through its length
  // below, never replaced.
  faults.splice(0, 1, { path: '/manual', kind: 'gateway' });
  await openFromDrawer('drawer-help');
  await on('web-offline').waitFor();
  faults.length = 0;
  await on('offline-retry').tap();
  await web.getByText('从接单到交付').waitFor();

  // Only the cookies go. The settings must then show the same account with no sign-in step
  // between.
  await page.context().clearCookies();
  await on('top-back').tap();
  await openFromDrawer('drawer-settings');
  await web.getByText('@linxia').waitFor();
});
