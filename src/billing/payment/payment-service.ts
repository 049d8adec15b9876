import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { parseUrl } from '../../platform/parse-url.ts';
import { News } from '../../state/news.ts';
import { ScreenState } from '../../state/screen-state.ts';
import type { BillingApi, Purchase } from '../billing-api.ts';
import type { BillingDocuments } from '../billing-documents.ts';
import type { BillingMessage } from '../billing-message.ts';
import { labelOf } from '../overview.ts';
import { type BegunOrder, BegunOrders } from './begun-orders.ts';
import { OrderDesk, type OrderOutcome, unknownResult } from './order-desk.ts';
import { ordersKey } from './orders-under-way.ts';
import { ResultCheck } from './result-check.ts';

/** How often the service is asked when the user comes back from paying. */
const triesAfterReturn = 4;

/** What the user is asked or shown while paying. */
export interface PaymentSheets {
  /** Shows a sheet while the user pays on another page. Gives a function that closes it. */
  showWaiting(payments: PaymentService): () => void;
  /** Asks how a test order shall end; `undefined` when cancelled. */
  chooseTestResult(): Promise<string | undefined>;
  /** Whether the user pays although the price is another one, in fen, than the button said. */
  acceptsPrice(amount: number): Promise<boolean>;
}

/** What is bought, as the button names it, with its price in fen. */
export interface Offer {
  readonly purchase: Purchase;
  readonly label: string;
  readonly price: number | undefined;
  /** The buyer's membership as they last saw it; without it, as it is known here. */
  readonly standing?: string;
}

type PayingApp = Pick<
  AppScope,
  'account' | 'deps' | 'handleApiErrorWithRecovery' | 'openExternalUri' | 'refreshBillingAccount'
>;

interface PaymentOptions {
  readonly app: PayingApp;
  readonly api: BillingApi;
  readonly documents: BillingDocuments;
  readonly message: BillingMessage;
  readonly sheets: PaymentSheets;
  readonly wait?: (ms: number) => Promise<void>;
}

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/**
 * Takes orders and follows each until its end is known. It lives as long as the session, not just while a
 * screen is open: users hear of their payment wherever they are.
 */
export class PaymentService extends ScreenState {
  readonly #options: PaymentOptions;
  readonly #begun: BegunOrders;
  readonly #desk: OrderDesk;
  readonly #check: ResultCheck;
  /** An order has come to its end, or was not made after all. */
  readonly ended = new News<OrderOutcome['result']>();
  /** The order that the waiting sheet is about. */
  #awaited: BegunOrder | undefined;
  #closeSheet: (() => void) | undefined;
  readonly #isPageOpen = signal(false);
  /** The user has been led to where this order is paid. */
  readonly isPageOpen: ReadonlySignal<boolean> = this.#isPageOpen;

