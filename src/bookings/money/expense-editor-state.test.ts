/*
 * Tests the money page's state together with its form against a small service kept in memory.
 * openMoney builds both, loads the page once and hands out the stored expenses, the switches for
 * lost answers and the list of saves. Dialogs and messages are mocked, so a question to the user
 * is answered from a variable. Much of it is about a save that got no answer: it must neither be
 * lost nor be recorded twice.
 */
import { expect, test, vi } from 'vitest';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { ExpenseEditorState } from './expense-editor-state.ts';
import { readExpense } from './ledger-money.ts';

vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: () => {} }));

/**
 * vi.mock is moved above the rest of the module, so the object that its factory uses is made with
 * vi.hoisted. A test sets isNew before the question comes up.
 */
const user = vi.hoisted(() => ({ isNew: false }));
vi.mock('../../ui/layers/dialogs.tsx', () => ({ showTwoWayDialog: async () => user.isNew }));

/**
 * Written as the service sends it: 9800 cents, which the form shows as "98".
 */
const ticket = { expense_id: 3, event_id: 4, category: 3, amount: 9800, date: '2026-04-11', note: '两日票' };

/** A service that keeps expenses, and the page on a phone. */
async function openMoney() {
  const expenses = new Map<number, JsonObject>([[3, ticket]]);
  const service = {
    /** Replaces the reply to a save. */
    answerSave: undefined as TestAnswer | undefined,
    /** Off: what is sent gets lost on the way. */
    hears: true,
  };
  const { app, phone, session } = await testApp(({ method, url, json }) => {
    // The id is the fourth part of the path, as in /a/b/c/3. A path without one gives 0, which
    // stands for a new expense below.
    const id = Number(url.pathname.split('/')[4] ?? 0);
    if (method === 'GET') return { json: { ok: true, expenses: [...expenses.values()] } };
    // Map.delete returns false for an id that is not there, so deleting the same expense twice is
    // answered with ok: false.
    if (method === 'DELETE') return { json: { ok: expenses.delete(id) } };
    // With the ticket alone in the map a new expense gets 11, clear of the ids 3 and 5 that the
    // tests set themselves.
    const expense_id = id || 10 + expenses.size;
    // Stored before the reply is chosen, so that a save can arrive although its answer is lost.
    if (service.hears) expenses.set(expense_id, { ...(json as JsonObject), expense_id });
    return service.answerSave ?? { json: { ok: true } };
  });
  const page = new ExpenseEditorState(app);
  await page.load();
  const saves = () => phone.requests.filter(({ method }) => method === 'POST' || method === 'PUT');
  return { page, form: page.form, phone, service, expenses, saves, app, session };
}

// "0.004" is above zero but does not come to a whole cent.
test.each(['', '0', '-5', 'abc', '0.004'])('the amount %j is refused and not sent', async (amount) => {
  const { page, form, saves } = await openMoney();
  form.change('amount', amount);
  await page.saveExpenseFromForm();
  expect([form.errorText.value, saves().length]).toEqual(['请填写金额（大于 0 的数字）。', 0]);
});

test('a double tap records an expense once, and the form is free for the next', async () => {
  const { page, form, saves } = await openMoney();
  form.change('amount', '12.345');
  form.change('note', ' 高铁 ');
  form.change('category', 2);
  // Both calls start before either has an answer, as with two quick taps.
  await Promise.all([page.saveExpenseFromForm(), page.saveExpenseFromForm()]);
  // 12.345 yuan is rounded to 1235 cents, and the spaces around the note are gone.
  expect(saves().map(({ json }) => json)).toEqual([
    { event_id: null, category: 2, amount: 1235, date: '2026-05-01', note: '高铁' },
  ]);
  expect(form.fields.value).toMatchObject({ amount: '', note: '', category: 1 });
});

