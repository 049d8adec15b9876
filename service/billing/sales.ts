import { randomBytes } from 'node:crypto';
import { badRequest, type Json, notFound, Refusal, type ServiceContext } from '../core/area.ts';
import { dropUsers, type HasLeft } from '../core/leavers.ts';
import { dropFrom } from '../core/lists.ts';
import { RecordBook, Records } from '../core/records.ts';
import { planOf, signingProvider, tierOf } from './catalogue.ts';
import { type Contract, catchUpWith, describeContract, isRefundable, isRunning, renews } from './contract.ts';
import { type Credits, creditsOf } from './credits.ts';
import { Members } from './members.ts';
import type { Order, SalesData } from './order.ts';

const openMinutes = 30;
/** The most unpaid orders that are kept for a user. */
const mostUnpaid = 200;
/** How late a provider may tell that somebody has paid. */
const lateMs = 5000;

export type Purchase = Pick<Order, 'kind' | 'item' | 'provider' | 'key' | 'amount'>;

export const orderClosed = () => new Refusal(409, 'order_state', '这笔订单已经关闭，请重新下单。');

/** Orders, and the contracts that bring further ones. What is paid counts at once for members and credits. */
export class Sales {
  readonly members: Members;
  readonly credits: Credits;
  readonly #orders: Records<'id', Order>;
  readonly #contracts: Record<string, Contract>;
  readonly #now: () => number;

  constructor(context: ServiceContext) {
    const data: SalesData = context.store.section('sales', () => ({
      lastId: 260000,
      orders: [],
      contracts: {},
    }));
    this.members = new Members(context);
    this.credits = creditsOf(context);
    this.#orders = new Records(new RecordBook(data, context.now), data.orders, 'id', '这笔订单不存在。');
    this.#contracts = data.contracts;
    this.#now = () => context.now().getTime();
  }

  ordersOf(userId: number): Order[] {
    return this.#orders.all.filter((one) => one.user_id === userId);
  }

