/*
 * Runs the home page in a browser with simulated fingers and a stubbed service, to follow one
 * earlier year from opening, through a late reply, to a reload by pulling.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { deferred } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { dragFinger, moveFingers, showView } from '../../ui/test-view.ts';
import { BookingsHomePage } from './home-page.tsx';

// Fakes only these two functions; intervals, dates and animation frames stay real.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
// Pending timeouts run before the real functions return, so none is lost between tests.
afterEach(() => void vi.runOnlyPendingTimers().useRealTimers());

test('an earlier year comes on a tap, takes no tap meant for the next one, and a pull loads it again', async () => {
  const first = deferred<void>();
  // The stub reads this variable at each request, so assigning it later changes the next reply.
  let orders = [1, 2, 3].map((booking_id) => ({ booking_id, client_cn: '阿狸', date: '2022-02-07' }));
  const { app, opened } = await testApp(async ({ url }) => {
    if (!url.pathname.endsWith('/home/2022')) {
      const earlier_years = ['2022', '2021'].map((year) => ({ year, count: 1 }));
      return { json: { ok: true, intro_seen: true, events: [], standalone: [], earlier_years } };
    }
    // Once resolved, this no longer holds anything back, so the reload after the pull is answered
    // at once.
    await first.promise;
    return { json: { ok: true, standalone: orders } };
  });
  const place = showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <div style={{ display: 'flex', flexDirection: 'column', height: '100%' }}>
          <BookingsHomePage />
        </div>
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  place.style.cssText = 'position: fixed; inset: 0';
  await expect.element(page.getByTestId('bk-year-2022')).toBeVisible();
  await vi.advanceTimersByTimeAsync(1000);
  // A point 40 pixels right of and 20 below the element's top left corner: a corner at (16, 300)
  // gives (56, 320).
  const placeOf = (id: string) => {
    const { x, y } = page.getByTestId(id).element().getBoundingClientRect();
    return [x + 40, y + 20] as const;
  };
  await moveFingers([placeOf('bk-year-2022')]);
  // While that year loads, the user is about to tap the next one.
  await expect.element(page.getByTestId('bk-year-2022')).toHaveAttribute('aria-expanded', 'true');
  await vi.advanceTimersByTimeAsync(1000);
  // Measured before the orders arrive, since they push this button down and put an order at the
  // point.
  const next = placeOf('bk-year-2021');
  first.resolve();
  await expect.poll(() => page.getByTestId('bk-row-1').query()).not.toBeNull();
  await moveFingers([next]);
  expect(opened).toEqual([]);

  orders = [{ booking_id: 4, client_cn: '小白', date: '2022-03-01' }];
  await vi.advanceTimersByTimeAsync(1000);
  // A drag of 300 pixels straight down, which is the pull.
  await dragFinger([100, 200], [100, 500]);
  // Order 4 is only in the second list, so seeing it proves that the open year loaded again, not
  // just the home.
  await expect.element(page.getByTestId('bk-row-4')).toBeVisible();
});
