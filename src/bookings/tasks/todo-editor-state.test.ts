import { expect, test, vi } from 'vitest';
import type { TestService } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { CalendarApi } from '../calendar/calendar-api.ts';
import { onLedgerChanged } from '../common/ledger-news.ts';
import { readListedTodo } from '../common/listed-todo.ts';
import { TasksApi } from './tasks-api.ts';
import { TodoEditorState } from './todo-editor-state.ts';

// No layers are drawn here, so the message after a successful change does nothing.
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: () => {} }));

async function openEditor(todo?: JsonObject, service?: TestService) {
  const { app, phone } = await testApp(service);
  const state = new TodoEditorState({
    tasks: new TasksApi(app.api),
    calendar: new CalendarApi(app.api),
    todo: todo && readListedTodo(todo),
    initialDay: '2026-05-04',
    today: '2026-05-01',
    recover: () => false,
  });
  // Reads are left out because saving may fetch the list to find out what became of an earlier
  // try. It is a function so that it sees the requests made up to the call.
  const saves = () =>
    phone.requests
      .filter(({ method }) => method !== 'GET')
      .map(({ method, url, json }) => [method, url.pathname, json]);
  return { state, saves, phone };
}

const path = '/api/app/v1/bookings/todos';

test('a new to-do is sent once, however often one taps, and also when its answer was lost', async () => {
  const todos: JsonObject[] = [];
  // An older to-do with the same title, for another order.
  const alike = { todo_id: 3, title: '买胶带', note: '', booking_id: 7, due_at: '2026-05-04T18:00' };
  // `alike` equals the sent to-do in title, note and due time and differs only in its order, so
  // comparing less than that would take id 3 for the new one.
  const { state, saves } = await openEditor(undefined, ({ method, json }) => {
    if (method === 'GET') return { json: { ok: true, groups: [{ items: [...todos, alike] }] } };
    if (method === 'PUT') return { json: { ok: true } };
    // The list says nothing of an order where none is linked.
    const { title, note } = json as JsonObject;
    // Stored although the answer is a 502, as when only the answer gets lost. Day and time stand
    // apart here and have to be joined to '2026-05-04T18:00' before they match what was sent.
    todos.push({ kind: 'todo', todo_id: 8, title, note, due_date: '2026-05-04', due_time: '18:00' });
    return { status: 502, json: {} };
  });
  // Refused before anything is sent, so this try leaves no request in the list below.
  expect([await state.save(), state.errorText.value]).toEqual([false, '请填写标题。']);
  state.change('title', ' 买胶带 ');
  state.change('dueTime', '18:00');
  // Both taps end with false, yet only one POST may go out for them.
  expect(await Promise.all([state.save(), state.save()])).toEqual([false, false]);
  state.change('note', '两卷');
  // This save finds the stored to-do under id 8 and changes it with a PUT; a second POST would
  // make a double.
  expect(await state.save()).toBe(true);
  const told = { title: '买胶带', note: '', due_at: '2026-05-04T18:00' };
  expect(saves()).toEqual([
    ['POST', path, { ...told, booking_id: null }],
    ['PUT', `${path}/8`, { ...told, note: '两卷' }],
  ]);
});

test('what was typed into a to-do that is deleted elsewhere can be saved as a new one', async () => {
  const { state, saves } = await openEditor({ todo_id: 3, title: '买胶带' }, ({ method }) =>
    method === 'PUT' ? { status: 404, json: { ok: false } } : { json: { ok: true, groups: [], todo_id: 4 } },
  );
  state.change('note', '两卷');
  expect([await state.save(), state.errorText.value]).toEqual([false, expect.stringContaining('保存会新建')]);
  expect([state.todoId, await state.save()]).toEqual([undefined, true]);
  // The opened to-do told neither day nor order. As a new one it is compared with the empty to-do,
  // so both are sent as null and not left out.
  const body = { title: '买胶带', note: '两卷', due_at: null, booking_id: null };
  expect(saves().at(-1)).toEqual(['POST', path, body]);
});

test('the other pages load again also when the answer to a deletion was lost', async () => {
  const { state } = await openEditor({ todo_id: 3 }, () => ({ fault: 'socket' }));
  const loadAgain = vi.fn();
  const stop = onLedgerChanged(loadAgain);
  // False, because it is unknown whether the service deleted it; that same doubt is why the
  // listeners have to be told.
  expect(await state.delete()).toBe(false);
  stop();
  expect(loadAgain).toHaveBeenCalledOnce();
});

test('a time needs its day', async () => {
  const { state, saves } = await openEditor();
  state.change('title', '发精修');
  state.change('dueTime', '09:00');
  // A new to-do starts with `initialDay`, so the day has to be emptied to leave the time alone.
  state.change('dueDay', '');
  expect([await state.save(), state.errorText.value]).toEqual([false, '填了时间也要选日期。']);
  expect(saves()).toEqual([]);
});

// Three ways to tell the same moment and order. Each has to end as '2026-05-02T09:05' and 7 in the
// request, though only the title is changed.
test.each([
  ['the calendar', { todo_id: 3, title: '旧', note: 'n', date: '2026-05-02', time: '09:05', booking_id: 7 }],
  [
    'the task list',
    {
      todo_id: 3,
      title: '旧',
      note: 'n',
      due_date: '2026-05-02',
      due_time: '09:05',
      booking: { booking_id: 7 },
    },
  ],
  [
    'a service that tells the seconds too',
    { todo_id: 3, title: '旧 ', note: 'n', due_at: '2026-05-02T09:05:00', booking_id: 7 },
  ],
])('renaming a to-do from %s keeps its time, link and note', async (_, item) => {
  const { state, saves } = await openEditor(item);
  // The blank after the title and the seconds in the last case are dropped from the starting
  // values as well, so opening alone doesn't count as a change.
  expect(state.isUnsaved).toBe(false);
  state.change('title', '新');
  await state.save();
  const body = { title: '新', note: 'n', due_at: '2026-05-02T09:05', booking_id: 7 };
  expect(saves()).toEqual([['PUT', `${path}/3`, body]]);
});

test('what the opener did not know is not sent unless it was changed', async () => {
  const { state, saves } = await openEditor({ todo_id: 3, title: '旧' });
  // An unknown day looks like an empty one in the form, but it is left out of the request below: a
  // null there would remove a day that the service may have.
  expect(state.typed.value.dueDay).toBe('');
  state.change('note', '新');
  await state.save();
  expect(saves()).toEqual([['PUT', `${path}/3`, { title: '旧', note: '新' }]]);
});

test('orders of the month around can be linked, and the linked one always', async () => {
  const own = { booking_id: 7, client_cn: '小白' };
  const { state, phone } = await openEditor({ todo_id: 3, due_at: '2025-03-01', booking: own }, () => ({
    json: { ok: true, bookings: [{ booking_id: 1 }, { booking_id: 2, status: 8 }] },
  }));
  await state.loadBookingChoices();
  // The range lies around the to-do's own day and not around today: 31 days before 1 March 2025 is
  // 29 January, and 30 days after it is 31 March.
  expect(phone.requests.at(-1)!.url.search).toBe('?start=2025-01-29&end=2025-03-31');
  // Order 7 isn't in the reply and is put first, 1 is kept, and 2 is dropped as cancelled.
  expect(state.bookingOptions.value.map(({ id }) => id)).toEqual([7, 1]);
});
