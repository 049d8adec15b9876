import { formatCentsAsYuan } from '../../src/values/money.ts';

// What is sold, and what the records call it. Prices are in fen.

export interface Plan {
  readonly id: string;
  readonly name: string;
  readonly minor: number;
  readonly unit: string;
  readonly days: number;
  /** Buying it also signs a contract that charges each further month automatically. */
  readonly renews?: boolean;
  readonly rules: readonly string[];
}

const oncePaid = '到期后不会自动扣费';
const prolongs = '已是会员时，时长从现有到期日顺延';

export const plans: readonly Plan[] = [
  {
    id: 'month_auto',
    name: '连续包月',
    minor: 2500,
    unit: '/ 月',
    days: 30,
    renews: true,
    rules: ['到期前一天自动扣费，可以随时取消', '自动续费只在用微信支付时开通，其他方式为单次 30 天'],
  },
  { id: 'month', name: '一个月', minor: 3000, unit: '/ 30 天', days: 30, rules: [oncePaid, prolongs] },
  { id: 'quarter', name: '三个月', minor: 7900, unit: '/ 90 天', days: 90, rules: [oncePaid, prolongs] },
  { id: 'year', name: '一年', minor: 26800, unit: '/ 365 天', days: 365, rules: [oncePaid, prolongs] },
];

export interface Tier {
  readonly minor: number;
  readonly credits: number;
}

export const tiers: readonly Tier[] = [
  { minor: 600, credits: 60 },
  { minor: 1990, credits: 200 },
  { minor: 4800, credits: 500 },
  { minor: 9800, credits: 1100 },
];

/** The one provider that offers contracts for automatic payments. */
export const signingProvider = 'wechat';
/** Its orders are paid by choosing a result in the app. */
export const testProvider = 'simulator';

export const methods = [
  { provider: signingProvider, label: '微信支付', note: '在付款页完成', mark: '微', usable: true },
  { provider: 'alipay', label: '支付宝', note: '在付款页完成', mark: '支', usable: true },
  { provider: 'unionpay', label: '云闪付', note: '暂时不能使用', mark: '云', usable: false },
  { provider: testProvider, label: '模拟支付', note: '自己选择付款结果，用来试用', mark: '测', usable: true },
];

/** The version of the rules that every buyer agrees to. */
export const termsVersion = '2026.10';
export const termsPath = '/user-agreement/membership';

export const labels = {
  kinds: {
    VIP_PURCHASE: '高级会员',
    VIP_RENEWAL: '高级会员自动续费',
    AI_TOPUP: '积分充值',
    AI_HOLD: 'AI 任务冻结',
    AI_SETTLE: 'AI 任务结算',
    AI_RELEASE: 'AI 任务退回',
    AI_REFUND: '积分退款',
  },
  states: {
    PENDING: '待支付',
    PAID: '已支付',
    CANCELLED: '已取消',
    EXPIRED: '已超时',
    REFUNDED: '已退款',
    RUNNING: '进行中',
    SUCCEEDED: '已完成',
    FAILED: '未成功',
  },
  tones: {
    PENDING: 'warn',
    PAID: 'ok',
    CANCELLED: 'mute',
    EXPIRED: 'mute',
    REFUNDED: 'mute',
    RUNNING: 'warn',
    SUCCEEDED: 'ok',
    FAILED: 'bad',
  },
  providers: Object.fromEntries(methods.map(({ provider, label }) => [provider, label])),
} as const;

/** As it stands on a price tag, and on the button that charges it. */
export const priceText = (minor: number): string => `¥${formatCentsAsYuan(minor)}`;

export const planOf = (id: string): Plan | undefined => plans.find((plan) => plan.id === id);
export const tierOf = (minor: number): Tier | undefined => tiers.find((tier) => tier.minor === minor);
