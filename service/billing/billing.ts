import { type CreateArea, get } from '../core/area.ts';
import { describeAccount } from './account.ts';
import { creditsOf } from './credits.ts';
import { Members } from './members.ts';
import { pageOf } from './records.ts';

/** Membership and credits. Nothing can be bought yet. */
export const createBilling: CreateArea = (context) => {
  const members = new Members(context);
  const credits = creditsOf(context);
  credits.giveBackLost();
  const taskOf = (query: URLSearchParams) => query.get('task') ?? '';

  return {
    routes: [
      get('/api/billing/account', ({ userId, query }) =>
        describeAccount(members, userId, context.now().getTime(), query),
      ),

      get('/api/billing/ai/estimate', ({ userId, query }) => credits.estimate(userId, taskOf(query))),

      get('/api/app/v1/billing/ai/estimate', ({ userId, query }) => {
        const { maximum, available } = credits.estimate(userId, taskOf(query));
        return {
          sentence: `每次最多扣 ${maximum} 积分，按实际用量结算；当前可用 ${available} 积分。`,
          short: available < maximum,
          topup_path: '/billing/topup',
        };
      }),

      get('/api/billing/records/ledger', ({ userId, query }) => pageOf(credits.ledgerOf(userId), query)),
      get('/api/billing/records/tasks', ({ userId, query }) => pageOf(credits.tasksOf(userId), query)),
    ],
  };
};
