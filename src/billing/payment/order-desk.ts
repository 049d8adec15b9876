import { ApiError } from '../../net/api-error.ts';
import type { Clock } from '../../platform/dependencies.ts';
import { parseUrl } from '../../platform/parse-url.ts';
import { jsonIntOr, textOrEmpty } from '../../values/json.ts';
import { type BillingApi, type CheckoutReply, newAppRequestId, type Purchase } from '../billing-api.ts';
import type { BillingDocuments } from '../billing-documents.ts';
import type { BegunOrder, BegunOrders } from './begun-orders.ts';

/** The service has not answered: whoever pays again now may pay twice. */
export const unknownResult = '暂时查不到付款结果。如已付款，请不要重复付款。';

const unknownStanding = '暂时无法确认会员状态，请稍后重试。';

/** Such an order can no longer be paid. */
const isOver = (status: string) => ['FAILED', 'CANCELLED', 'EXPIRED', 'REFUNDED'].includes(status);

/** The clocks of phone and service may differ by this much. */
const clockToleranceMs = 10 * 60_000;
/** The waits between tries: the service may still be processing the first request, whose reply was lost. */
const conflictWaitsMs = [2000, 4000, 8000];

export interface OrderOutcome {
  readonly order: BegunOrder;
  /**
   * 'open': it can be paid. 'over' carries the status that ended it. 'changed': it is not to be paid, since the buyer
   * may have a membership by now that they didn't have when they wanted this one.
   */
  readonly result: 'paid' | 'open' | 'over' | 'changed';
  readonly status?: string;
}

const isSamePurchase = (one: Purchase, other: Purchase): boolean =>
  (['kind', 'plan', 'tier', 'provider', 'terms'] as const).every((name) => one[name] === other[name]);

interface OrderDeskOptions {
  readonly api: BillingApi;
  readonly documents: BillingDocuments;
  readonly begun: BegunOrders;
  readonly clock: Clock;
  readonly wait: (ms: number) => Promise<void>;
}

/**
 * Sees to it that one purchase makes one order, whatever is lost on the way. An order that was paid stays noted until
 * its buyer has heard so.
 */
export class OrderDesk {
  /**
   * The ids of orders whose reply arrived. The search for an order whose reply was lost leaves them out,
   * however similar they are.
   */
  readonly #answered = new Set<string>();
  readonly #options: OrderDeskOptions;

  constructor(options: OrderDeskOptions) {
    this.#options = options;
  }

  /**
   * Orders once the end of every earlier order is known. `standing` is the membership as the buyer last saw
   * it.
   */
  async order(purchase: Purchase, label: string, standing: string): Promise<OrderOutcome> {
    const { begun, clock } = this.#options;
    let changed: OrderOutcome | undefined;
    for (const one of await begun.all().catch(notNoted)) {
      const outcome = one.orderId ? await this.ask(one) : undefined;
      if (outcome?.result === 'paid') return outcome;
      if (outcome?.result === 'changed') changed = outcome;
    }
    if (changed && purchase.plan !== undefined) return changed;
    const earlier = (await begun.all()).findLast((one) => isSamePurchase(one, purchase));
    const order = earlier ?? { ...purchase, label, standing, key: newAppRequestId(), begun: clock.now() };
    if (await this.#isOutdated(order)) {
      await begun.remove(order);
      return { order, result: 'changed' };
    }
    if (!earlier?.payUrl) return this.#create(order, earlier !== undefined);
    await begun.putForward(order);
    return { order: { ...order, isGivenUp: false }, result: 'open' };
  }

