import type { Clock } from '../../platform/dependencies.ts';
import type { SecureStorage } from '../../platform/secure-storage.ts';
import {
  asJsonMapList,
  decodeJson,
  type JsonObject,
  jsonIntOr,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';
import type { Purchase } from '../billing-api.ts';

/** A purchase, noted on the phone before the order is sent: the reply may be lost, or the app be closed. */
export interface BegunOrder extends Purchase {
  /** Names the purchase to the service: sent again, it leads to the same order. */
  readonly key: string;
  readonly begun: number;
  /** What was bought, in words. */
  readonly label: string;
  /** The user's membership as it was then. */
  readonly standing: string;
  /** Once the service has answered. */
  readonly orderId?: string;
  readonly amount?: number;
  readonly payType?: string;
  readonly payUrl?: string;
  /** The user has chosen another way to pay, or something else. It may have been paid all the same. */
  readonly isGivenUp?: boolean;
}

const keptMs = 24 * 60 * 60_000;

const optionalText = (value: unknown) => (typeof value === 'string' ? value : undefined);

function readOrder(one: JsonObject): BegunOrder {
  return {
    key: textOrEmpty(one.key),
    begun: jsonIntOr(one.begun, 0),
    label: textOrEmpty(one.label),
    standing: textOrEmpty(one.standing),
    kind: textOrEmpty(one.kind),
    provider: textOrEmpty(one.provider),
    terms: textOrEmpty(one.terms),
    plan: optionalText(one.plan),
    tier: jsonIntOrNull(one.tier),
    orderId: optionalText(one.orderId),
    amount: jsonIntOrNull(one.amount),
    payType: optionalText(one.payType),
    payUrl: optionalText(one.payUrl),
    isGivenUp: one.isGivenUp === true,
  };
}

/** The orders of one user on this phone, for all its windows, until their end is known or a day has passed. */
export class BegunOrders {
  readonly #storage: SecureStorage;
  readonly #clock: Clock;
  readonly #storageKey: () => Promise<string>;
  /**
   * The orders that this window knows of. Another window may have told the user of a payment and removed the
   * order from the phone's storage.
   */
  #own: readonly BegunOrder[] = [];

  constructor(
    phone: { readonly secureStorage: SecureStorage; readonly clock: Clock },
    key: () => Promise<string>,
  ) {
    this.#storage = phone.secureStorage;
    this.#clock = phone.clock;
    this.#storageKey = key;
  }

  async all(): Promise<readonly BegunOrder[]> {
    const noted = await this.#noted();
    const isNoted = ({ key }: BegunOrder) => noted.some((one) => one.key === key);
    return [...this.#own.filter((order) => !isNoted(order) && this.#isRecent(order)), ...noted];
  }

  async #noted(): Promise<readonly BegunOrder[]> {
    const text = await this.#storage.read(await this.#storageKey());
    const orders = asJsonMapList(decodeJson(text ?? '')).map(readOrder);
    return orders.filter((order) => order.key && this.#isRecent(order));
  }

  #isRecent({ begun }: BegunOrder): boolean {
    return this.#clock.now() - begun < keptMs;
  }

  /** Notes an order, in place of what was known of it. */
  put(order: BegunOrder): Promise<void> {
    return this.#change((orders) => [...orders.filter(({ key }) => key !== order.key), order]);
  }

  /** Notes the order that the user is to pay now, and marks all others as given up. */
  putForward(order: BegunOrder): Promise<void> {
    const others = (orders: readonly BegunOrder[]) => orders.filter(({ key }) => key !== order.key);
    return this.#change((orders) => [
      ...others(orders).map((one) => ({ ...one, isGivenUp: true })),
      { ...order, isGivenUp: false },
    ]);
  }

  /** For an order whose end is known. If this fails, the service is only asked about it once more. */
  remove({ key }: BegunOrder): Promise<void> {
    return this.#change((orders) => orders.filter((one) => one.key !== key)).catch(() => {});
  }

  /**
   * Removes orders older than a day, which `#noted` leaves out. While any order is stored, each start of the
   * app asks the service about it.
   */
  forgetOld(): Promise<void> {
    return this.#change((orders) => orders).catch(() => {});
  }

  #change(change: (orders: readonly BegunOrder[]) => readonly BegunOrder[]): Promise<void> {
    this.#own = change(this.#own);
    return this.#storage.exclusive('payment_list', async () => {
      const orders = change(await this.#noted());
      const key = await this.#storageKey();
      if (orders.length > 0) await this.#storage.write(key, JSON.stringify(orders));
      else await this.#storage.delete(key);
    });
  }
}