test('an empty form left open overnight is for the new day, one that was begun keeps its own', async () => {
  const { form, phone } = await openMoney();
  phone.now = Date.parse('2026-05-02T08:00:00+08:00');
  // Stands for a load that brought no expenses: the page passes each loaded list to follow.
  form.follow([]);
  expect(form.fields.value.date).toBe('2026-05-02');
  form.change('amount', '20');
  phone.now = Date.parse('2026-05-03T08:00:00+08:00');
  form.follow([]);
  expect(form.fields.value.date).toBe('2026-05-02');
});

test('a day that was picked stays while the page loads again', async () => {
  const { page, form } = await openMoney();
  form.change('date', '2026-04-20');
  await page.load();
  expect(form.fields.value.date).toBe('2026-04-20');
});

test('an expense is changed in its place', async () => {
  const { page, form, expenses, saves } = await openMoney();
  await form.open(readExpense(ticket));
  expect(form.fields.value).toMatchObject({ amount: '98', date: '2026-04-11', eventId: 4 });
  form.change('amount', '88.5');
  await page.saveExpenseFromForm();
  // PUT and a count of one show that the ticket was replaced, not copied.
  expect([saves()[0]?.method, expenses.size]).toEqual(['PUT', 1]);
  expect(expenses.get(3)).toEqual({ ...ticket, amount: 8850 });
  expect(form.editedId.value).toBeUndefined();
});

// When the first save had arrived, the second must not add another; when it was lost, the second
// must bring it. Both runs end with three expenses: the ticket, the older one and the new one.
test.each([true, false])(
  'an expense without an answer is counted once; it had arrived: %s',
  async (hears) => {
    const { page, form, service, expenses } = await openMoney();
    // An older expense just like it must not be taken for the lost one.
    expenses.set(5, {
      expense_id: 5,
      event_id: null,
      category: 1,
      amount: 2000,
      date: '2026-05-01',
      note: '',
    });
    // Loaded again so that the older expense is known to the page before the like one is sent.
    await page.load();
    form.change('amount', '20');
    Object.assign(service, { hears, answerSave: { fault: 'socket' } });
    await page.saveExpenseFromForm();
    expect([form.errorText.value.includes('网络'), form.fields.value.amount]).toEqual([true, '20']);
    Object.assign(service, { hears: true, answerSave: undefined });
    await page.saveExpenseFromForm();
    expect([expenses.size, form.fields.value.amount]).toEqual([3, '']);
  },
);

test('an open expense shows what another phone has made of it, around what is being typed', async () => {
  const { page, form, expenses } = await openMoney();
  await form.open(readExpense(ticket));
  // An amount that is only half typed must survive the load, while the untouched category and note
  // take the new values.
  form.change('amount', '12.');
  expenses.set(3, { ...ticket, amount: 100, category: 2, note: '三日票' });
  await page.load();
  expect(form.fields.value).toMatchObject({ amount: '12.', category: 2, note: '三日票' });
  // Trimmed, this equals the stored note, yet the space must stay for someone who is about to type
  // on.
  form.change('note', '三日票 ');
  await page.load();
  expect(form.fields.value.note).toBe('三日票 ');
});

// The first save of 20 yuan did arrive, only its answer was lost. If the user calls the 30 yuan
// another expense, both are kept; if not, 3000 replaces 2000.
test.each([
  ['another one', true, [9800, 2000, 3000]],
  ['the same, corrected', false, [9800, 3000]],
])('what is typed over an expense without an answer may be %s', async (_, isNew, amounts) => {
  const { page, form, service, expenses } = await openMoney();
  user.isNew = isNew;
  form.change('amount', '20');
  service.answerSave = { fault: 'socket' };
  await page.saveExpenseFromForm();
  service.answerSave = undefined;
  form.change('amount', '30');
  await page.saveExpenseFromForm();
  expect([...expenses.values()].map(({ amount }) => amount)).toEqual(amounts);
});

test('the chosen statistics outlive the page, not the session', async () => {
  const { page, app, session } = await openMoney();
  page.setMoneyScope('month');
  expect(new ExpenseEditorState(app).moneyScope.value).toBe('month');
  // A changed session value stands for a new session, where the choice starts at "all" again.
  session.value++;
  expect(new ExpenseEditorState(app).moneyScope.value).toBe('all');
});
