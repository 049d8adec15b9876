import type { ApiClient } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';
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

  /** Adds an expense, or changes the one with that id. */
  saveExpense(expenseId: number | undefined, body: JsonObject): Promise<JsonObject> {
    const path = '/api/bookings/expenses';
    if (expenseId === undefined) return this.client.requestJson('POST', path, { body });
    return this.client.requestJson('PUT', `${path}/${expenseId}`, { body });
  }

  deleteExpense(expenseId: number): Promise<JsonObject> {
    return this.client.requestJson('DELETE', `/api/bookings/expenses/${expenseId}`);
  }
}
