/*
 * Gathers what the app shows about membership, credits, quotas and prices into one reply.
 * `describeBilling` puts it together: the user's standing comes from `Sales` and its `Members`,
 * the use of queues from `QueueBook`, and the prices from the catalogue. A limit of zero turns
 * into a text or a link to the membership page on the way, so the app need not judge limits
 * itself. The code only reads and formats. The caller's `now` should agree with the clock that
 * `Members` reads, or `is_vip` and the days left could contradict each other.
 */
import { serviceAddress } from '../core/address.ts';
import type { Json } from '../core/area.ts';
import type { QueueBook } from '../queues/queue-book.ts';
import { labels, methods, plans, priceText, termsPath, termsVersion, tiers } from './catalogue.ts';
import { dayText } from './day-text.ts';
import { type Limits, libraryGraceDays, limits } from './members.ts';
import { planText } from './order.ts';
import type { Sales } from './sales.ts';

const day = 24 * 60 * 60_000;
/** This many days before the end, members are asked to renew. */
export const renewalDays = 7;

/**
 * Zero and the empty string both mean that the feature is not included. `more` is dropped in that
 * case, so a missing feature is not marked as a gain even in the members' column.
 */
const feature = (label: string, value: string | number, more: boolean) => {
  const no = value === 0 || value === '';
  return { label, value: no ? '不包含' : String(value), no, more: more && !no };
};

/**
 * `&&` hands a limit of 0 on as it is, which `feature` shows as not included: free users get that
 * for shared group queues instead of "0 个，每个 0 人". The longest link life is the maximum of the
 * list, 7 days for free users and 30 for members.
 */
const featuresOf = (own: Limits, isMember: boolean) => [
  feature('例图队列', `${own.queues} 个`, isMember),
  feature('每个队列', `${own.queuePictures} 张`, isMember),
  feature('双人共享队列', `${own.pairQueues} 个`, isMember),
  feature('多人共享队列', own.groupQueues && `${own.groupQueues} 个，每个 ${own.groupPeople} 人`, isMember),
  feature('私人图库', own.libraryGb && `${own.libraryGb} GB`, isMember),
  feature('打印策划单', own.canPrint ? '可以打印' : '', isMember),
  feature('策划单分享链接', `最长 ${Math.max(...own.shareDays)} 天`, isMember),
];

/** What is used stands in the text: clients count by themselves where a quota names `used_from`. */
const quotasOf = (own: Limits, used: ReturnType<QueueBook['countOf']>): Json[] => {
  const queues = { path: '/mini-apps/reference-queues', link: '管理队列', color: '#7349D8' };
  const upgrade = { path: '/billing/vip', link: '了解会员', note: '高级会员可用' };
  const of = (count: number, limit: number) => `${count} / ${limit} 个`;
  // This is spread after the default value "—" below. With group queues allowed, its own count
  // replaces the dash; `upgrade` has no `value`, so the dash stays. The colour follows the spread
  // there, or the one in `queues` would win.
  const group = own.groupQueues > 0 ? { ...queues, value: of(used.groups, own.groupQueues) } : upgrade;
  const library = own.libraryGb > 0 ? { path: '/library', link: '打开图库' } : upgrade;
  return [
    { key: 'shoot', title: '例图队列', ...queues, value: of(used.own, own.queues) },
    {
      ...{ key: 'collab', title: '双人共享队列' },
      ...{ ...queues, value: of(used.pairs, own.pairQueues), color: '#2E4FB8' },
    },
    { key: 'multi', title: '多人共享队列', value: '—', ...group, color: '#2F9E77' },
    {
      ...{ key: 'library', title: '私人图库', value: own.libraryGb ? `${own.libraryGb} GB` : '—' },
      ...{ ...library, color: '#D56BA0' },
    },
  ];
};

/** How a membership stands, or how it has come to its end and when the private library goes. */
function standingOf(sales: Sales, userId: number, now: number): string {
  // Undefined means that there never was a membership. An ended one still has its time here, and
  // the deletion date further down is reckoned from it.
  const until = sales.members.until(userId);
  const kept = `私人图库保留 ${libraryGraceDays} 天`;
  if (until === undefined) return `开通后马上生效；到期后内容保留，${kept}`;
  const { cancelled_text, termination_text } = sales.describeContractOf(userId);
  // A cancellation text goes before a termination text; without either, the empty string counts as
  // no reason.
  const reason = String(cancelled_text || termination_text || '');
  if (sales.members.isMember(userId)) return reason ? `${reason}；到期后${kept}` : '会员权益正在生效';
  // Counted from the end of the membership, not from today: one that ended on 5 March gives 4
  // April. The line below says "将" before that moment and "已" from it on.
  const purgeAt = until + libraryGraceDays * day;
  const library = `私人图库${purgeAt > now ? '将' : '已'}于${dayText(purgeAt, now)}删除`;
  // `filter(Boolean)` takes out an empty reason, which would otherwise leave two commas in a row.
  return [`${dayText(until, now)}到期`, reason, library].filter(Boolean).join('，');
}

