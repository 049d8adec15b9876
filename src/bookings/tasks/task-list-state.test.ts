/*
 * Tests `TaskListState` against a scripted service, with fake timers and recorded snack messages.
 * `openTasks` builds the app, loads a first list and returns helpers that read back which requests
 * were sent. A test then ticks tasks or sets filters, lets time pass with `settle`, and compares
 * requests, messages and pending keys. Some tests swap `phone.service` midway to change the
 * answers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deferred, type TestAnswer, type TestService } from '../../platform/test-dependencies.ts';
import { noteSave } from '../../state/saving/saves-under-way.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { readTask } from './task.ts';
import { TaskListState } from './task-list-state.ts';

interface Said {
  readonly text: string;
  readonly undo?: () => void;
}
/**
 * Vitest moves `vi.mock` above the imports, so the array its factory uses has to be hoisted as
 * well.
 */
const said = vi.hoisted(() => [] as Said[]);
vi.mock('../../ui/layers/messages.tsx', () => ({
  showSnackMessage: (text: string, options?: { action?: { onTap: () => void } }) =>
    said.push({ text, undo: options?.action?.onTap }),
}));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // Emptied in place, because the mock goes on pushing to this same array.
  said.length = 0;
});

const shoot = readTask({ key: 'shoot-1', kind: 'shoot', booking_id: 1 });
const todo = readTask({ key: 'todo-2', kind: 'todo', todo_id: 2 });

async function openTasks(complete: TestService = () => ({ json: { ok: true, undo: { token: 5 } } })) {
  // Only paths ending in `/complete` get the test's own answer. All others, undo included, share
  // one reply, which offers event 7 alone.
  const { app, phone, recovered } = await testApp((request) =>
    request.url.pathname.endsWith('/complete')
      ? complete(request)
      : { json: { ok: true, groups: [], events: [{ event_id: 7 }] } },
  );
  // Each call makes a new page state over the same app, as when the user comes back to the page.
  const open = async () => {
    const state = new TaskListState(app);
    await state.load();
    return state;
  };
  const sent = (action: string) =>
    phone.requests.filter(({ url }) => url.pathname.endsWith(action)).map(({ json }) => json as JsonObject);
  const queries = () => phone.requests.filter(({ method }) => method === 'GET').map(({ url }) => url.search);
  return { state: await open(), open, sent, queries, phone, recovered, client: app.api };
}

