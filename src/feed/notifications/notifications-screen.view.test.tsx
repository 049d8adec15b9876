/*
 * Checks in a real browser that a row arriving late can't catch a tap aimed at the row it
 * displaces. The answer for follows is held back until the like row is on screen and measured,
 * then released, and the old spot is clicked at once.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { showView } from '../../ui/test-view.ts';
import { NotificationsScreen } from './notifications-screen.tsx';

test('what comes late takes no tap that was meant for the row in whose place it stands', async () => {
  const late = deferred<TestAnswer>();
  // The minute serves as actor id and as time, so the follow at 01:02 is newer than the like at
  // 01:01.
  const eventOf = (kind: string, minute: number) => ({
    json: {
      ok: true,
      items: [{ kind, actor_id: minute, actor_name: kind, created_at: `2026-05-01 01:0${minute}` }],
    },
  });
  const { app } = await testApp(({ url }) => {
    if (url.pathname.endsWith('/events/follows')) return late.promise;
    return url.pathname.endsWith('/events/engagement') ? eventOf('like', 1) : { json: { ok: true } };
  });
  const close = vi.fn();
  showView(
    <AppScopeContext.Provider value={app}>
      <NotificationsScreen onClose={close} />
    </AppScopeContext.Provider>,
  );
  const row = (text: string) => page.getByTestId('notification-row').filter({ hasText: text });
  // The first load stores its results only once all its categories have settled, so engagement is
  // opened alone to get its row while follows still hangs.
  for (const tab of ['engagement', 'all']) await page.getByTestId(`notifications-tab-${tab}`).click();
  await expect.element(row('like')).toBeVisible();
  const { x, y, width, height } = row('like').element().getBoundingClientRect();
  // By then taps are no longer ignored because of the change of tab.
  await new Promise((done) => setTimeout(done, 400));
  late.resolve(eventOf('follow', 2));
  await vi.waitUntil(() => row('follow').query(), { interval: 1 });
  // At once: a tap through the browser may come too late on a busy machine.
  (document.elementFromPoint(x + width / 2, y + height / 2) as HTMLElement).click();
  // A tap that reached a row's link would have closed the page with a path.
  expect(close).not.toHaveBeenCalled();
});
