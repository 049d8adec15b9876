import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { AppDependencies } from '../../platform/dependencies.ts';
import type { ErrorRecovery } from '../../state/screen-state.ts';
import { dayKeyYmd, formatMonthDayWeekday } from '../../values/days.ts';
import type { JsonObject } from '../../values/json.ts';
import { formatCentsAsYuan, parseAmountToCents } from '../../values/money.ts';
import { joinParts } from '../common/join-parts.ts';
import { RowForm } from '../common/row-form.ts';
import { type Expense, writeExpense } from './ledger-money.ts';
import type { MoneyApi } from './money-api.ts';

/** An expense as it is typed: the amount is a text, in yuan. */
interface ExpenseFields extends Pick<Expense, 'eventId' | 'category' | 'date' | 'note'> {
  readonly amount: string;
}

/** The form in which one expense is written, new or changed. */
export class ExpenseForm extends RowForm<ExpenseFields, Expense> {
  /** Both texts are written by their inputs. */
  readonly amount = signal('');
  readonly note = signal('');
  readonly #eventId = signal<number | undefined>(undefined);
  readonly eventId: ReadonlySignal<number | undefined> = this.#eventId;
  readonly #category = signal(1);
  readonly category: ReadonlySignal<number> = this.#category;
  readonly #day = signal('');
  readonly day: ReadonlySignal<string> = this.#day;
  readonly #api: MoneyApi;
  readonly #deps: AppDependencies;

  constructor(api: MoneyApi, deps: AppDependencies, recover: ErrorRecovery) {
    super({ client: api.client, kind: 'expense', recover });
    this.#api = api;
    this.#deps = deps;
    this.clear();
  }

  protected get typed(): ExpenseFields {
    return {
      eventId: this.#eventId.value,
      category: this.#category.value,
      amount: this.amount.value,
      date: this.#day.value,
      note: this.note.value,
    };
  }

  protected fill({ eventId, category, amount, date, note }: ExpenseFields): void {
    batch(() => {
      this.#eventId.value = eventId;
      this.#category.value = category;
      this.#day.value = date;
      this.amount.value = amount;
      this.note.value = note;
    });
  }

  protected get empty(): ExpenseFields {
    return { eventId: undefined, category: 1, amount: '', date: this.#today, note: '' };
  }

  get #today(): string {
    return dayKeyYmd(this.#deps.clock.now());
  }

  protected read({ eventId, category, amount, date, note }: Expense): ExpenseFields {
    const typedAmount = amount > 0 ? formatCentsAsYuan(amount) : '';
    return { eventId, category, amount: typedAmount, date: date || this.#today, note };
  }

  protected write(fields: ExpenseFields): JsonObject {
    return writeExpense({
      ...fields,
      amount: parseAmountToCents(fields.amount),
      note: fields.note.trim(),
    });
  }

  protected nameOf({ amount, date }: JsonObject): string {
    return joinParts(`¥${formatCentsAsYuan(amount)}`, formatMonthDayWeekday(String(date)));
  }

  protected findFault({ amount }: ExpenseFields) {
    if (parseAmountToCents(amount)) return undefined;
    return ['请填写金额（大于 0 的数字）。', this.amount] as const;
  }

  protected async fetchRows(): Promise<readonly Expense[]> {
    return (await this.#api.fetchMoney()).expenses;
  }

  protected saveRow(id: number | undefined, body: JsonObject): Promise<number | undefined> {
    return this.#api.saveExpense(id, body);
  }

  setEvent(eventId: number | undefined): void {
    this.#eventId.value = eventId;
  }

  setCategory(category: number): void {
    this.#category.value = category;
  }

  setDay(day: string): void {
    this.#day.value = day;
  }
}
