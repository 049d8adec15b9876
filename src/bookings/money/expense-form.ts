/*
 * Translates an expense between three shapes: the loaded one in cents, the typed one with its
 * amount as text, and the JSON body that is sent. The base class RowForm runs the form and calls
 * these methods to fill, check, name, fetch and save a row.
 */
import type { AppDependencies } from '../../platform/dependencies.ts';
import type { ErrorRecovery } from '../../state/screen-state.ts';
import { dayKeyYmd, formatMonthDayWeekday } from '../../values/days.ts';
import type { JsonObject, Written } from '../../values/json.ts';
import { formatCentsAsYuan, parseAmountToCents } from '../../values/money.ts';
import { joinParts } from '../common/join-parts.ts';
import { RowForm } from '../common/row-form.ts';
import type { Expense } from './ledger-money.ts';
import type { MoneyApi } from './money-api.ts';

/** An expense as it is typed: the amount is a text, in yuan. */
interface ExpenseFields extends Pick<Expense, 'eventId' | 'category' | 'date' | 'note'> {
  readonly amount: string;
}

/** The form in which one expense is written, new or changed. */
export class ExpenseForm extends RowForm<ExpenseFields, Expense> {
  readonly #api: MoneyApi;
  readonly #today: () => string;

  constructor(api: MoneyApi, deps: AppDependencies, recover: ErrorRecovery) {
    // A local function, because "this" cannot be used before super has returned.
    const today = () => dayKeyYmd(deps.clock.now());
    // A function and not a fixed object, so that a form emptied after midnight gets the new day.
    const empty = () => ({ eventId: undefined, category: 1, amount: '', date: today(), note: '' });
    super({ client: api.client, kind: 'expense', recover, empty });
    this.#api = api;
    this.#today = today;
  }

  protected read({ eventId, category, amount, date, note }: Expense): ExpenseFields {
    // An amount of 0 becomes an empty field, not "0"; 9800 becomes "98".
    const typedAmount = amount > 0 ? formatCentsAsYuan(amount) : '';
    return { eventId, category, amount: typedAmount, date: date || this.#today(), note };
  }

  protected write({ eventId, category, amount, date, note }: ExpenseFields): Written<ExpenseFields> {
    // No event is sent as null, since JSON leaves out a key whose value is undefined.
    return {
      event_id: eventId ?? null,
      category,
      amount: parseAmountToCents(amount),
      date,
      note: note.trim(),
    };
  }

  /**
   * Takes the JSON body, where the amount is in cents: 2000 reads "¥20".
   */
  protected nameOf({ amount, date }: JsonObject): string {
    return joinParts(`¥${formatCentsAsYuan(amount)}`, formatMonthDayWeekday(String(date)));
  }

  protected findFault({ amount }: ExpenseFields) {
    // Zero cents counts as a fault just like unreadable text. The second entry names the field to
    // mark.
    if (parseAmountToCents(amount)) return undefined;
    return ['请填写金额（大于 0 的数字）。', 'amount'] as const;
  }

  protected async fetchRows(): Promise<readonly Expense[]> {
    return (await this.#api.fetchMoney()).expenses;
  }

  protected saveRow(id: number | undefined, body: JsonObject): Promise<number | undefined> {
    return this.#api.saveExpense(id, body);
  }
}
