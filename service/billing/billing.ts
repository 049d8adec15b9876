/*
 * Sets up the billing area and binds its routes to the objects that do the work. Sample sales are
 * filled in first, then `Sales` opens the books, and tasks left over from an earlier run are given
 * back before any route can be called. Handlers mainly pass on the user and the parameters of the
 * call; the rules lie in the classes and functions behind them. Both ways of ending a renewal
 * share one wrapper, which asks for confirmation.
 */
import { type Call, type CreateArea, get, post, Refusal } from '../core/area.ts';
import { QueueBook } from '../queues/queue-book.ts';
import { describeAccount } from './account.ts';
import { orderRecord } from './order.ts';
import { OrderDesk } from './orders.ts';
import { describeBilling } from './overview.ts';
import { pageOf } from './records.ts';
import { Sales } from './sales.ts';
import { fillSampleSales } from './samples.ts';

/** Membership and credits: what they are, what they cost, and who has paid for them. */
export const createBilling: CreateArea = (context) => {
  context.store.section('sample_sales', () => {
    fillSampleSales(context);
    return { filled: true };
  });
  const sales = new Sales(context);
  const { members, credits } = sales;
  const queues = new QueueBook(context);
  // Only right at the start, when no request is at work on a task. Later it would fail tasks that
  // still run, and `settle` would then charge nothing for them.
  credits.giveBackLost();
  const desk = new OrderDesk(sales, context);
  // A function, so that each request reads the clock anew.
  const now = () => context.now().getTime();
  const taskOf = (query: URLSearchParams) => query.get('task') ?? '';

  const endRenewal = (end: (userId: number) => void) => (call: Call) => {
    // Compared strictly: the string 'true' or a missing field is refused before anything changes.
    if (call.body.confirmed !== true) throw new Refusal(400, 'not_confirmed', '请先确认。');
    end(call.userId);
    return sales.describeContractOf(call.userId);
  };

  return {
    switches: { native_billing: true },
    catchUp: () => sales.catchUp(),
    forget: (hasLeft) => {
      for (const kept of [members, credits, sales]) kept.forget(hasLeft);
    },
    routes: [
      get('/api/billing/account', ({ userId, query }) =>
        describeAccount(members, userId, now(), query, sales.renews(userId)),
      ),
      get('/api/app/v1/billing/overview', ({ userId }) => describeBilling(sales, queues, userId, now())),

      post('/api/app/v1/billing/orders', (call) => desk.create(call)),
      post('/api/billing/orders/:id/sync', ({ userId, params }) => ({
        status: sales.orderOf(userId, params.id).status,
      })),
      post('/api/billing/orders/:id/simulate', (call) => desk.simulate(call)),

      get('/api/billing/auto-renew', ({ userId }) => sales.describeContractOf(userId)),
      post(
        '/api/billing/auto-renew/cancel',
        endRenewal((userId) => sales.cancelRenewal(userId)),
      ),
      post(
        '/api/billing/auto-renew/refund',
        endRenewal((userId) => sales.refundRenewal(userId)),
      ),

      get('/api/billing/ai/estimate', ({ userId, query }) => credits.estimate(userId, taskOf(query))),
      get('/api/app/v1/billing/ai/estimate', ({ userId, query }) => {
        const { maximum, available } = credits.estimate(userId, taskOf(query));
        // An exact match is enough, as in `hold`: with 8 available and a maximum of 8 `short` is
        // false, with 7 it is true.
        return {
          sentence: `每次最多扣 ${maximum} 积分，按实际用量结算；当前可用 ${available} 积分。`,
          short: available < maximum,
          topup_path: '/billing/topup',
        };
      }),

      get('/api/billing/records/orders', ({ userId, query }) =>
        pageOf(sales.ordersOf(userId).map(orderRecord), query),
      ),
      get('/api/billing/records/ledger', ({ userId, query }) => pageOf(credits.ledgerOf(userId), query)),
      get('/api/billing/records/tasks', ({ userId, query }) => pageOf(credits.tasksOf(userId), query)),
    ],
  };
};
