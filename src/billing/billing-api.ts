import type { ApiClient } from '../net/api-client.ts';
import { ApiError, unreadableReply } from '../net/api-error.ts';
import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonIntOrNull,
  tells,
  textOrEmpty,
} from '../values/json.ts';
import { type AutoRenewContract, readAutoRenewContract } from './auto-renew-contract.ts';
import { type BillingOverview, readBillingOverview } from './overview.ts';

export interface BillingRecordsPage {
  readonly items: readonly JsonObject[];
  /** Asks for the page after this one; none on the last. */
  readonly nextCursor?: number;
}

/** What is bought, and how it is paid. */
export interface Purchase {
  readonly kind: string;
  readonly provider: string;
  /** The version of the rules that the buyer has agreed to. */
  readonly terms: string;
  /** Of a membership. */
  readonly plan?: string;
  /** Of credits: the tier's price in fen. */
  readonly tier?: number;
}

export interface CheckoutReply {
  readonly orderId: string;
  /** In fen. */
  readonly amount?: number;
  readonly status: string;
  /** "redirect": on the provider's page; "simulator": a test order; anything else needs no step in the app. */
  readonly payType: string;
  readonly payUrl: string;
}

export type QueueCounts = Readonly<Record<string, number>>;

/** Belongs to the session in which it was created: no purchase is ever sent in the name of the next user. */
export class BillingApi {
  readonly #requestJson: ApiClient['requestJson'];

  constructor(api: ApiClient) {
    const { session } = api.tokens;
    this.#requestJson = (method, path, options) => api.requestJson(method, path, { ...options, session });
  }

  async fetchOverview(signal?: AbortSignal): Promise<BillingOverview> {
    return readBillingOverview(await this.#requestJson('GET', '/api/app/v1/billing/overview', { signal }));
  }

  /** How many queues the user has, by the names that the quotas use; `undefined` when the request fails. */
  async fetchQueueCounts(signal?: AbortSignal): Promise<QueueCounts | undefined> {
    try {
      const reply = await this.#requestJson('GET', '/api/reference-queues', { requireOk: false, signal });
      const count = (list: unknown) => (Array.isArray(list) ? list.length : 0);
      return { queues: count(reply.queues), shared_queues: count(reply.shared_queues) };
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      return undefined;
    }
  }

  async fetchAutoRenew(signal?: AbortSignal): Promise<AutoRenewContract> {
    const options = { requireOk: false, signal };
    return readAutoRenewContract(await this.#requestJson('GET', '/api/billing/auto-renew', options));
  }

  /** The same key leads to the same order, however often it is sent. */
  async createOrder(key: string, purchase: Purchase): Promise<CheckoutReply> {
    const { kind, plan, provider, terms, tier } = purchase;
    const body = {
      ...{ kind, provider, idempotency: key, terms, agreed: true },
      ...(plan !== undefined && { plan }),
      ...(tier !== undefined && { tier }),
    };
    return readCheckoutReply(await this.#requestJson('POST', '/api/app/v1/billing/orders', { body }));
  }

  /** Has the service ask the payment provider; gives the order's status, empty when it names none. */
  async syncOrder(orderId: string): Promise<string> {
    const reply = await this.#requestJson('POST', orderPath(orderId, 'sync'), { requireOk: false });
    return textOrEmpty(reply.status);
  }

  /** Records how the payment of a test order has ended. */
  async simulateOrder(orderId: string, state: string): Promise<void> {
    const options = { requireOk: false, body: { state } };
    await this.#requestJson('POST', orderPath(orderId, 'simulate'), options);
  }

  /** No further month is charged. */
  cancelAutoRenew(): Promise<AutoRenewContract> {
    return this.#endAutoRenew('cancel');
  }

  /** The same, and the present month is paid back. */
  refundAutoRenew(): Promise<AutoRenewContract> {
    return this.#endAutoRenew('refund');
  }

  async #endAutoRenew(way: 'cancel' | 'refund'): Promise<AutoRenewContract> {
    const options = { requireOk: false, body: { confirmed: true } };
    const reply = await this.#requestJson('POST', `/api/billing/auto-renew/${way}`, options);
    // Without a status nobody knows whether the contract has ended: after this error the caller loads it
    // again.
    if (!tells(reply, 'status')) throw unreadableReply(200);
    return readAutoRenewContract(reply);
  }

  async fetchRecords(kind: string, cursor?: number, signal?: AbortSignal): Promise<BillingRecordsPage> {
    const query = cursor === undefined ? undefined : { before: String(cursor) };
    const path = `/api/billing/records/${encodeURIComponent(kind)}`;
    const reply = await this.#requestJson('GET', path, { requireOk: false, query, signal });
    return { items: asJsonMapList(reply.items), nextCursor: jsonIntOrNull(reply.next_cursor) };
  }
}

const orderPath = (orderId: string, action: string) =>
  `/api/billing/orders/${encodeURIComponent(orderId)}/${action}`;

export function readCheckoutReply(reply: JsonObject): CheckoutReply {
  const order = asJsonMap(reply.order);
  const pay = asJsonMap(reply.pay);
  return {
    orderId: textOrEmpty(order.id),
    amount: jsonIntOrNull(order.amount),
    status: textOrEmpty(order.status),
    payType: textOrEmpty(pay.type),
    payUrl: textOrEmpty(pay.url),
  };
}

/** A key for one purchase. It must not be guessable, as whoever sends it gets the order. */
export function newAppRequestId(): string {
  const digits = Array.from(crypto.getRandomValues(new Uint8Array(14)), (value) => (value & 15).toString(16));
  return `app-${digits.join('')}`;
}
