import type { ApiClient } from '../net/api-client.ts';
import type { JsonObject } from '../net/api-error.ts';
import { asJsonMapList, jsonIntOrNull, textOrEmpty } from '../net/json.ts';

export interface BillingRecordsPage {
  readonly items: readonly JsonObject[];
  /** Asks for the page after this one; none on the last. */
  readonly nextCursor?: number;
}

export class BillingApi {
  readonly #api: ApiClient;

  constructor(api: ApiClient) {
    this.#api = api;
  }

  /** Has the service ask the payment provider; gives the order's status, empty when it names none. */
  async syncOrder(orderId: string): Promise<string> {
    const path = `/api/billing/orders/${encodeURIComponent(orderId)}/sync`;
    const reply = await this.#api.requestJson('POST', path, { requireOk: false });
    return textOrEmpty(reply.status);
  }

  async fetchRecords(kind: string, cursor?: number, signal?: AbortSignal): Promise<BillingRecordsPage> {
    const query = cursor === undefined ? undefined : { before: String(cursor) };
    const path = `/api/billing/records/${encodeURIComponent(kind)}`;
    const reply = await this.#api.requestJson('GET', path, { requireOk: false, query, signal });
    return { items: asJsonMapList(reply.items), nextCursor: jsonIntOrNull(reply.next_cursor) };
  }
}
