import type { ApiClient } from '../../net/api-client.ts';
import { asJsonMap, type JsonObject, jsonIntOrNull } from '../../values/json.ts';
import { type LedgerMoney, readLedgerMoney } from './ledger-money.ts';

/** The requests of the user's income and expenses. */
export class MoneyApi {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  async fetchMoney(signal?: AbortSignal): Promise<LedgerMoney> {
    return readLedgerMoney(await this.client.requestJson('GET', '/api/bookings/money', { signal }));
  }

  /** Adds an expense, or changes the one with that id; gives the id where the service tells it. */
  async saveExpense(expenseId: number | undefined, body: JsonObject): Promise<number | undefined> {
    const [method, path] = expenseId === undefined ? ['POST', ''] : ['PUT', `/${expenseId}`];
    const { expense } = await this.client.requestJson(method!, `/api/bookings/expenses${path}`, { body });
    return jsonIntOrNull(asJsonMap(expense).expense_id);
  }

  deleteExpense(expenseId: number): Promise<JsonObject> {
    return this.client.requestJson('DELETE', `/api/bookings/expenses/${expenseId}`);
  }
}
