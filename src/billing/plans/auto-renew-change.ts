import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { jsonIntOr, jsonIntOrNull } from '../../values/json.ts';
import type { AutoRenewContract } from '../auto-renew-contract.ts';
import type { BillingApi } from '../billing-api.ts';
import type { BillingDocuments } from '../billing-documents.ts';
import type { BillingMessage } from '../billing-message.ts';

const ways = {
  cancel: {
    title: '取消自动续费',
    message: '确定取消自动续费？已付的会员期照常使用，到期后不再扣费。',
    confirmLabel: '确定取消',
    confirmTestId: 'billing-auto-cancel-ok',
    success: '已取消自动续费，到期后不再扣费。',
  },
  refund: {
    title: '申请退款',
    message: '申请全额退款并取消自动续费？退款后本期会员权益即时结束，款项退回原微信账户。',
    confirmLabel: '申请退款并取消',
    confirmTestId: 'billing-auto-refund-ok',
    success: '退款申请已提交，自动续费已取消。',
  },
};

interface ChangeOptions {
  readonly app: Pick<AppScope, 'handleApiErrorWithRecovery' | 'refreshBillingAccount'>;
  readonly api: BillingApi;
  readonly documents: BillingDocuments;
  readonly message: BillingMessage;
  readonly ask?: typeof showConfirmDialog;
}

/** Ends the contract that charges each further month. */
export class AutoRenewChange extends ScreenState {
  readonly #options: ChangeOptions;

  constructor(options: ChangeOptions) {
    super();
    this.#options = options;
    this.register(this.errorText.subscribe((text) => text && options.message.show(text, { isError: true })));
  }

  /** Busy from the first tap on: a second one asks nothing and sends nothing. */
  async end(way: keyof typeof ways): Promise<void> {
    const { app, documents, message, ask = showConfirmDialog } = this.#options;
    const { success, ...question } = ways[way];
    await this.run(
      async () => {
        if (!(await ask({ ...question, danger: true }))) return;
        documents.setContract(await this.#send(way));
        message.show(success);
        void app.refreshBillingAccount();
        await documents.refresh();
      },
      (error) => app.handleApiErrorWithRecovery(error, { returnTo: '/billing' }),
    );
  }

  /** After a lost reply the next try may be refused, as the contract has ended: the contract itself tells. */
  async #send(way: keyof typeof ways): Promise<AutoRenewContract> {
    const { api, documents } = this.#options;
    try {
      return await (way === 'cancel' ? api.cancelAutoRenew() : api.refundAutoRenew());
    } catch (error) {
      if (!(error instanceof ApiError) || error.isSessionEnded) throw error;
      const contract = await documents.loadContract();
      // The membership may have changed in any case.
      void documents.refresh();
      if (!contract || contract.isActive || (way === 'refund' && !(await this.#wasRefunded()))) throw error;
      return contract;
    }
  }

  /**
   * The contract may have been cancelled elsewhere: only the newest month's order tells whether it was
   * refunded.
   */
  async #wasRefunded(): Promise<boolean> {
    const { items } = await this.#options.api.fetchRecords('orders');
    const month = items.find((one) => jsonIntOrNull(one.membership_start) !== undefined);
    return jsonIntOr(month?.refunded, 0) > 0;
  }
}
