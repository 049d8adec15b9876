/*
 * Holds the state behind the money page: which statistics are shown, and the form in which an
 * expense is typed. The form and the page's own requests share one MoneyApi. Loading goes through
 * the fetch method that the base class asks for, and a deletion through its change method.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMapList } from '../../net/json.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { LedgerPageState, type LedgerScope } from '../frame/ledger-page-state.ts';
import { SessionMemory } from '../frame/session-memory.ts';
import { ExpenseForm, expenseIdOf } from './expense-form.ts';
import { MoneyApi } from './money-api.ts';

export type MoneyScope = 'all' | 'event' | 'month';

const rememberedScope = new SessionMemory<MoneyScope>('all');

/** What came in and went out, as the service reckons it, and the form for expenses. */
export class ExpenseEditorState extends LedgerPageState<JsonObject> {
  readonly form: ExpenseForm;
  readonly #api: MoneyApi;
  readonly #session: AppScope['session'];
  readonly #moneyScope = signal<MoneyScope>('all');

  constructor(scope: LedgerScope & Pick<AppScope, 'session'>) {
    super(scope);
    this.#api = new MoneyApi(scope.api);
    this.#session = scope.session;
    this.#moneyScope.value = rememberedScope.read(scope.session);
    this.form = new ExpenseForm(this.#api, scope.deps.clock);
    this.register(() => this.form.close());
  }

  get moneyScope(): ReadonlySignal<MoneyScope> {
    return this.#moneyScope;
  }

  protected fetch(signal: AbortSignal): Promise<JsonObject> {
    return this.#api.fetchMoney(signal);
  }

  protected override accept(): void {
    this.form.followToday();
  }

  /**
   * The signal redraws the page now; the remembered value is what the constructor of the next
   * state starts from, for the same session.
   */
  setMoneyScope(scope: MoneyScope): void {
    this.#moneyScope.value = scope;
    rememberedScope.write(this.#session, scope);
  }

  /**
   * The form gets the expenses of the latest reply, or what an absent list is read as before one
   * has come. The message appears only if the form reports a save.
   */
  async saveExpenseFromForm(): Promise<void> {
    const listed = asJsonMapList(this.reply.value?.expenses);
    if (await this.form.save(listed)) showSnackMessage('已记下');
  }

  deleteExpense(expense: JsonObject): Promise<boolean> {
    return this.change(async () => {
      await this.#api.deleteExpense(expenseIdOf(expense));
      return undefined;
    });
  }
}
