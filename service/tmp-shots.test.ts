/*
 * Takes screenshots of a list of pages at two widths, in a real browser against a freshly started
 * service. It asserts nothing; the pictures in /tmp are the result. The token is first traded for
 * a web session, whose cookie the browser then sends.
 */
import { test } from 'vitest';
import { chromium } from 'playwright';
import { startService } from './test-service.ts';
test('shots', async () => {
  const service = await startService();
  const { access_token: token } = await service.signIn();
  const { code } = (await service.call('POST', '/api/app/v1/auth/web-session', { token })).json;
  const reply = await service.call('GET', `/app/session?code=${code}&next=/`);
  // Keeps only the name=value pair; attributes such as Path do not belong in a request's Cookie
  // header.
  const cookie = reply.headers.get('set-cookie')?.split(';')[0] ?? '';
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
  for (const width of [360, 412]) {
    const context = await browser.newContext({ viewport: { width, height: 760 }, userAgent: width === 360 ? 'x TavloApp/1.01.11 (android)' : 'x', extraHTTPHeaders: { cookie } });
    const page = await context.newPage();
    for (const path of ['/', '/settings', '/about', '/manual', '/mini-apps', '/artwork/202609180009', '/profile', '/user-agreement', '/billing', '/mini-apps/shoot-plans/new?date=2026-11-20&start=09:00', '/search?q=zzzz', '/login']) {
      await page.setExtraHTTPHeaders(path === '/login' ? {} : { cookie });
      await page.goto(service.base + path, { waitUntil: 'networkidle' });
      // Runs of other characters become one underscore: /search?q=zzzz at 360 gives
      // shot-360-_search_q_zzzz.png.
      await page.screenshot({ path: `/tmp/shot-${width}-${path.replace(/\W+/g, '_')}.png` });
    }
    await context.close();
  }
  await browser.close();
  await service.close();
}, 120000);
