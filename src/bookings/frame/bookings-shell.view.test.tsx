/*
 * Tries the ledger's frame in a browser: back, focus, finger drags, the clearing dialogs and the
 * introduction. Each test mounts a fresh shell through `showShell`, with a service whose answers
 * the test chooses. Results are read from the page, from the routes that were opened or from the
 * requests that were sent. Back is tried by calling the registered handlers, not by a key.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import type { TestService } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { LayerHost, screenBackHandlers } from '../../ui/layers/layers.tsx';
import { dragFinger, showView } from '../../ui/test-view.ts';
import { onLedgerChanged } from '../common/ledger-news.ts';
import { BookingsShell } from './bookings-shell.tsx';
import { showBookingsIntroOnce } from './introduction.tsx';

/**
 * Leaves out `selectedDay`, so a new entry gets its day from the test clock, while its start is
 * fixed at 14:30. The scope provider is needed because the shell calls `useAppScope`.
 */
async function showShell(service?: TestService) {
  const { app, phone, opened } = await testApp(service);
  const place = showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <div style={{ display: 'flex', flexDirection: 'column', height: '100%' }}>
          <BookingsShell
            section="tasks"
            title="我的任务"
            hasNewButton
            offersClear
            selectedStart={() => '14:30'}
          >
            <p>正文</p>
          </BookingsShell>
        </div>
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  // Fills the viewport from its corner, since the drags use viewport coordinates: x = 5 has to be
  // at the shell's left edge.
  place.style.cssText = 'position: fixed; inset: 0';
  // Asks the newest handler first and stops at the first that returns true. False therefore means
  // that nothing was open and back would leave the screen.
  const back = () => screenBackHandlers.toReversed().some((handler) => handler());
  return { app, phone, opened, back };
}

test('back closes the drawer and the new menu before it leaves', async () => {
  const { back, opened } = await showShell();
  const drawer = page.getByTestId('bk-drawer');
  expect(back()).toBe(false);
  await userEvent.click(page.getByTestId('bk-menu'));
  await expect.element(drawer).toBeInViewport();
  await expect.element(drawer).toHaveFocus();
  expect(back()).toBe(true);
  await expect.element(drawer).not.toBeInViewport();

  await userEvent.click(page.getByTestId('bk-fab'));
  await expect.element(page.getByTestId('bk-fab-menu')).toBeVisible();
  expect(back()).toBe(true);
  await expect.element(page.getByTestId('bk-fab-menu')).not.toBeInTheDocument();
  expect(back()).toBe(false);

  await userEvent.click(page.getByTestId('bk-fab'));
  await userEvent.click(page.getByTestId('bk-fab-shoot'));
  // The date comes from the test clock and the start from `selectedStart`; the prefix `web` tells
  // a page of the service from a route in the app.
  expect(opened).toEqual(['web /mini-apps/shoot-plans/new?date=2026-05-01&start=14:30']);
});

test('the new menu takes the focus, moves it with the arrow keys and gives it back', async () => {
  const { back } = await showShell();
  const button = page.getByTestId('bk-fab');
  // The button needs the focus before the menu opens, or there would be nothing to give it back to
  // at the end.
  button.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('menuitem', { name: '正片' })).toHaveFocus();
  await userEvent.keyboard('{ArrowUp}');
  await expect.element(page.getByRole('menuitem', { name: '待办' })).toHaveFocus();
  back();
  await expect.element(button).toHaveFocus();
});

test('a finger pulls the drawer out from the edge and pushes it back', async () => {
  await showShell();
  const drawer = page.getByTestId('bk-drawer');
  // Starts 100 px from the edge: a long pull to the right that must not bring out the drawer. The
  // next one starts at 5 px and does, even though it drifts 10 px down.
  await dragFinger([100, 400], [300, 400]);
  await expect.element(drawer).not.toBeInViewport();
  await dragFinger([5, 400], [260, 410]);
  await expect.element(drawer).toBeInViewport();
  await dragFinger([250, 400], [20, 400]);
  await expect.element(drawer).not.toBeInViewport();
});

test('the ledger is cleared only after its word was typed', async () => {
  // The reply counts only `bookings`. `clearAllBookings` reads the missing counts as 0, which
  // gives the 0, 12 and 0 in the message below.
  const { phone } = await showShell(() => ({ json: { ok: true, cleared: { bookings: 12 } } }));
  const sent = () => phone.requests.filter(({ method }) => method === 'POST').map(({ json }) => json);
  await userEvent.click(page.getByTestId('bk-more'));
  await userEvent.click(page.getByTestId('bk-more-clear'));
  await userEvent.click(page.getByTestId('bk-clear-next'));
  const go = page.getByTestId('bk-clear-go');
  // Only the ends are trimmed, so a space between the two characters still fails the comparison,
  // and the button stays disabled. With the spaces outside, the word passes and is sent without
  // them.
  await userEvent.fill(page.getByTestId('bk-clear-word'), '清 空');
  await expect.element(go).toBeDisabled();
  await userEvent.fill(page.getByTestId('bk-clear-word'), ' 清空 ');
  await userEvent.click(go);
  await expect.element(page.getByText('已清空：0 场漫展、12 单、0 条支出')).toBeVisible();
  expect(sent()).toEqual([{ confirm: '清空' }]);
});

test('when nobody knows whether the ledger was cleared, its pages look', async () => {
  // Only the POST breaks off. The service may have cleared the ledger before the connection was
  // lost, so the app cannot know the outcome.
  await showShell(({ method }) => (method === 'POST' ? { fault: 'socket' } : { json: { ok: true } }));
  const looked = vi.fn();
  // `onLedgerChanged` returns the function that ends the subscription, which runs here when the
  // test is over.
  onTestFinished(onLedgerChanged(looked));
  await userEvent.click(page.getByTestId('bk-more'));
  await userEvent.click(page.getByTestId('bk-more-clear'));
  await userEvent.click(page.getByTestId('bk-clear-next'));
  await userEvent.fill(page.getByTestId('bk-clear-word'), '清空');
  await userEvent.click(page.getByTestId('bk-clear-go'));
  await expect.element(page.getByText('网络连接失败')).toBeVisible();
  // The flow reaches its own `tellLedgerChanged` only after a success, so this one call comes from
  // within `sendChange`.
  expect(looked).toHaveBeenCalledOnce();
});

test('the introduction shows once, and stays until it was read', async () => {
  const { app, phone } = await showShell(() => ({ json: { ok: true, intro: '先建一场漫展。' } }));
  // Not awaited: the promise settles only after the dialog was closed, and the test has yet to do
  // that.
  void showBookingsIntroOnce(app);
  await expect.element(page.getByText('先建一场漫展。')).toBeVisible();
  const beside = page.getByTestId('bk-intro').getByTestId('layer-beside');
  // A tap beside the dialog must leave it open, as it can be dismissed by back alone. The tap on
  // the button after it would fail otherwise.
  await userEvent.click(beside, { position: { x: 5, y: 5 } });
  await userEvent.click(page.getByTestId('bk-intro-ok'));
  await expect.element(page.getByTestId('bk-intro')).not.toBeInTheDocument();
  // The service still answers as it did the first time, so it is the `wasShown` flag that stops
  // the second dialog. With no dialog to wait for, this call can be awaited.
  await showBookingsIntroOnce(app);
  await expect.element(page.getByTestId('bk-intro')).not.toBeInTheDocument();
  expect(phone.requests.filter(({ url }) => url.pathname === '/api/bookings/intro')).toHaveLength(1);
});
