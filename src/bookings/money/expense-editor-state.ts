/*
 * Holds the state of the money page: what the service reckons, the form for one expense and the
 * chosen statistics. Each load passes its expenses on to the form, so that an open form keeps up
 * with the service. Saving is left to the form, while deleting goes through change, which tells
 * the other ledger pages and loads again.
 */
import { type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { perUser } from '../../state/per-session.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { LedgerPageState, type LedgerScope } from '../frame/ledger-page-state.ts';
import { ExpenseForm } from './expense-form.ts';
import type { Expense, LedgerMoney } from './ledger-money.ts';
import { MoneyApi } from './money-api.ts';

export type MoneyScope = 'all' | 'event' | 'month';

/**
 * Kept outside the class, so that a page made later in the same session finds the earlier choice.
 */
const moneyScopeOf = perUser(() => signal<MoneyScope>('all'));

/** What came in and went out, as the service reckons it, and the form for expenses. */
export class ExpenseEditorState extends LedgerPageState<LedgerMoney> {
  readonly form: ExpenseForm;
  readonly #api: MoneyApi;
  readonly #moneyScope: Signal<MoneyScope>;
  /**
   * The same signal as the private one, typed as read-only so that writing goes through
   * setMoneyScope.
   */
  readonly moneyScope: ReadonlySignal<MoneyScope>;

  constructor(app: LedgerScope & Pick<AppScope, 'session'>) {
    super(app);
    this.#api = new MoneyApi(app.api);
    this.#moneyScope = moneyScopeOf(app);
    this.moneyScope = this.#moneyScope;
    this.form = this.include(new ExpenseForm(this.#api, app.deps, this.recover));
  }

  protected fetch(signal: AbortSignal): Promise<LedgerMoney> {
    return this.#api.fetchMoney(signal);
  }

  protected override accept({ expenses }: LedgerMoney): void {
    this.form.follow(expenses);
  }

  setMoneyScope(scope: MoneyScope): void {
    this.#moneyScope.value = scope;
  }

  async saveExpenseFromForm(): Promise<void> {
    // Nothing is announced when the save was refused or failed.
    if (await this.form.save()) showSnackMessage('已记下');
  }

  deleteExpense({ id }: Expense): Promise<boolean> {
    return this.change(async () => {
      await this.#api.deleteExpense(id);
      // There is no news to pass on, so a successful deletion shows no message.
      return undefined;
    });
  }
}
