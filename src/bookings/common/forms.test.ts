/*
 * Drives the ledger's real form classes against a small in-memory service and checks that typed
 * words survive what happens elsewhere. `openForm` opens a form, types one change and returns the
 * service too, so a test can alter the record or set a refusal behind the form's back before it
 * saves. The last two tests use the order and event editors, which load one record by its id, and
 * therefore answer requests themselves.
 */
import { expect, test, vi } from 'vitest';
import type { AppScope } from '../../app-scope.ts';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { CalendarApi } from '../calendar/calendar-api.ts';
import { EventEditorState } from '../events/event-editor-state.ts';
import { ExpenseEditorState } from '../money/expense-editor-state.ts';
import { ExpenseForm } from '../money/expense-form.ts';
import { readExpense } from '../money/ledger-money.ts';
import { BookingEditorState } from '../orders/booking-editor-state.ts';
import { PresetEditorState } from '../orders/preset-editor-state.ts';
import { PresetForm } from '../orders/preset-form.ts';
import { readPreset } from '../orders/price-preset.ts';
import { TasksApi } from '../tasks/tasks-api.ts';
import { TodoEditorState } from '../tasks/todo-editor-state.ts';
import { readListedTodo } from './listed-todo.ts';
import { RowForm } from './row-form.ts';

// Vitest moves this call above the imports, so the forms already load with the silent function.
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: () => {} }));

/** The forms that keep no draft: each is opened on the one record that the service has. */
const forms = {
  // Each opener changes one text field to '改过', so a test can tell the typed words from what the
  // service held.
  async expense(app: AppScope) {
    const page = new ExpenseEditorState(app);
    await page.load();
    await page.form.open(page.reply.value!.expenses[0]!);
    page.form.change('note', '改过');
    return page.form;
  },
  async preset(app: AppScope) {
    const page = new PresetEditorState(app);
    await page.load();
    await page.form.open(page.reply.value![0]);
    page.form.change('name', '改过');
    return page.form;
  },
  async todo(app: AppScope) {
    const tasks = new TasksApi(app.api);
    const form = new TodoEditorState({
      tasks,
      calendar: new CalendarApi(app.api),
      todo: readListedTodo(todo),
      initialDay: '',
      today: '2026-05-01',
      recover: handleMiniAppApiError(app),
    });
    form.change('title', '改过');
    return form;
  },
};

/**
 * The handler looks at `service` on each request, so a record or refusal assigned after opening
 * counts from the next request on.
 */
async function openForm(kind: keyof typeof forms, held: JsonObject) {
  const service = { record: held, refusal: undefined as TestAnswer | undefined };
  const { app, recovered } = await testApp(({ method, json }) => {
    if (method === 'GET') {
      // One body answers every GET: the record stands in each of the three lists, and each form
      // reads its own.
      const records = [service.record];
      return { json: { ok: true, expenses: records, presets: records, groups: [{ items: records }] } };
    }
    // Stands after the GET branch, so a refusal hits writes only and a save can still read the
    // record first.
    if (service.refusal) return service.refusal;
    // Merges by the names that the request sends. A to-do read with `due_date` is written with
    // `due_at`, so afterwards the record has both.
    service.record = { ...service.record, ...(json as JsonObject) };
    return { json: { ok: true } };
  });
  return { form: await forms[kind](app), service, recovered };
}

const expense = { expense_id: 5, event_id: 4, category: 2, amount: 9800, date: '2026-05-01', note: '' };
const preset = { preset_id: 5, name: '单人', people: 1, photo_count: 4, price: 29900, deposit_ratio: 30 };
/**
 * Serves as an order and as an event: both ids are 5, the one that the editors are opened with.
 */
const order = { booking_id: 5, event_id: 5, updated_at: 'v1' };
const todo = { kind: 'todo', todo_id: 5, title: '买胶带', note: '', due_date: '2026-05-02', booking: null };

test.each([
  ['expense', expense, { amount: 12000, event_id: null }, { amount: 12000, event_id: null, note: '改过' }],
  ['preset', preset, { price: 39900 }, { price: 39900, name: '改过' }],
  [
    'todo',
    todo,
    { due_date: '2026-05-09', note: '两卷' },
    { due_at: '2026-05-09', note: '两卷', title: '改过' },
  ],
] as const)(
  'what another phone has changed stays when a form is saved: %s',
  async (kind, held, change, kept) => {
    const { form, service } = await openForm(kind, held);
    // Changed only after the form was opened. The expense form still shows 9800 and has only its
    // note typed, so the save must send 12000 from the record along with the new note.
    service.record = { ...held, ...change };
    expect(await form.save()).toBe(true);
    expect(service.record).toMatchObject(kept);
  },
);

