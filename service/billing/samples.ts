/*
 * Fills the store with purchases and uses of credits spread over the past months. Each step builds
 * a new `Sales` on the same store with its clock set back, and catches up before it acts, so the
 * samples pass through the ordinary rules for orders and contracts. The steps of one account have
 * to run from the oldest to the newest, since each builds on what the earlier ones have left.
 */
import type { ServiceContext } from '../core/area.ts';
import { planOf, signingProvider } from './catalogue.ts';
import { Sales } from './sales.ts';

const day = 24 * 60 * 60_000;

const demo = 1001;
const member = 1010;
const formerMember = 1011;
const spent = 1012;
const endingMember = 1014;
const renewing = 1015;
const oldPrice = 1016;
const charging = 1017;

/** Creators whose cards have looks for members. */
const creators = [1102, 1103, 1104, 1105];

/** What the sample accounts have bought and used, each thing done at its own time. */
export function fillSampleSales(context: ServiceContext): void {
  const now = context.now().getTime();
  const at = (daysAgo: number) => {
    const sales = new Sales({ ...context, now: () => new Date(now - daysAgo * day) });
    sales.catchUp();
    return sales;
  };
  const buy = (userId: number, daysAgo: number, item: string | number, provider = 'alipay') => {
    const isPlan = typeof item === 'string';
    const kind = isPlan ? 'VIP_PURCHASE' : 'AI_TOPUP';
    const amount = isPlan ? (planOf(item)?.minor ?? 0) : item;
    const sales = at(daysAgo);
    // Keys are compared within one user's orders, so the creators can share `sample-65`, but a
    // second purchase by the same user at the same `daysAgo` would meet the first order instead of
    // making one.
    const key = `sample-${daysAgo}`;
    const order = sales.place(userId, { kind, item: String(item), provider, amount, key });
    return { sales, order, pay: () => sales.pay(order) };
  };
  const use = (userId: number, daysAgo: number, task: string, used: number) => {
    const { credits } = at(daysAgo);
    credits.settle(credits.hold(userId, task, `sample-${daysAgo}`), used);
  };

  buy(demo, 40, 1990).pay();
  use(demo, 33, 'pose_analysis', 6);
  use(demo, 12, 'publish_caption', 9);

  // Enough movements of credits for three pages, and orders that are all older than three months.
  buy(member, 165, 'year').pay();
  buy(member, 95, 4800).pay();
  for (let daysAgo = 88; daysAgo > 0; daysAgo -= 4)
    use(member, daysAgo, 'publish_caption', 7 + (daysAgo % 5));

  buy(formerMember, 60, 600).pay();
  buy(formerMember, 42, 'month').pay();
  use(formerMember, 20, 'shoot_plan_polish', 4);

  buy(spent, 15, 600).pay();
  for (let daysAgo = 13; daysAgo > 8; daysAgo--) use(spent, daysAgo, 'publish_caption', 12);
  const regretted = buy(spent, 5, 4800);
  regretted.pay();
  regretted.sales.refund(regretted.order);
  // Stays unpaid. The purchase a day later catches up first, finds this order past its 30 minutes
  // and turns it to `EXPIRED`.
  buy(spent, 3, 'month');
  const failed = buy(spent, 2, 'quarter');
  failed.sales.close(failed.order, 'FAILED');

  for (const creator of creators) buy(creator, 65, 'year').pay();
  buy(endingMember, 25, 'month').pay();
  buy(renewing, 32, 'month_auto', signingProvider).pay();
  buy(charging, 29.1, 'month_auto', signingProvider).pay();
  const signedEarlier = buy(oldPrice, 20, 'month_auto', signingProvider);
  // Has to come before `pay`, which copies the order's amount into the contract, where renewals
  // find it.
  Object.assign(signedEarlier.order, { amount: 1990 });
  signedEarlier.pay();
}
