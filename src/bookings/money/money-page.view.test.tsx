/*
 * Mounts the whole page on a scripted service and checks in a real browser how a negative balance
 * is written and that a deletion is requested only after the dialog is confirmed.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { testApp } from '../../test-app.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { showView } from '../../ui/test-view.ts';
import { BookingMoneyPage } from './money-page.tsx';

/**
 * In cents: 5000 received less 8550 spent gives the net of -3550, shown as -¥35.50. The 5000 still
 * pending do not count.
 */
const total = { income: 10000, received: 5000, pending: 5000, expense: 8550, net: -3550 };
const expenses = [{ expense_id: 3, category_label: '门票', amount: 8550, date: '2026-05-01' }];

test('a loss reads as one, and an expense goes only with a yes', async () => {
  const { app, phone } = await testApp(() => ({ json: { ok: true, total, expenses } }));
  showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <BookingMoneyPage />
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  await expect.element(page.getByTestId('bk-money-net')).toHaveTextContent('-¥35.50结余');
  // A function, because the list of requests grows during the test.
  const deleted = () => phone.requests.filter(({ method }) => method === 'DELETE');
  const remove = page.getByTestId('bk-expense-delete-3');
  await userEvent.click(remove);
  await userEvent.click(page.getByTestId('confirm-cancel'));
  // Waiting for the focus to return makes sure that the dialog has closed before the requests are
  // counted.
  await expect.element(remove).toHaveFocus();
  expect(deleted()).toEqual([]);
  await userEvent.click(remove);
  await userEvent.click(page.getByTestId('bk-expense-delete-ok'));
  await expect.poll(() => deleted().map(({ url }) => url.pathname)).toEqual(['/api/bookings/expenses/3']);
});
