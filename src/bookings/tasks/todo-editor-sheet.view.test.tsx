import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { showView } from '../../ui/layers/show-view.ts';
import { openTodoEditorSheet } from './todo-editor-sheet.tsx';

test('no word is taken while a to-do is being saved: it would go with the sheet', async () => {
  const answer = deferred<TestAnswer>();
  const { app, phone } = await testApp(({ method }) =>
    method === 'POST' ? answer.promise : { json: { ok: true } },
  );
  const sent = () => phone.requests.find(({ method }) => method === 'POST')?.json;
  showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <p>我的任务</p>
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  const isSaved = openTodoEditorSheet(app);
  const title = page.getByTestId('bk-todo-title');
  await userEvent.fill(title, '买胶带');
  await userEvent.click(page.getByTestId('bk-todo-save'));
  await expect.poll(sent).toMatchObject({ title: '买胶带' });
  const input = title.element() as HTMLInputElement;
  input.focus();
  await userEvent.keyboard('和灯');
  expect(input.value).toBe('买胶带');
  answer.resolve({ json: { ok: true } });
  expect(await isSaved).toBe(true);
});
