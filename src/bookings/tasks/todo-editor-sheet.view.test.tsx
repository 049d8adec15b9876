/*
 * Runs the sheet in a real browser, where focus, keys and `inert` work as they do for a user, over
 * a test app whose service the tests control. One test holds back the answer to a save while it
 * types; the other lets the network fail first and then return.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type AppScope, AppScopeContext } from '../../app-scope.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { showView } from '../../ui/test-view.ts';
import { openTodoEditorSheet } from './todo-editor-sheet.tsx';

/**
 * The sheet asks for the app through `useAppScope`, so the layer host stands inside the provider.
 */
const showLedger = (app: AppScope) =>
  showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <p>我的任务</p>
      </LayerHost>
    </AppScopeContext.Provider>,
  );

test('no word is taken while a to-do is being saved: it would go with the sheet', async () => {
  // Leaves the POST unanswered until `resolve`, which keeps the sheet busy; other requests are
  // answered at once.
  const answer = deferred<TestAnswer>();
  const { app, phone } = await testApp(({ method }) =>
    method === 'POST' ? answer.promise : { json: { ok: true } },
  );
  const sent = () => phone.requests.find(({ method }) => method === 'POST')?.json;
  showLedger(app);
  const isSaved = openTodoEditorSheet(app);
  const title = page.getByTestId('bk-todo-title');
  await userEvent.fill(title, '买胶带');
  await userEvent.click(page.getByTestId('bk-todo-save'));
  // Typing must wait until the request is out: before that the fields may still take words.
  await expect.poll(sent).toMatchObject({ title: '买胶带' });
  const input = title.element() as HTMLInputElement;
  // An inert field refuses the focus, so the keys that follow don't reach it.
  input.focus();
  await userEvent.keyboard('和灯');
  expect(input.value).toBe('买胶带');
  answer.resolve({ json: { ok: true } });
  expect(await isSaved).toBe(true);
});

test('the orders to be linked come once there is a network', async () => {
  const order = { booking_id: 7, client_cn: '小白', date: '2026-05-01', status: 1 };
  const { app, phone } = await testApp(() => ({ fault: 'socket' }));
  showLedger(app);
  void openTodoEditorSheet(app);
  // Once a request has gone out into the failing network, orders that appear later can only come
  // from another try.
  await expect.poll(() => phone.requests.length).toBeGreaterThan(0);
  phone.service = () => ({ json: { ok: true, bookings: [order] } });
  dispatchEvent(new Event('online'));
  await expect.element(page.getByTestId('bk-todo-booking')).toHaveTextContent('小白');
  // Nothing was saved or cancelled, so the sheet would otherwise stay open after the test.
  layers.closeAll();
});