/**
 * Even 0 ms lets promises that are ready run on. It stays short of the 250 ms pause after a tick,
 * so the reload that follows needs a longer time.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

test('several tasks may be ticked at once, each only once until its own reload', async () => {
  const second = deferred<TestAnswer>();
  const { state, sent } = await openTasks(({ json }) =>
    (json as JsonObject).kind === 'todo' ? second.promise : { json: { ok: true, undo: {} } },
  );
  void state.completeTask(shoot);
  void state.completeTask(todo);
  await settle(1000);
  // The first has been answered and the list has come anew; the second is still on its way.
  expect([...state.pendingKeys.value]).toEqual(['todo-2']);
  // Its key is still pending, so this tap returns at once and adds no third request below.
  void state.completeTask(todo);
  second.resolve({ json: { ok: true } });
  await settle(1000);
  expect(state.pendingKeys.value.size).toBe(0);
  expect(sent('complete')).toEqual([
    { kind: 'shoot', booking_id: 1, today: '2026-05-01' },
    { kind: 'todo', todo_id: 2 },
  ]);
});

test('only what changes an order waits for a form that is saving it', async () => {
  const { state, sent, client } = await openTasks();
  const saving = deferred<void>();
  noteSave(client, 'order', 1, saving.promise);
  // Although linked to order 1, a to-do gets `orderId` 0 and so does not wait for that order's
  // save; the shoot of order 1 does.
  void state.completeTask(readTask({ key: 'todo-2', kind: 'todo', todo_id: 2, booking_id: 1 }));
  void state.completeTask(shoot);
  await settle();
  expect(sent('complete')).toEqual([{ kind: 'todo', todo_id: 2 }]);
  saving.resolve();
  await settle();
  expect(sent('complete')).toHaveLength(2);
});

test('a balance that another phone has changed is shown, not ticked off', async () => {
  const { state, sent, phone } = await openTasks();
  const order = { booking_id: 1, balance: 20_000 };
  const balance = readTask({ key: 'balance-1', kind: 'balance', booking_id: 1, booking: order });
  const { service } = phone;
  // In cents: the order now has ¥300 open, while the task was listed with ¥200.
  let now = 30_000;
  phone.service = (request) =>
    request.url.pathname.endsWith('/orders/1')
      ? { json: { ok: true, booking: { ...order, balance: now } } }
      : service(request);
  // Can be awaited: the check throws before anything is sent, and the failure path has no timed
  // pause.
  await state.completeTask(balance);
  expect([sent('complete'), said[0]!.text, state.pendingKeys.value.size]).toEqual([
    [],
    '尾款已改为 ¥300，请核对后再勾选。',
    0,
  ]);
  now = 20_000;
  // Not awaited, because a successful tick pauses on a fake timer that only `settle` moves on.
  void state.completeTask(balance);
  await settle();
  expect(sent('complete')).toEqual([{ kind: 'balance', booking_id: 1, today: '2026-05-01' }]);
});

test('taking back works after the page was left', async () => {
  const { state, sent } = await openTasks();
  void state.completeTask(shoot);
  await settle();
  state.close();
  // The closure inside the message sends the undo, so it needs no page that is still shown.
  said[0]!.undo!();
  await settle();
  expect(sent('undo')).toEqual([{ token: 5 }]);
  expect(said.map(({ text }) => text)).toEqual(['已标为“已拍摄”', '已撤销']);
});

test('taking back is offered again when it has failed, unless it was refused', async () => {
  const { state, sent, phone } = await openTasks();
  void state.completeTask(shoot);
  await settle();
  const { service } = phone;
  // A lost connection may pass, so the message comes again as `said[1]`, with the same undo.
  phone.service = () => ({ fault: 'socket' });
  said[0]!.undo!();
  await settle();
  phone.service = () => ({ status: 409, json: { ok: false, code: 'order_changed', message: '又有修改' } });
  said[1]!.undo!();
  await settle();
  expect(said[2]).toEqual({ text: '又有修改', undo: undefined });
  phone.service = service;
  // The refusal in `said[2]` has no button, so the earlier message is tapped again.
  said[1]!.undo!();
  await settle();
  // All three attempts carry the same token: the failed one, the refused one and the one that
  // worked.
  expect([said[3]?.text, sent('undo')]).toEqual(['已撤销', Array(3).fill({ token: 5 })]);
});

test('a task that could not be completed is free again', async () => {
  const { state, recovered } = await openTasks(() => ({ status: 409, json: { message: '单子已经变了。' } }));
  await state.completeTask(shoot);
  expect([state.pendingKeys.value.size, said[0]!.text]).toEqual([0, '单子已经变了。']);
  // The error may have a way on of its own.
  expect(recovered).toHaveLength(1);
});

test('filters outlive the page; one for an event that is gone is dropped', async () => {
  const { state, open, queries } = await openTasks();
  state.chooseKind('retouch');
  state.chooseEvent('7');
  await settle();
  const next = await open();
  expect([next.kindFilter.value, next.eventFilter.value]).toEqual(['retouch', '7']);
  // Choosing the active kind again clears it, so the queries below name no kind.
  next.chooseKind('retouch');
  // The service offers only event 7, so the load with 8 drops the filter and asks once more
  // without it.
  next.chooseEvent('8');
  await settle();
  expect([next.kindFilter.value, next.eventFilter.value]).toEqual(['', '']);
  expect(queries().slice(-2)).toEqual(['?today=2026-05-01&event=8', '?today=2026-05-01']);
});

test('the next morning the page loads again: another day has other tasks', async () => {
  const { phone, queries } = await openTasks();
  const takeUp = async (time: string) => {
    // Sets the app's clock, from which `today` is taken; the fake timers are moved separately.
    phone.now = Date.parse(time);
    for (const resumed of phone.resumed) resumed();
    await settle();
  };
  await takeUp('2026-04-30T20:00:00+08:00');
  await takeUp('2026-04-30T23:30:00+08:00');
  await takeUp('2026-05-01T07:30:00+08:00');
  // Four moments but three loads: 23:30 falls on the same day as 20:00 and asks for nothing.
  expect(queries()).toEqual(['?today=2026-05-01', '?today=2026-04-30', '?today=2026-05-01']);
});