test.each([
  ['expense', expense],
  ['preset', preset],
  ['todo', todo],
] as const)('when agreements have changed, a form says so and offers the way on: %s', async (kind, held) => {
  const { form, service, recovered } = await openForm(kind, held);
  const json = { ok: false, code: 'consent_required', message: '协议已更新，请先同意。' };
  service.refusal = { status: 403, json };
  expect(await form.save()).toBe(false);
  // Both are needed: the message stands in the form, and the error reaches the recovery exactly
  // once.
  expect([form.errorText.value, recovered.map(({ code }) => code)]).toEqual([json.message, [json.code]]);
});

test.each([
  ['expense', expense],
  ['preset', preset],
] as const)('what is being saved stays in its form until the service has it: %s', async (kind, held) => {
  const { form, service } = await openForm(kind, held);
  const openAnother = () => {
    if (form instanceof ExpenseForm)
      void form.open(readExpense({ ...expense, expense_id: 6, note: '另一笔' }));
    if (form instanceof PresetForm) void form.open(readPreset({ ...preset, preset_id: 6, name: '双人' }));
  };
  service.refusal = { fault: 'socket' };
  const saving = form.save();
  // The save is not awaited yet, so the other row is asked for while the request is under way. Had
  // the form moved on to row 6, the second save would lack '改过'.
  openAnother();
  expect(await saving).toBe(false);
  service.refusal = undefined;
  expect(await form.save()).toBe(true);
  expect(Object.values(service.record)).toContain('改过');
});

test.each([
  ['expense', expense],
  ['preset', preset],
] as const)('of a deleted row its form keeps what was typed, as a new one: %s', async (kind, held) => {
  const { form, service } = await openForm(kind, held);
  if (!(form instanceof RowForm)) throw new Error('This form stands alone.');
  // An empty list is what a reload gives once row 5 is gone.
  form.follow([]);
  expect([form.editedId.value, form.isUnsaved]).toEqual([undefined, true]);
  expect(form.errorText.value).toContain('已删除');
  // Emptied, so that what the record holds afterwards is just what the save sent.
  service.record = {};
  expect(await form.save()).toBe(true);
  expect(Object.values(service.record)).toContain('改过');
  expect(form.isUnsaved).toBe(false);
});

test.each(['order', 'event'])(
  'a form whose %s was deleted elsewhere keeps only what was typed',
  async (kind) => {
    const title = '春日祭';
    const held = { ...order, title, client_cn: title };
    let isThere = true;
    const { app, phone } = await testApp(({ method, url, json }) => {
      if (method === 'POST') return { json: { ok: true, [kind === 'order' ? 'booking' : 'event']: json } };
      // Only the record's own address answers 404; whatever else the editors load is still there.
      if (!isThere && url.pathname.endsWith(`/${kind}s/5`)) {
        return { status: 404, json: { ok: false, code: 'not_found', message: '已删除。' } };
      }
      return { json: { ok: true, booking: held, event: held } };
    });
    const open = async () => {
      const editor =
        kind === 'order'
          ? new BookingEditorState(app, { bookingId: 5 })
          : new EventEditorState(app, { eventId: 5 });
      await editor.load();
      return editor;
    };
    const [untouched, typed] = [await open(), await open()];
    if (typed instanceof EventEditorState) typed.change('note', '带伞');
    else typed.form.change('note', '带伞');
    isThere = false;
    // Its words equal what was loaded, so nothing is worth keeping and the form gives way to the
    // error.
    await untouched.follow();
    expect([untouched.isReady.value, untouched.loadError.value]).toEqual([false, '已删除。']);
    // Here the note differs from the loaded one: the form stays open but drops its id, so the next
    // save adds a record.
    await typed.follow();
    expect([typed.isReady.value, typed.isNew]).toEqual([true, true]);
    expect(typed.errorText.value).toContain('已在别处删除');
    await typed.save();
    const added = phone.requests.filter(({ method }) => method === 'POST').map(({ json }) => json);
    expect(added).toEqual([
      expect.objectContaining({ [kind === 'order' ? 'client_cn' : 'title']: title, note: '带伞' }),
    ]);
    // Both listen to the module-wide ledger news until closed, and would otherwise hear changes
    // told in later cases.
    untouched.close();
    typed.close();
  },
);

test.each(['order', 'event'])('who may not delete just now is offered the way on: %s', async (kind) => {
  const refusal = { ok: false, code: 'login_required', message: '请先登录。' };
  // Loading succeeds and only DELETE is refused, so the error below can come from nothing but the
  // deletion.
  const { app, recovered } = await testApp(({ method }) =>
    method === 'DELETE'
      ? { status: 401, json: refusal }
      : { json: { ok: true, booking: order, event: order } },
  );
  const editor =
    kind === 'order'
      ? new BookingEditorState(app, { bookingId: 5 })
      : new EventEditorState(app, { eventId: 5 });
  await editor.load();
  await (editor instanceof EventEditorState ? editor.deleteEvent() : editor.deleteOrder());
  expect([editor.errorText.value, recovered.map(({ code }) => code)]).toEqual([
    refusal.message,
    [refusal.code],
  ]);
  editor.close();
});