  forget(hasLeft: HasLeft): void {
    dropFrom(this.#orders.all, ({ user_id }) => hasLeft(user_id));
    dropUsers(this.#contracts, hasLeft);
  }

  get(id: unknown): Order {
    return this.#orders.get(id);
  }

  orderOf(userId: number, id: unknown): Order {
    const order = this.get(id);
    if (order.user_id !== userId) throw notFound('这笔订单不存在。');
    return order;
  }

  contractOf(userId: number): Contract | undefined {
    return this.#contracts[userId];
  }

  /** The contract as the app reads it. */
  describeContractOf(userId: number): Json {
    const until = this.members.until(userId);
    const isPaidApart = this.ordersOf(userId).some(
      ({ item, status, stretch }) => status === 'PAID' && stretch?.end === until && !planOf(item)?.renews,
    );
    return describeContract(this.contractOf(userId), this.#now(), isPaidApart);
  }

  /** Whether a contract runs, beside which nobody buys a membership. */
  hasContract(userId: number): boolean {
    const contract = this.contractOf(userId);
    return contract !== undefined && isRunning(contract);
  }

  /** Whether a further month is charged without anybody buying it. */
  renews(userId: number): boolean {
    const contract = this.contractOf(userId);
    return contract !== undefined && renews(contract);
  }

  /**
   * One purchase, one order: the same key leads to the order that it has made. A new one closes those that still
   * stand open, so that of two pay pages only the newer can be paid.
   */
  place(userId: number, purchase: Purchase): Order {
    const known = this.ordersOf(userId).find(({ key }) => key === purchase.key);
    if (known) {
      const isSame = (['kind', 'item', 'provider'] as const).every((name) => known[name] === purchase[name]);
      if (!isSame) throw new Refusal(409, 'checkout_conflict', '这次付款的内容已经改变，请重新确认。');
      if (known.status !== 'PENDING' && known.status !== 'PAID') throw orderClosed();
      return known;
    }
    const open = this.ordersOf(userId).filter(({ status }) => status === 'PENDING');
    if (open.some(({ told_from }) => told_from !== undefined)) {
      throw new Refusal(409, 'payment_under_way', '上一笔付款正在确认，请稍候再试。');
    }
    if (purchase.kind !== 'AI_TOPUP' && this.hasContract(userId)) {
      throw new Refusal(409, 'auto_renew_running', '连续包月正在生效，不用再次购买。');
    }
    for (const order of open) order.status = 'CANCELLED';
    const unpaid = this.ordersOf(userId).filter(({ status }) => status !== 'PAID' && status !== 'REFUNDED');
    const surplus = new Set(unpaid.slice(0, -mostUnpaid));
    dropFrom(this.#orders.all, (order) => surplus.has(order));
    return this.#add(userId, purchase, this.#now());
  }

  #add(user_id: number, purchase: Purchase, at: number): Order {
    const pass = randomBytes(18).toString('base64url');
    const created = Math.floor(at / 1000);
    return this.#orders.add({ ...purchase, user_id, pass, created, status: 'PENDING', refunded: 0 });
  }

  /** The buyer has paid. With `late` the provider tells so only after a while. */
  pay(order: Order, { late = false } = {}): void {
    if (order.status !== 'PENDING') throw orderClosed();
    if (late) order.told_from ??= this.#now() + lateMs;
    else this.#settle(order, this.#now());
  }

  /** What was paid can't be closed any more. */
  close(order: Order, status: 'FAILED' | 'CANCELLED' | 'EXPIRED'): void {
    if (order.status !== 'PENDING' || order.told_from !== undefined) throw orderClosed();
    order.status = status;
  }

  #settle(order: Order, at: number): void {
    const { user_id, item } = order;
    order.status = 'PAID';
    const plan = planOf(item);
    if (order.kind === 'AI_TOPUP') this.credits.topUp(user_id, tierOf(Number(item))?.credits ?? 0);
    if (order.kind === 'AI_TOPUP' || !plan) return;
    const extended = (this.members.until(user_id) ?? 0) > at;
    const stretch = this.members.extend(user_id, plan.days, at);
    order.stretch = { ...stretch, extended };
    const paid = { order: order.id, paid: at, period_end: stretch.end };
    if (order.kind === 'VIP_RENEWAL') Object.assign(this.#contracts[user_id]!, paid);
    else if (plan.renews) {
      const state = order.provider === signingProvider ? 'ACTIVE' : 'UNSIGNED';
      this.#contracts[user_id] = { ...paid, plan: plan.id, amount: order.amount, state };
    } else if (this.contractOf(user_id)?.state === 'UNSIGNED') delete this.#contracts[user_id];
  }

  /** The money goes back, and with it what it has bought. */
  refund(order: Order): void {
    if (order.status !== 'PAID') throw new Refusal(409, 'order_state', '这笔订单不能退款。');
    if (order.stretch) this.members.shorten(order.user_id, order.stretch);
    else this.credits.takeBack(order.user_id, tierOf(Number(order.item))?.credits ?? 0);
    Object.assign(order, { status: 'REFUNDED', refunded: order.amount });
  }

  /** No further month is charged, but for one whose charge is under way. Asked again, it changes nothing. */
  cancelRenewal(userId: number): void {
    const contract = this.contractOf(userId);
    if (!contract || contract.state === 'UNSIGNED') throw badRequest('没有开通自动续费。', 'no_contract');
    if (contract.state === 'ACTIVE') Object.assign(contract, { state: 'CANCELLED', cancelled: this.#now() });
  }

  refundRenewal(userId: number): void {
    const contract = this.contractOf(userId);
    if (!contract || !isRefundable(contract, this.#now())) {
      throw new Refusal(409, 'not_refundable', '这一期不能退款，或者已经退款。');
    }
    this.refund(this.get(contract.order));
    Object.assign(contract, { state: 'ENDED', reason: '已退款' });
  }

  /**
   * Applies what has happened through time alone: payments reported late, orders that expired, and renewals.
   */
  catchUp(): void {
    const now = this.#now();
    for (const order of this.#orders.all) {
      if (order.status !== 'PENDING') continue;
      if (order.told_from !== undefined) {
        if (order.told_from <= now) this.#settle(order, order.told_from);
      } else if (order.created * 1000 + openMinutes * 60_000 <= now) order.status = 'EXPIRED';
    }
    for (const [userId, contract] of Object.entries(this.#contracts)) {
      catchUpWith(contract, now, (at) => {
        const { plan: item, amount } = contract;
        const key = `renewal-${contract.period_end}`;
        const provider = signingProvider;
        this.#settle(this.#add(Number(userId), { kind: 'VIP_RENEWAL', item, provider, amount, key }, at), at);
      });
    }
  }
}