  constructor(options: PaymentOptions) {
    super();
    const { api, app, documents, wait = sleep } = options;
    const { clock, lifecycle, network, secureStorage } = app.deps;
    this.#options = options;
    this.#begun = new BegunOrders({ secureStorage, clock }, async () => {
      // By then another user may have signed in.
      this.closed.throwIfAborted();
      return ordersKey(app);
    });
    this.#desk = new OrderDesk({ api, documents, begun: this.#begun, clock, wait });
    this.#check = new ResultCheck({ desk: this.#desk, wait, onEnd: (outcome) => this.#tellEnd(outcome) });
    const returned = () => void this.#checkAfterReturn();
    this.register(lifecycle.onResumed(returned));
    this.register(lifecycle.onFocused(returned));
    this.register(network.onBack(returned));
    this.register(this.errorText.subscribe((text) => text && this.#say(text, true)));
  }

  /** The service is being asked whether somebody has paid. */
  get isChecking() {
    return this.#check.isRunning;
  }

  #say(text: string, isError = false): void {
    this.#options.message.show(text, { isError });
  }

  readonly #recover = (error: ApiError): Promise<boolean> =>
    this.#options.app.handleApiErrorWithRecovery(error, { returnTo: '/billing' });

  /** Places an order and opens the page to pay on. Busy until that page, a sheet or a message shows. */
  async startCheckout(offer: Offer): Promise<void> {
    const { label, price, purchase, standing = this.#options.documents.standing } = offer;
    await this.run(async () => {
      const { app, message } = this.#options;
      this.#say('');
      // Another window may be ordering the same just now.
      const outcome = await app.deps.secureStorage.exclusive('payment', () =>
        this.#desk.order(purchase, label, standing),
      );
      if (outcome.result !== 'open') await this.#tellEnd(outcome);
      // A user who has left the billing screen is not taken to the pay page. Another tap finds the order.
      else if (this.isShown && message.hasPlace) await this.#goOn(outcome.order, price);
    }, this.#recover);
  }

  async #goOn(order: BegunOrder, price: number | undefined): Promise<void> {
    const { documents, sheets } = this.#options;
    const { amount, orderId, payType, payUrl } = order;
    const isOtherPrice = amount !== undefined && price !== undefined && amount !== price;
    if (isOtherPrice && !(await sheets.acceptsPrice(amount))) {
      await this.#begun.remove(order);
      await documents.load();
    } else if (payType === 'simulator' && orderId) void this.#runTestPayment(order, orderId);
    else if (payType === 'redirect' && payUrl && orderId) await this.#leaveToPay(order);
    else if (payType === 'redirect' || payType === 'simulator') {
      this.#say('支付渠道暂时无法打开，请稍后在交易记录查看或重试。', true);
    } else this.#say('订单已创建，请稍后在交易记录查看。');
  }

  async #leaveToPay(order: BegunOrder): Promise<void> {
    const { app, sheets } = this.#options;
    // Some browsers open a page only right after a tap. If the reply took too long, the sheet has a button.
    const mayOpen = app.deps.canOpenPicker();
    this.#awaited = order;
    this.#isPageOpen.value = mayOpen && (await this.#leadToPage());
    if (this.isShown) this.#closeSheet = sheets.showWaiting(this);
  }

  /** Opens the pay page of the order that the waiting sheet is about. */
  async openPayPage(): Promise<void> {
    if (await this.#leadToPage()) this.#isPageOpen.value = true;
    else this.#say('没有打开支付页面，请检查是否安装了浏览器后重试。', true);
  }

  async #leadToPage(): Promise<boolean> {
    const url = parseUrl(this.#awaited?.payUrl ?? '');
    return url !== null && (await this.#options.app.openExternalUri(url));
  }

  /** The user pays another way. Whether this order was paid after all is asked before the next one is made. */
  async giveUp(): Promise<void> {
    const order = this.#awaited;
    this.#endWaiting();
    this.#say('');
    // If the phone can't store this, the order is only asked about once more.
    if (order) await this.#begun.put({ ...order, isGivenUp: true }).catch(() => {});
  }

  #endWaiting(): void {
    this.#closeSheet?.();
    this.#closeSheet = undefined;
    this.#awaited = undefined;
  }

  /** The user says to have paid. */
  async confirmPaid(): Promise<void> {
    await this.#checkPaymentResult(1, '还没有收到付款结果，请完成付款后稍候。');
  }

  async #checkAfterReturn(): Promise<void> {
    const isWaiting = (await this.#ordered()).some(({ isGivenUp }) => !isGivenUp);
    if (!isWaiting || !this.isShown) return;
    const openText = '暂未确认付款结果。如已付款，稍后刷新交易记录即可看到。';
    await this.#checkPaymentResult(triesAfterReturn, openText);
  }

  /** Orders of an earlier run or another window. One that was given up may have been paid too. */
  async checkEarlier(): Promise<void> {
    if ((await this.#ordered()).length > 0) await this.#checkPaymentResult(triesAfterReturn);
    else await this.#begun.forgetOld();
  }

  /**
   * The orders whose end this window doesn't know. The one it waits for is among them, even if another window
   * has removed it or given it up.
   */
  readonly #ordered = async (): Promise<readonly BegunOrder[]> => {
    const awaited = this.#awaited;
    const orders = await this.#begun.all().catch(() => []);
    const others = orders.filter(({ key, orderId }) => orderId && key !== awaited?.key);
    return awaited ? [...others, awaited] : others;
  };

  /** `openText` is shown when no payment has arrived yet; without it only the end of an order is told. */
  async #checkPaymentResult(tries: number, openText?: string): Promise<void> {
    const { message } = this.#options;
    try {
      const result = await this.#check.run(tries, this.#ordered);
      if (result === 'ended' || !openText || !this.isShown) return;
      message.show(result === 'open' ? openText : unknownResult, { onlyHere: true });
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      if (!(await this.#recover(error))) this.#say(error.message, true);
    }
  }

  async #tellEnd({ order, result, status = '' }: OrderOutcome): Promise<void> {
    const { app, documents } = this.#options;
    const wasAwaited = order.key === this.#awaited?.key;
    if (wasAwaited) this.#endWaiting();
    if (result === 'paid') {
      this.#say(`${wasAwaited ? '' : `“${order.label}”`}付款成功，权益已到账。`);
      void app.refreshBillingAccount();
      await documents.refresh();
    } else if (result === 'changed') {
      await documents.refresh();
      this.#say('你的会员状态刚有变化，请核对后再付款。', true);
    } else {
      if (!documents.reply.peek()) await documents.refresh();
      const label = labelOf(documents.reply.peek()?.labels.states ?? {}, status, status || '已失效');
      this.#say(`这笔订单${label}。需要时可以重新下单。`);
    }
    this.ended.tell(result);
    // Removed only now: until the user has been told, a tap must find this order, not place a new one.
    await this.#begun.remove(order);
  }

  async #runTestPayment(order: BegunOrder, orderId: string): Promise<void> {
    const { api, documents, sheets } = this.#options;
    this.#awaited = order;
    const state = await sheets.chooseTestResult();
    if (!state || !this.isShown) return;
    try {
      await api.simulateOrder(orderId, state);
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      if (!(await this.#recover(error))) this.#say(error.message, true);
      return;
    }
    if (state === 'PAID') {
      await this.#tellEnd({ order, result: 'paid' });
      return;
    }
    this.#endWaiting();
    await this.#begun.remove(order);
    this.#say('已记录模拟结果。');
    await documents.refresh();
    this.ended.tell('over');
  }
}
