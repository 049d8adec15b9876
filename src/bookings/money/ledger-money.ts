/*
 * Turns the service's JSON about money into typed objects. readLedgerMoney takes the whole reply
 * apart and gives each part to a small reader, which supplies a fallback for most missing values.
 * The exported types are derived from the readers, so a field added to a reader is in its type at
 * once. Amounts stay whole cents here and become yuan only for display.
 */
import { asJsonMap, asJsonMapList, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';

/** What came in and went out, in cents, as the service reckons it. */
const readSums = (json: JsonObject) => ({
  income: jsonIntOrNull(json.income) ?? 0,
  received: jsonIntOrNull(json.received) ?? 0,
  pending: jsonIntOrNull(json.pending) ?? 0,
  expense: jsonIntOrNull(json.expense) ?? 0,
  net: jsonIntOrNull(json.net) ?? 0,
});
export type MoneySums = ReturnType<typeof readSums>;

/**
 * The sums lie flat beside the event's own fields, so the whole object can be used where MoneySums
 * is wanted.
 */
const readEventMoney = (json: JsonObject) => ({
  ...readSums(json),
  title: textOrEmpty(json.title),
  startDate: textOrEmpty(json.start_date),
  endDate: textOrEmpty(json.end_date),
  isArchived: json.archived === true,
});
export type EventMoney = ReturnType<typeof readEventMoney>;

/** The month is "2026-05", or "none" for what has no day. */
const readMonthMoney = (json: JsonObject) => ({
  ...readSums(json),
  month: textOrEmpty(json.month),
  orderCount: jsonIntOrNull(json.bookings) ?? 0,
  expenseCount: jsonIntOrNull(json.expenses) ?? 0,
});
export type MonthMoney = ReturnType<typeof readMonthMoney>;

/**
 * The event id has no fallback, since an expense need not belong to an event. A missing category
 * becomes 1, the same as in an empty form.
 */
export const readExpense = (json: JsonObject) => ({
  id: jsonIntOrNull(json.expense_id) ?? 0,
  eventId: jsonIntOrNull(json.event_id),
  eventTitle: textOrEmpty(json.event_title),
  category: jsonIntOrNull(json.category) ?? 1,
  categoryLabel: textOrEmpty(json.category_label),
  amount: jsonIntOrNull(json.amount) ?? 0,
  date: textOrEmpty(json.date),
  note: textOrEmpty(json.note),
});
export type Expense = ReturnType<typeof readExpense>;

/** An event that an expense can belong to. */
const readExpenseEvent = (json: JsonObject) => ({
  id: jsonIntOrNull(json.event_id),
  title: textOrEmpty(json.title),
  startDate: textOrEmpty(json.start_date),
  isArchived: json.archived === true,
});
export type ExpenseEvent = ReturnType<typeof readExpenseEvent>;

/**
 * The events carry sums to show, whereas eventOptions are the ones an expense can be assigned to;
 * the service sends them as separate lists.
 */
export const readLedgerMoney = (reply: JsonObject) => ({
  total: readSums(asJsonMap(reply.total)),
  events: asJsonMapList(reply.events).map(readEventMoney),
  months: asJsonMapList(reply.months).map(readMonthMoney),
  expenses: asJsonMapList(reply.expenses).map(readExpense),
  eventOptions: asJsonMapList(reply.event_options).map(readExpenseEvent),
});
export type LedgerMoney = ReturnType<typeof readLedgerMoney>;