function membershipOf(sales: Sales, userId: number, now: number): Json {
  const { members } = sales;
  const until = members.until(userId);
  const isMember = members.isMember(userId);
  // These two can differ: a contract at a former price still exists but charges no further month.
  // `renews` decides whether to remind, `hasContract` which button and advice are shown.
  const renews = sales.renews(userId);
  const hasContract = sales.hasContract(userId);
  // Rounded up, so a last hour still counts as 1 day and a running membership does not show 0.
  const left = isMember ? Math.ceil(((until ?? 0) - now) / day) : 0;
  // A refunded order keeps its `stretch` but has another status, so it does not give the plan its
  // name.
  const last = sales.ordersOf(userId).findLast(({ status, stretch }) => status === 'PAID' && stretch);
  // With exactly 7 days left the reminder appears, with 8 it does not. Who is renewed
  // automatically gets none.
  const isEnding = isMember && !renews && left <= renewalDays;
  const own = members.limitsOf(userId);
  // A contract that charges no further month is one at a former price.
  const howToStay = hasContract
    ? '价格已调整，不会再自动扣费。想继续，请先取消自动续费，再按新价格开通。'
    : '现在续费，时长会顺延。';
  return {
    is_vip: isMember,
    title: isMember ? '高级会员' : until === undefined ? '免费会员' : '会员已到期',
    subtitle: standingOf(sales, userId, now),
    benefits: [
      `${own.queues} 个例图队列`,
      `每个队列 ${own.queuePictures} 张例图`,
      ...(own.libraryGb > 0 ? [`${own.libraryGb} GB 私人图库`, '打印策划单'] : ['公开作品不限量']),
    ],
    plan_label: isMember && last ? planText(last) : '',
    expires: until === undefined ? null : Math.floor(until / 1000),
    remaining_days: left,
    renewal_due: isEnding,
    renewal_due_text: isEnding ? `会员还有 ${left} 天到期，${howToStay}` : '',
    action: hasContract ? '管理会员' : isMember ? '续费会员' : '开通会员',
    action_note: isMember ? '' : `${priceText(plans[0]?.minor ?? 0)} / 月起`,
    auto_renew: hasContract,
    auto_renew_text: hasContract
      ? `你开通了连续包月，${renews ? '到期会自动续费' : '价格已调整，到期后不再扣费'}。`
      : '',
  };
}

/** Everything that the app's pages about membership and credits show, prices included. */
export function describeBilling(sales: Sales, queues: QueueBook, userId: number, now: number): Json {
  // Quotas follow the limits that this user has now, while the comparison takes both sets from
  // `limits` for everybody. Only its button texts depend on the user.
  const { credits } = sales;
  return {
    notice: '本地服务：付款页由这台设备模拟，不会真的扣款。',
    membership: membershipOf(sales, userId, now),
    credits: {
      available: credits.available(userId),
      frozen: credits.frozen(userId),
      uses: ['AI 动作分析、AI 润色和 AI 配文', '只按实际用量扣除，未完成会退回'],
    },
    quotas: quotasOf(sales.members.limitsOf(userId), queues.countOf(userId)),
    links: [
      { key: 'rules', label: '服务规则', url: termsPath },
      { key: 'help', label: '帮助与客服', url: `${serviceAddress}/about` },
    ],
    footer: { text: '额度按账号所在地区计算', link: '地区设置', path: '/settings#regions' },
    contact: { text: '付款或退款遇到问题，可以在“帮助与客服”里联系我们。' },
    web: { auto_renew: '/billing/auto-renew' },
    compare: {
      free: {
        ...{ title: '免费会员', price: '¥0', unit: '', button: '免费使用', renew_button: '' },
        rows: featuresOf(limits.free, false),
      },
      vip: {
        ...{ title: '高级会员', price: priceText(plans[0]?.minor ?? 0), unit: '/ 月起' },
        ...(sales.members.isMember(userId)
          ? { button: '当前方案', renew_button: '续费会员' }
          : { button: '开通会员', renew_button: '' }),
        rows: featuresOf(limits.member, true),
      },
    },
    topup: {
      open: true,
      tiers: tiers.map(({ minor, credits: amount }) => ({
        ...{ minor, credits: amount, credits_text: String(amount), label: `${amount} 积分` },
        ...{ price: priceText(minor), amount: priceText(minor) },
      })),
      rules: ['付款后马上到账，长期有效', '积分只能在 Tavlo 里使用，不能提现或转让'],
      use_title: '积分怎么用',
      use_text: '使用 AI 功能前会先显示最多扣多少积分，完成后按实际用量结算。',
    },
    vip_checkout: {
      open: true,
      title: '开通高级会员',
      kind: 'VIP_PURCHASE',
      plans: plans.map(({ id, name, minor, unit, rules }) => ({
        ...{ id, name, unit, minor, rules, label: `高级会员 · ${name}` },
        ...{ price: priceText(minor), amount: priceText(minor) },
      })),
    },
    pay: {
      methods,
      h5_notice: '付款会在新页面打开，完成后请回到 App。',
      terms_version: termsVersion,
      agree_text: '我已阅读并同意《高级会员与积分服务规则》',
      agree_url: termsPath,
      closed_text: '暂未开放购买',
      none_text: '现在没有可用的支付方式，请稍后再试。',
    },
    labels,
  };
}
