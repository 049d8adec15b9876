/*
 * Turns a request to buy into an order and tells the app how payment goes on. `create` checks the
 * body first, then holds a mark for the user and key while `Sales` places the order. The reply
 * names the simulator for a test order and otherwise gives the address of the pay page. `simulate`
 * comes later, on an order that already exists, and settles it with no pay page.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { serviceAddress } from '../core/address.ts';
import { badRequest, type Call, type Json, Refusal, type ServiceContext } from '../core/area.ts';
import { slownessOf } from '../core/faults.ts';
import { textOf } from '../core/values.ts';
import { methods, planOf, termsVersion, testProvider, tierOf } from './catalogue.ts';
import type { Order } from './order.ts';
import { orderClosed, type Purchase, type Sales } from './sales.ts';

/** What an order asks for. What is not sold, or was not agreed to, is refused. */
function readPurchase({ kind, plan, tier, provider, idempotency, terms, agreed }: Json): Purchase {
  if (agreed !== true) throw badRequest('请先阅读并同意服务规则。');
  if (terms !== termsVersion) throw badRequest('服务规则已经更新，请刷新后重新阅读。', 'terms_changed');
  const method = methods.find((one) => one.provider === provider && one.usable);
  if (!method) throw badRequest('这个支付方式暂时不能使用，请换一种。');
  const key = textOf(idempotency);
  // Word characters and hyphens only, 8 to 64 of them, so "app-0001" is just long enough. With no
  // space allowed here, the space in the mark of `create` keeps user and key apart.
  if (!/^[\w-]{8,64}$/.test(key)) throw badRequest('这次付款缺少编号，请重试。');
  const common = { key, provider: method.provider };
  const boughtPlan = kind === 'VIP_PURCHASE' && planOf(textOf(plan));
  // The amount is read from the catalogue; a price in the body is ignored.
  if (boughtPlan) return { ...common, kind, item: boughtPlan.id, amount: boughtPlan.minor };
  const boughtTier = kind === 'AI_TOPUP' && tierOf(Number(tier));
  if (boughtTier) return { ...common, kind, item: String(boughtTier.minor), amount: boughtTier.minor };
  throw badRequest('没有这个商品，请刷新后重新选择。');
}

/** Where the buyer pays; whoever has the address may. */
const payAddress = ({ id, pass }: Order) => `${serviceAddress}/billing/pay/${id}?pass=${pass}`;

/** Takes orders, one at a time for each purchase. */
export class OrderDesk {
  readonly #sales: Sales;
  readonly #context: ServiceContext;
  /** Purchases whose order is being made. */
  readonly #making = new Set<string>();

  constructor(sales: Sales, context: ServiceContext) {
    this.#sales = sales;
    this.#context = context;
  }

  async create({ userId, body, path }: Call): Promise<Json> {
    const purchase = readPurchase(body);
    const mark = `${userId} ${purchase.key}`;
    // No `await` stands between this check and `add`, so two requests for one purchase cannot both
    // get through.
    if (this.#making.has(mark)) throw new Refusal(409, 'checkout_conflict', '订单正在处理，请稍候再试。');
    this.#making.add(mark);
    try {
      await wait(slownessOf(this.#context.faults, path));
      const order = this.#sales.place(userId, purchase);
      const { id, amount, status, provider } = order;
      const isTest = provider === testProvider;
      return {
        order: { id: String(id), amount, status },
        pay: isTest ? { type: 'simulator' } : { type: 'redirect', url: payAddress(order) },
      };
    } finally {
      // Runs also when `place` throws; otherwise that key would be answered with 409 for as long
      // as this desk lives.
      this.#making.delete(mark);
    }
  }

  /** Ends a test order with the result that the user has chosen. */
  simulate({ userId, params, body: { state } }: Call): Json {
    const order = this.#sales.orderOf(userId, params.id);
    if (order.provider !== testProvider) throw badRequest('只有模拟支付可以选择付款结果。');
    if (state === 'PAID') this.#sales.pay(order);
    else if (state === 'FAILED' || state === 'CANCELLED' || state === 'EXPIRED')
      this.#sales.close(order, state);
    else throw orderClosed();
    return { status: order.status };
  }
}
