/*
 * Works out what a user has earned, is still owed and has spent, and lets expenses be added,
 * changed and removed. All sums come from `amountsOf`, which is given all records, those of one
 * month or those of one event; `groupRecords` does the sorting into groups. Nothing is stored as a
 * total, so each reading of the money page goes through the orders and expenses again. Expenses
 * from requests pass through `readExpense` before they reach the ledger.
 */
import { expenseCategories } from '../../src/bookings/common/ledger-codes.ts';
import { badRequest, get, type Json, post, put, type Route, remove } from '../core/area.ts';
import { chinaDay, readCode, readDay, readOptional, readTrimmed, readWhole } from '../core/read-fields.ts';
import { isLive } from './events.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import { type Expense, type ExpenseFields, emptyExpense, type Order } from './ledger-records.ts';

export interface Amounts {
  /**
   * Received and pending together, so it includes money that has not come in yet.
   */
  income: number;
  received: number;
  pending: number;
  expense: number;
  /**
   * Received minus expenses. Pending money is left out, so this can be below zero while `income`
   * is high.
   */
  net: number;
}

/** Of a cancelled order only the received payments count. */
function amountsOf(orders: readonly Order[], expenses: readonly Expense[]): Amounts {
  const sum = { received: 0, pending: 0, expense: 0 };
  for (const order of orders) {
    // The two parts of an order are judged separately. `as const` keeps each pair a number and a
    // boolean; without it both would have the type number or boolean, and the sums would not
    // compile.
    for (const [amount, received] of [
      [order.deposit, order.deposit_received],
      [order.balance, order.balance_received],
    ] as const) {
      if (received) sum.received += amount;
      else if (isLive(order)) sum.pending += amount;
    }
  }
  for (const { amount } of expenses) sum.expense += amount;
  // A received deposit of 20000, an open balance of 30000 and an expense of 5000 give an income of
  // 50000 and a net of 15000.
  return { income: sum.received + sum.pending, ...sum, net: sum.received - sum.expense };
}

/**
 * "2026-05-03" gives "2026-05".
 */
const monthOf = (date: string | null) => date?.slice(0, 7) ?? 'none';

interface MoneyRecords {
  readonly orders: Order[];
  readonly expenses: Expense[];
}

/** Groups orders and expenses by a key. For a key without records `at` gives empty lists. */
function groupRecords<Key>({ data }: Ledger, keyOf: (record: Order | Expense) => Key) {
  // Keys are compared as a `Map` does, so `keyOf` must return a plain value such as a text, a
  // number or null; equal objects would land in separate groups.
  const groups = new Map<Key, MoneyRecords>();
  const at = (key: Key): MoneyRecords => {
    const found = groups.get(key) ?? { orders: [], expenses: [] };
    // Stores the group even if it was found, so that the `push` calls below reach the lists in the
    // map.
    groups.set(key, found);
    return found;
  };
  for (const order of data.orders) at(keyOf(order)).orders.push(order);
  for (const expense of data.expenses) at(keyOf(expense)).expenses.push(expense);
  // `keys` is a copy made once all records are sorted in. Asking `at` for a further key later adds
  // an empty group to the map, but not to `keys`.
  return { keys: [...groups.keys()], at };
}

/** The newest month first, records without a day last. */
export function moneyByMonth(
  ledger: Ledger,
): ({ month: string; bookings: number; expenses: number } & Amounts)[] {
  const months = groupRecords(ledger, ({ date }) => monthOf(date));
  // Months sort correctly as text. "none" has to be set aside because letters come after digits:
  // once reversed, it would stand first.
  const known = months.keys.filter((month) => month !== 'none').sort();
  return [...known.reverse(), ...months.keys.filter((month) => month === 'none')].map((month) => {
    // The count below takes live orders only, but the sums take all of them. A cancelled order
    // with a received deposit of 10000 therefore gives a month with 0 bookings and 10000 received.
    const { orders, expenses } = months.at(month);
    return {
      month,
      bookings: orders.filter(isLive).length,
      expenses: expenses.length,
      ...amountsOf(orders, expenses),
    };
  });
}

function describeMoney(ledger: Ledger): Json {
  const { events, orders, expenses } = ledger.data;
  const ofEvents = groupRecords(ledger, ({ event_id }) => event_id);
  // Sorts a copy, since `sort` works in place and would rearrange the stored events.
  const newest = [...events].sort((a, b) => (a.start_date < b.start_date ? 1 : -1));
  return {
    total: amountsOf(orders, expenses),
    months: moneyByMonth(ledger),
    events: newest.map(({ event_id, title, start_date, end_date, archived_at }) => {
      // An event without records gets empty lists and so zeros. Orders and expenses without an
      // event are in the total but in no event's row, so the rows can add up to less.
      const own = ofEvents.at(event_id);
      const archived = archived_at !== null;
      return { event_id, title, start_date, end_date, archived, ...amountsOf(own.orders, own.expenses) };
    }),
    expenses: newestExpenses(ledger).map((expense) => ({
      ...expense,
      category_label: expenseCategories.get(expense.category),
      event_title: ledger.events.find(expense.event_id)?.title ?? '',
    })),
    event_options: newest.map(({ event_id, title, start_date, archived_at }) => ({
      event_id,
      title,
      start_date,
      archived: archived_at !== null,
    })),
  };
}

/**
 * Expenses of the same day are ordered by id, the higher first: of 12 and 15, the 15 leads. The
 * stored list keeps its own order.
 */
export const newestExpenses = ({ data }: Ledger): Expense[] =>
  [...data.expenses].sort((a, b) =>
    a.date === b.date ? b.expense_id - a.expense_id : a.date < b.date ? 1 : -1,
  );

/**
 * Fields that the body leaves out keep the held value, and the merged result is then checked as a
 * whole. Only the five named fields are returned, so a body cannot bring in an `expense_id`.
 */
function readExpense(ledger: Ledger, held: ExpenseFields, body: Json): ExpenseFields {
  const given: Json = { ...held, ...body };
  return {
    event_id: readOptional(given, 'event_id', () => {
      const event = ledger.events.find(given.event_id);
      if (!event) throw badRequest('这场漫展已经不存在，请重新选择。');
      return event.event_id;
    }),
    category: readCode(given, 'category', expenseCategories),
    amount: readWhole(given, 'amount', 1, 100_000_000_00, '请填写金额（大于 0 的数字）。'),
    date: readDay(given, 'date'),
    note: readTrimmed(given, 'note', '备注', 400),
  };
}

export const moneyRoutes = (ledgers: Ledgers): Route[] => [
  get('/api/bookings/money', (call) => describeMoney(ledgers.of(call.userId))),

  post('/api/bookings/expenses', (call) => {
    const ledger = ledgers.of(call.userId);
    // Worked out per request, because a day fixed when the module loads would soon be out of date.
    // A body without a date is stored under this day.
    const empty = { ...emptyExpense, date: chinaDay(ledgers.context.now()) };
    // The fields are read before `add` is called, so a refused body leaves the ledger as it was.
    ledger.expenses.add(readExpense(ledger, empty, call.body));
    return {};
  }),

  put('/api/bookings/expenses/:id', (call) => {
    const ledger = ledgers.of(call.userId);
    const expense = ledger.expenses.get(call.params.id);
    ledger.expenses.change(expense, readExpense(ledger, expense, call.body));
    return {};
  }),

  remove('/api/bookings/expenses/:id', (call) => {
    ledgers.of(call.userId).expenses.remove(call.params.id);
    return {};
  }),
];
