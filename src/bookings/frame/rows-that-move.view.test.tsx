/*
 * Checks in a browser that a second tap on the same spot does nothing when the first has just
 * moved the rows or emptied the form. showPage puts a page on a pretend ledger and returns a
 * function that lists the POST requests sent so far. The tests tap by coordinates and step through
 * the waiting time with faked timeouts.
 */
import type { ComponentChild } from 'preact';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { testApp } from '../../test-app.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { moveFingers, showView } from '../../ui/test-view.ts';
import { ArchivedEventsPage } from '../events/archived-page.tsx';
import { BookingEventPage } from '../events/event-page.tsx';
import { BookingsHomePage } from '../events/home-page.tsx';
import { PricePresetsPage } from '../orders/presets-page.tsx';
import { TasksPage } from '../tasks/tasks-page.tsx';

// Only these two functions are faked: Date and animation frames stay real, so the browser goes on
// rendering between the steps.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
// Timeouts still waiting are run before the real ones return, so that no test leaves one behind.
afterEach(() => void vi.runOnlyPendingTimers().useRealTimers());

/** A ledger of three: whatever is sent archives one, takes one back or ticks one off. */
async function showPage(content: ComponentChild) {
  let left = [1, 2, 3];
  const { app, phone } = await testApp(({ method, url }) => {
    // Each such request drops the first id, whatever it asked for: 1, 2, 3 becomes 2, 3 and then
    // 3. From the first drop on, the single event also counts as archived.
    if (method === 'POST' && !url.pathname.endsWith('/intro')) left = left.slice(1);
    const events = left.map((id) => ({ event_id: id, title: `漫展 ${id}`, phase: 'ended' }));
    const items = left.map((id) => ({ key: `todo-${id}`, kind: 'todo', title: `待办 ${id}`, todo_id: id }));
    const event = { title: '漫展', archived_at: left.length < 3 ? 5 : null };
    return {
      json: { ok: true, intro_seen: true, events, event, groups: [{ key: 'later', label: '以后', items }] },
    };
  });
  const place = showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <div style={{ display: 'flex', flexDirection: 'column', height: '100%' }}>{content}</div>
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  place.style.cssText = 'position: fixed; inset: 0';
  // The list is filtered anew at each call, so a test can poll it.
  return () => phone.requests.filter(({ method }) => method === 'POST');
}

test.each([
  ['an event to archive', <BookingsHomePage />, 'bk-archive-1', '漫展 1'],
  ['an archived event', <ArchivedEventsPage />, 'bk-archive-1', '漫展 1'],
  ['a task', <TasksPage />, 'tk-check-todo-1', '待办 1'],
  ['the archiving of an event', <BookingEventPage eventId={1} />, 'bk-event-archive', '归档'],
])('a second tap on %s changes nothing more', async (_, content, button, text) => {
  const sent = await showPage(content);
  await expect.element(page.getByTestId(button)).toBeVisible();
  await vi.advanceTimersByTimeAsync(1000);
  // Measured once, before the first tap: afterwards the element may be gone, and the later taps
  // must still land where it was.
  const { x, y, width, height } = page.getByTestId(button).element().getBoundingClientRect();
  const tap = () => moveFingers([[x + width / 2, y + height / 2]]);
  await tap();
  await expect.poll(() => sent().length).toBe(1);
  // A quarter of a second is enough for the old text to go, yet the tap that follows must still be
  // ignored.
  await vi.advanceTimersByTimeAsync(250);
  await expect.element(page.getByText(text, { exact: true })).not.toBeInTheDocument();
  await tap();
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent()).toHaveLength(1);
  // A later tap is meant for what has moved there, and counts.
  await tap();
  await expect.poll(() => sent().length).toBe(2);
});

test('a second tap on the button that saves a price does not try to save the emptied form', async () => {
  await showPage(<PricePresetsPage />);
  const name = page.getByLabelText('名称', { exact: true });
  await name.fill('单人');
  await vi.advanceTimersByTimeAsync(1000);
  const { x, y, width, height } = page.getByTestId('bk-preset-save').element().getBoundingClientRect();
  const tap = () => moveFingers([[x + width / 2, y + height / 2]]);
  await tap();
  await expect.element(name).toHaveValue('');
  await vi.advanceTimersByTimeAsync(250);
  await tap();
  // A refused save would show an alert, so none means that the second tap did not reach the
  // button's action.
  expect(page.getByRole('alert').elements()).toHaveLength(0);
});