  /** Asks the service how an order stands. Fails when the service doesn't answer. */
  async ask(order: BegunOrder): Promise<OrderOutcome> {
    const { api, begun } = this.#options;
    const status = await api.syncOrder(order.orderId ?? '').catch((error: unknown) => {
      // Only these statuses mean that the service has no such order of this user.
      if (error instanceof ApiError && [403, 404, 410].includes(error.status)) return undefined;
      throw resultUnknown(error);
    });
    if (status === 'PAID') return { order, result: 'paid' };
    if (status !== undefined && !isOver(status)) return { order, result: 'open' };
    // The service may have cancelled it because the user paid another one on another phone.
    const result = (await this.#isOutdated(order)) ? 'changed' : 'over';
    await begun.remove(order);
    return { order, result, status };
  }

  /** Since the user chose the plan, a renewal may have been charged, or another phone may have bought one. */
  async #isOutdated({ plan, standing }: BegunOrder): Promise<boolean> {
    if (plan === undefined) return false;
    const now = await this.#options.documents.fetchStanding().catch((error: unknown) => {
      // A refusal is passed on as it is: it may ask the user for something, such as accepting new agreements.
      if (!(error instanceof ApiError && error.mayPass)) throw error;
      throw new ApiError(0, 'payment_unknown', unknownStanding);
    });
    return now !== standing;
  }

  async #create(order: BegunOrder, isRepeat: boolean): Promise<OrderOutcome> {
    const { begun } = this.#options;
    await begun.put(order).catch(notNoted);
    const reply = await this.#send(order, isRepeat).catch((error) => this.#refused(order, error));
    if (!reply) return { order, result: 'paid' };
    const { orderId, amount, payType, status } = reply;
    this.#answered.add(orderId);
    // Only https pages may be opened. Without an address, the next tap asks the service for it again.
    const payUrl = parseUrl(reply.payUrl)?.protocol === 'https:' ? reply.payUrl : '';
    const made = { ...order, orderId, amount, payType, payUrl, isGivenUp: false };
    if (status === 'PAID') return { order: made, result: 'paid' };
    if (isOver(status)) {
      await begun.remove(order);
      return { order: made, result: 'over', status };
    }
    await begun.putForward(made);
    return { order: made, result: 'open' };
  }

  async #send(order: BegunOrder, isRepeat: boolean): Promise<CheckoutReply> {
    const { api, wait } = this.#options;
    for (const ms of isRepeat ? conflictWaitsMs : []) {
      try {
        return await api.createOrder(order.key, order);
      } catch (error) {
        if (!(error instanceof ApiError && error.code === 'checkout_conflict')) throw error;
        await wait(ms);
      }
    }
    return api.createOrder(order.key, order);
  }

  /**
   * Removes the refused order, so that the next try is a new purchase. If the service says that the order
   * exists already, it may have been paid: then this gives `undefined` instead of failing.
   */
  async #refused(order: BegunOrder, error: unknown): Promise<undefined> {
    const { begun, documents } = this.#options;
    if (!(error instanceof ApiError) || error.fate !== 'refused') throw error;
    if (['checkout_conflict', 'order_state'].includes(error.code)) {
      const status = await this.#findInRecords(order);
      void documents.refresh();
      if (status === 'PAID') return undefined;
      if (status !== undefined && !isOver(status)) throw error;
    }
    await begun.remove(order);
    throw error;
  }

  /** The status of the newest order in the service's records that matches this one. */
  async #findInRecords({
    orderId,
    kind,
    provider,
    tier,
    plan,
    begun,
  }: BegunOrder): Promise<string | undefined> {
    const { api, documents } = this.#options;
    const price = tier ?? documents.reply.peek()?.vipCheckout.plans.find(({ id }) => id === plan)?.minor;
    const { items } = await api.fetchRecords('orders').catch((error) => {
      throw resultUnknown(error);
    });
    const found = items.find(
      (one) =>
        (textOrEmpty(one.id) === orderId || !this.#answered.has(textOrEmpty(one.id))) &&
        one.kind === kind &&
        one.provider === provider &&
        (price === undefined || one.amount === price) &&
        jsonIntOr(one.created, 0) * 1000 > begun - clockToleranceMs,
    );
    return found && textOrEmpty(found.status);
  }
}

/** Without its notes the phone could order the same twice. */
function notNoted(): never {
  throw new ApiError(0, 'storage', '付款没有开始，请确认手机还有存储空间后重试。');
}

/** The end of a session is passed on as it is: the app then leads to its sign-in page. */
function resultUnknown(error: unknown): unknown {
  if (!(error instanceof ApiError) || error.isSessionEnded) return error;
  return new ApiError(0, 'payment_unknown', unknownResult);
}
