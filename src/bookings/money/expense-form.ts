import { batch, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import type { Clock } from '../../platform/dependencies.ts';
import { dayKeyYmd } from '../../state/days.ts';
import { FirstSave } from '../../state/first-save.ts';
import { mergeChanges } from '../../state/merge-changes.ts';
import { formatCentsAsYuan, parseAmountToCents } from '../../state/money.ts';
import { saveChanges } from '../../state/save-changes.ts';
import { recoverInForm } from '../../state/screen-recovery.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { sendChange } from '../common/send-change.ts';
import { type Expense, type ExpenseFields, writeExpense } from './ledger-money.ts';
import type { MoneyApi } from './money-api.ts';

const emptyExpense: ExpenseFields = {
  eventId: undefined,
  category: 1,
  amount: undefined,
  date: '',
  note: '',
};

/** The form in which one expense is written, new or changed. */
export class ExpenseForm extends ScreenState {
  /** Both texts are written by their inputs. */
  readonly amount = signal('');
  readonly note = signal('');
  readonly #editedId = signal<number | undefined>(undefined);
  /** Nothing for a new expense. */
  readonly editedId: ReadonlySignal<number | undefined> = this.#editedId;
  readonly #eventId = signal<number | undefined>(undefined);
  readonly eventId: ReadonlySignal<number | undefined> = this.#eventId;
  readonly #category = signal(1);
  readonly category: ReadonlySignal<number> = this.#category;
  readonly #day = signal('');
  readonly day: ReadonlySignal<string> = this.#day;
  readonly #api: MoneyApi;
  readonly #clock: Clock;
  readonly #recover: ErrorRecovery;
  /** Today, as far as the form knows. */
  #today = '';
  /** What the form held when the expense was opened. */
  #shown: ExpenseFields = emptyExpense;
  readonly #firstSave: FirstSave<number | undefined>;

  constructor(api: MoneyApi, clock: Clock, recover: ErrorRecovery) {
    super();
    this.#api = api;
    this.#clock = clock;
    this.#recover = recoverInForm(this, recover);
    this.#firstSave = new FirstSave<number | undefined>({
      client: api.client,
      kind: 'expense',
      list: async () => {
        const { expenses } = await api.fetchMoney();
        return expenses.map((expense) => ({ id: expense.id, body: writeExpense(expense) }));
      },
      add: (body) => api.saveExpense(undefined, body),
      change: (_id, body, sent) => this.#confirm(body, sent),
      idOf: (id) => id,
    });
    this.clear();
  }

  clear(): void {
    this.#open(undefined, emptyExpense);
  }

  /** An empty form that was left open overnight is for the new day. */
  followToday(): void {
    const isEmpty = this.#editedId.value === undefined && !this.amount.value && !this.note.value;
    const offered = this.#today;
    this.#today = dayKeyYmd(this.#clock.now());
    if (isEmpty && this.#day.value === offered) this.#day.value = this.#today;
  }

  edit(expense: Expense): void {
    this.#open(expense.id, expense);
  }

  #open(editedId: number | undefined, expense: ExpenseFields): void {
    // What is being saved stays: it may have to be saved once more.
    if (this.busy.peek()) return;
    this.#firstSave.forget();
    this.#today = dayKeyYmd(this.#clock.now());
    batch(() => {
      this.#editedId.value = editedId;
      this.#fill(expense);
      this.showError('');
    });
    this.#shown = this.#fields;
  }

  #fill({ eventId, category, amount = 0, date, note }: ExpenseFields): void {
    this.#eventId.value = eventId;
    this.#category.value = category;
    this.#day.value = date || this.#today;
    this.amount.value = amount > 0 ? formatCentsAsYuan(amount) : '';
    this.note.value = note;
  }

  /** Another phone may have changed the expense that is being edited: it shows so around what was typed. */
  follow(expenses: readonly Expense[]): void {
    const id = this.#editedId.peek();
    const expense = expenses.find((one) => one.id === id);
    if (!expense || this.busy.peek()) return;
    const [typed, amount, note] = [this.#fields, this.amount.peek(), this.note.peek()];
    const shown = this.#shown;
    batch(() => {
      this.#fill(expense);
      this.#shown = this.#fields;
      const merged = mergeChanges(typed, shown, this.#shown);
      this.#fill(merged);
      // As they were typed, which may be no amount yet.
      if (merged.amount === typed.amount) this.amount.value = amount;
      if (merged.note === typed.note) this.note.value = note;
    });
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

  get #fields(): ExpenseFields {
    return {
      eventId: this.#eventId.value,
      category: this.#category.value,
      amount: parseAmountToCents(this.amount.value),
      date: this.#day.value,
      note: this.note.value.trim(),
    };
  }

  /** Saves once. True when the service has it. */
  async save(): Promise<boolean> {
    const typed = this.#fields;
    if (!typed.amount) {
      this.showError('请填写金额（大于 0 的数字）。', this.amount);
      return false;
    }
    const editedId = this.#editedId.value;
    const isDone = await this.run(async () => {
      await sendChange<unknown>(this, this.#api.client, () =>
        editedId === undefined ? this.#firstSave.send(writeExpense(typed)) : this.#change(editedId, typed),
      );
      tellLedgerChanged();
    }, this.#recover);
    if (isDone) this.clear();
    return isDone;
  }

  #change(id: number, typed: ExpenseFields): Promise<unknown> {
    return saveChanges({
      client: this.#api.client,
      typed,
      shown: this.#shown,
      read: async () => (await this.#api.fetchMoney()).expenses.find((expense) => expense.id === id),
      write: (merged) => this.#api.saveExpense(id, writeExpense(merged)),
    });
  }

  /** The expense that was `sent` has arrived. Other words may mean another one: that is for the user to say. */
  async #confirm(body: JsonObject, sent: JsonObject): Promise<undefined> {
    if (JSON.stringify(body) === JSON.stringify(sent)) return undefined;
    this.#firstSave.forget();
    throw new ApiError(0, 'arrived', '上一次填写的支出其实已经记下，请先在列表里核对，再保存这一笔。');
  }
}
