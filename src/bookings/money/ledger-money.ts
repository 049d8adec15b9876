import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';

/** What came in and went out, in cents, as the service reckons it. */
export interface MoneySums {
  readonly income: number;
  readonly received: number;
  readonly pending: number;
  readonly expense: number;
  readonly net: number;
}

export interface EventMoney extends MoneySums {
  readonly title: string;
  readonly startDate: string;
  readonly endDate: string;
  readonly isArchived: boolean;
}

export interface MonthMoney extends MoneySums {
  /** "2026-05", or "none" for what has no day. */
  readonly month: string;
  readonly orderCount: number;
  readonly expenseCount: number;
}

export interface Expense {
  readonly id: number;
  readonly eventId: number | undefined;
  readonly eventTitle: string;
  readonly category: number;
  readonly categoryLabel: string;
  readonly amount: number;
  readonly date: string;
  readonly note: string;
}

/** What its form holds; no amount while none is typed. */
export interface ExpenseFields extends Pick<Expense, 'eventId' | 'category' | 'date' | 'note'> {
  readonly amount: number | undefined;
}

/** An event that an expense can belong to. */
export interface ExpenseEvent {
  readonly id: number | undefined;
  readonly title: string;
  readonly startDate: string;
  readonly isArchived: boolean;
}

export interface LedgerMoney {
  readonly total: MoneySums;
  readonly events: readonly EventMoney[];
  readonly months: readonly MonthMoney[];
  readonly expenses: readonly Expense[];
  readonly eventOptions: readonly ExpenseEvent[];
}

const readSums = (json: JsonObject): MoneySums => ({
  income: jsonIntOrNull(json.income) ?? 0,
  received: jsonIntOrNull(json.received) ?? 0,
  pending: jsonIntOrNull(json.pending) ?? 0,
  expense: jsonIntOrNull(json.expense) ?? 0,
  net: jsonIntOrNull(json.net) ?? 0,
});

export const readExpense = (json: JsonObject): Expense => ({
  id: jsonIntOrNull(json.expense_id) ?? 0,
  eventId: jsonIntOrNull(json.event_id),
  eventTitle: textOrEmpty(json.event_title),
  category: jsonIntOrNull(json.category) ?? 1,
  categoryLabel: textOrEmpty(json.category_label),
  amount: jsonIntOrNull(json.amount) ?? 0,
  date: textOrEmpty(json.date),
  note: textOrEmpty(json.note),
});

/** As the service takes an expense. */
export const writeExpense = ({ eventId, category, amount, date, note }: ExpenseFields): JsonObject => ({
  event_id: eventId ?? null,
  category,
  amount,
  date,
  note,
});

export const readLedgerMoney = (reply: JsonObject): LedgerMoney => ({
  total: readSums(asJsonMap(reply.total)),
  events: asJsonMapList(reply.events).map((json) => ({
    ...readSums(json),
    title: textOrEmpty(json.title),
    startDate: textOrEmpty(json.start_date),
    endDate: textOrEmpty(json.end_date),
    isArchived: json.archived === true,
  })),
  months: asJsonMapList(reply.months).map((json) => ({
    ...readSums(json),
    month: textOrEmpty(json.month),
    orderCount: jsonIntOrNull(json.bookings) ?? 0,
    expenseCount: jsonIntOrNull(json.expenses) ?? 0,
  })),
  expenses: asJsonMapList(reply.expenses).map(readExpense),
  eventOptions: asJsonMapList(reply.event_options).map((json) => ({
    id: jsonIntOrNull(json.event_id),
    title: textOrEmpty(json.title),
    startDate: textOrEmpty(json.start_date),
    isArchived: json.archived === true,
  })),
});
