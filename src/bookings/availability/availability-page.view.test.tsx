/*
 * Browser tests for picking days and saving their mark on the availability page. `showDays` mounts
 * the page in a test app whose requests are answered with the range of May 2026, and returns the
 * cell of 12 May, scrolled to the middle. A test then presses or clicks that cell and waits for
 * the page to follow, since drawing happens some time after the event.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { dragFinger, showView } from '../../ui/test-view.ts';
import { AvailabilityPage } from './availability-page.tsx';

/** With one day in sight. */
async function showDays(height = '100%', saved?: Promise<TestAnswer>) {
  const reply = { json: { ok: true, range: { start: '2026-05-01', end: '2026-05-31' } } };
  // A promise is truthy even while it is pending, so a PUT waits for `saved` until the test
  // resolves it. Other requests, and a PUT without `saved`, get the range at once.
  const { app } = await testApp(({ method }) => (method === 'PUT' && saved) || reply);
  const place = showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <div style={{ display: 'flex', flexDirection: 'column', height: '100%' }}>
          <AvailabilityPage />
        </div>
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  // With top, bottom and height all set, CSS lets go of the bottom, so `180px` gives a low page at
  // the top of the window.
  place.style.cssText = `position: fixed; inset: 0; height: ${height}`;
  const day = page.getByTestId('av-day-2026-05-12');
  await expect.element(day).toBeVisible();
  day.element().scrollIntoView({ block: 'center' });
  return day;
}

test('a finger that rests on a day begins a stretch, and a tap ends it', async () => {
  const day = await showDays();
  const { x, y } = day.element().getBoundingClientRect();
  // Start and end are the same point inside the cell, so no movement breaks off the press.
  await dragFinger([x + 10, y + 10], [x + 10, y + 10], 700);
  await expect.element(page.getByText('已选 1 天')).toBeVisible();
  await userEvent.click(page.getByTestId('av-day-2026-05-14'));
  // The 12th to the 14th, both included, are three days.
  await expect.element(page.getByText('已选 3 天')).toBeVisible();
});

test('over the keyboard of a phone held sideways the fields take taps, not the button below them', async () => {
  const day = await showDays('180px');
  await userEvent.click(day);
  const city = page.getByTestId('av-city');
  await userEvent.click(city);
  await expect.element(city).toHaveFocus();
});

test('no word is taken while a day gets its mark: it would seem to be part of it', async () => {
  const saved = deferred<TestAnswer>();
  await userEvent.click(await showDays(undefined, saved.promise));
  // Looks the note up anew at each poll. `inert` stands on an element around the input, hence
  // `closest`.
  const isLocked = () => page.getByTestId('av-note').element().closest('[inert]') !== null;
  expect(isLocked()).toBe(false);
  await userEvent.click(page.getByTestId('av-apply'));
  await expect.poll(isLocked).toBe(true);
  // A refused save must unlock the fields too, or the user could not shorten the note.
  saved.resolve({ status: 400, json: { ok: false, message: '备注太长。' } });
  await expect.poll(isLocked).toBe(false);
});
