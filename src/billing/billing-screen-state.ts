import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../app-scope.ts';
import { News } from '../state/news.ts';
import { ScreenState } from '../state/screen-state.ts';
import type { Billing } from './billing-of.ts';
import type { BillingOverview } from './overview.ts';
import type { Offer } from './payment/payment-service.ts';
import { describeOffer } from './plans/membership-offer.ts';

export type BillingTab = 'account' | 'vip' | 'topup' | 'history';

export const billingTabs = new Map<BillingTab, string>([
  ['account', '总览'],
  ['vip', '高级会员'],
  ['topup', '积分充值'],
  ['history', '交易记录'],
]);

const tabPaths: Readonly<Record<string, BillingTab>> = {
  '/billing': 'account',
  '/billing/account': 'account',
  '/billing/membership': 'account',
  '/billing/vip': 'vip',
  '/billing/topup': 'topup',
  '/billing/history': 'history',
};

export const billingTabForPath = (path: string): BillingTab | undefined =>
  Object.hasOwn(tabPaths, path) ? tabPaths[path] : undefined;

interface Start {
  readonly tab?: BillingTab;
  readonly opensCheckout?: boolean;
}

/** What is chosen on one screen. The loaded data and the payments are shared by all billing screens. */
export class BillingScreenState extends ScreenState {
  readonly billing: Billing;
  readonly #tab: Signal<BillingTab>;
  readonly tab: ReadonlySignal<BillingTab>;
  readonly #wantsCheckout: Signal<boolean>;
  /** The membership as the user last saw it: before the checkout opened, which doesn't show it. */
  #seenStanding: string | undefined;
  readonly #planId = signal<string | undefined>(undefined);
  readonly planId: ReadonlySignal<string | undefined> = this.#planId;
  readonly #tier = signal<number | undefined>(undefined);
  readonly tier: ReadonlySignal<number | undefined> = this.#tier;
  readonly #provider = signal<string | undefined>(undefined);
  readonly provider: ReadonlySignal<string | undefined> = this.#provider;
  /** Tells a list that loads by itself on a tab to load again. */
  readonly refreshed = new News();
  readonly #agreedTerms = signal<string | undefined>(undefined);
  /** The user agrees to one version of the rules. When a later overview brings another, the tick goes. */
  readonly agreed = computed(() => {
    const terms = this.billing.documents.reply.value?.pay.terms_version;
    return terms !== undefined && this.#agreedTerms.value === terms;
  });
  /** What the user may buy or end; `undefined` before the overview has loaded. */
  readonly offer = computed(() => {
    const { contract, reply } = this.billing.documents;
    return reply.value && describeOffer(reply.value, contract.value);
  });
  /** With an active contract the comparison of plans shows instead, even after a link to the checkout. */
  readonly isCheckoutOpen = computed(() => this.#wantsCheckout.value && this.offer.value?.mayBuy !== false);

  /** Whether the page has a button to pay: messages then show beside it. */
  readonly isAtPayment = computed(() => {
    const { reply, wasContractAsked } = this.billing.documents;
    if (!reply.value) return false;
    const isCheckout = this.isCheckoutOpen.value && wasContractAsked.value;
    return this.tab.value === 'topup' || (this.tab.value === 'vip' && isCheckout);
  });

  constructor(billing: Billing, { tab = 'account', opensCheckout = false }: Start = {}) {
    super();
    this.billing = billing;
    this.#tab = signal(tab);
    this.tab = this.#tab;
    this.#wantsCheckout = signal(opensCheckout);
    this.register(billing.documents.reply.subscribe((overview) => overview && this.#keepChoices(overview)));
    this.register(
      billing.payments.ended.listen((result) => {
        if (result === 'paid') this.#showRecords();
        // The comparison tells until when the membership lasts.
        if (result === 'changed') this.openCheckout(false);
      }),
    );
    // The message was about this screen: the next one begins without it.
    this.register(() => billing.message.show(''));
  }

  /** Replaces choices that are no longer offered by the first one that is. */
  #keepChoices({ pay, topup, vipCheckout }: BillingOverview): void {
    this.#seenStanding ??= this.billing.documents.standing;
    const keep = <T>(choice: Signal<T | undefined>, offered: readonly T[]) => {
      if (!offered.some((one) => one === choice.peek())) choice.value = offered[0];
    };
    const usable = pay.methods.filter((method) => method.usable);
    batch(() => {
      keep(
        this.#planId,
        vipCheckout.plans.map(({ id }) => id),
      );
      keep(
        this.#tier,
        topup.tiers.map(({ minor }) => minor),
      );
      keep(
        this.#provider,
        usable.map(({ provider }) => provider),
      );
    });
  }

  #showRecords(): void {
    batch(() => {
      this.#tab.value = 'history';
      this.#wantsCheckout.value = false;
    });
  }

  async load(): Promise<void> {
    const { documents, payments } = this.billing;
    await Promise.all([documents.load(), payments.checkEarlier()]);
  }

  /** The user pulls at the page. */
  async refresh(): Promise<void> {
    this.refreshed.tell();
    await this.load();
  }

  selectTab(tab: BillingTab): void {
    batch(() => {
      this.#tab.value = tab;
      this.#wantsCheckout.value = false;
      this.billing.message.show('');
    });
  }

  /** A link within the pages about money: one of their tabs, or somewhere else in the app. */
  openLink(path: string, openRoute: AppScope['openRoute']): void {
    const tab = billingTabForPath(path);
    if (tab) this.selectTab(tab);
    else if (path) openRoute(path);
  }

  openCheckout(isOpen: boolean): void {
    if (isOpen) {
      this.#seenStanding = this.billing.documents.standing;
      // A user who goes on to the checkout has read the message.
      this.billing.message.show('');
    }
    this.#wantsCheckout.value = isOpen;
  }

  choosePlan(id: string): void {
    this.#planId.value = id;
  }

  chooseTier(minor: number): void {
    this.#tier.value = minor;
  }

  chooseProvider(provider: string): void {
    this.#provider.value = provider;
  }

  setAgreed(isAgreed: boolean): void {
    const terms = this.billing.documents.reply.peek()?.pay.terms_version;
    this.#agreedTerms.value = isAgreed ? terms : undefined;
  }

  readonly chosenPlan = computed(() =>
    this.billing.documents.reply.value?.vipCheckout.plans.find(({ id }) => id === this.#planId.value),
  );
  readonly chosenTier = computed(() =>
    this.billing.documents.reply.value?.topup.tiers.find(({ minor }) => minor === this.#tier.value),
  );

  async buyPlan(): Promise<void> {
    const plan = this.chosenPlan.peek();
    const kind = this.billing.documents.reply.peek()?.vipCheckout.kind;
    if (plan && kind !== undefined) await this.#pay({ kind, plan: plan.id }, plan.label, plan.minor);
  }

  async buyCredits(): Promise<void> {
    const tier = this.chosenTier.peek();
    if (tier) await this.#pay({ kind: 'AI_TOPUP', tier: tier.minor }, tier.label, tier.minor);
  }

  async #pay(
    item: Pick<Offer['purchase'], 'kind' | 'plan' | 'tier'>,
    label: string,
    price: number | undefined,
  ): Promise<void> {
    const { message, payments } = this.billing;
    const provider = this.#provider.peek();
    const terms = this.#agreedTerms.peek();
    const standing = this.#seenStanding;
    if (!this.agreed.peek() || terms === undefined) {
      message.show('请先阅读并勾选同意《高级会员与积分服务规则》', { isError: true });
    } else if (!provider) message.show('请选择支付方式。', { isError: true });
    else await payments.startCheckout({ purchase: { ...item, provider, terms }, label, price, standing });
  }
}
