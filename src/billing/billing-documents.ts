import { batch, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../net/api-error.ts';
import { PageState } from '../state/page-state.ts';
import type { ErrorRecovery } from '../state/screen-state.ts';
import type { AutoRenewContract } from './auto-renew-contract.ts';
import type { BillingApi, QueueCounts } from './billing-api.ts';
import type { BillingOverview } from './overview.ts';

/** What the service says of the user's membership and money: one truth for all screens that show it. */
export class BillingDocuments extends PageState<BillingOverview> {
  readonly #api: BillingApi;
  readonly #contract = signal<AutoRenewContract | undefined>(undefined);
  /** The last one known. */
  readonly contract: ReadonlySignal<AutoRenewContract | undefined> = this.#contract;
  readonly #wasContractAsked = signal(false);
  /** Whether the service has been asked for the contract; it may have failed to answer. */
  readonly wasContractAsked: ReadonlySignal<boolean> = this.#wasContractAsked;
  readonly #queueCounts = signal<QueueCounts | undefined>(undefined);
  readonly queueCounts: ReadonlySignal<QueueCounts | undefined> = this.#queueCounts;

  constructor(api: BillingApi, recover: ErrorRecovery) {
    super(recover);
    this.#api = api;
  }

  protected fetch(signal: AbortSignal): Promise<BillingOverview> {
    return this.#api.fetchOverview(signal);
  }

  /** Cancels an earlier load: its replies may be older than the change after which this one was called. */
  override async load(): Promise<void> {
    await Promise.all([super.load(), this.loadContract(), this.#loadQueueCounts()]);
  }

  /** The same in the background: failures are not shown. */
  async refresh(): Promise<void> {
    await Promise.all([this.follow(), this.loadContract(), this.#loadQueueCounts()]);
  }

  /** Gives the contract as it is now; `undefined` when the request fails. */
  async loadContract(): Promise<AutoRenewContract | undefined> {
    try {
      const contract = await this.newest('contract', (signal) => this.#api.fetchAutoRenew(signal));
      if (contract) this.setContract(contract);
      return contract;
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      this.#wasContractAsked.value = true;
      return undefined;
    }
  }

  setContract(contract: AutoRenewContract): void {
    batch(() => {
      this.#contract.value = contract;
      this.#wasContractAsked.value = true;
    });
  }

  async #loadQueueCounts(): Promise<void> {
    const counts = await this.newest('queues', (signal) => this.#api.fetchQueueCounts(signal));
    if (counts) this.#queueCounts.value = counts;
  }

  /** The membership as last loaded, as a text to compare. */
  get standing(): string {
    return standingOf(this.reply.peek(), this.#contract.peek());
  }

  /** The same, read from the service now. Fails when one of the requests does. */
  async fetchStanding(): Promise<string> {
    return standingOf(...(await Promise.all([this.#api.fetchOverview(), this.#api.fetchAutoRenew()])));
  }
}

/** A text to compare: it changes when a membership or a contract begins, is prolonged or charged. */
function standingOf(overview: BillingOverview | undefined, contract: AutoRenewContract | undefined): string {
  const { isVip, expires } = overview?.membership ?? {};
  const { isActive, charging } = contract ?? {};
  return JSON.stringify([isVip === true, expires ?? 0, isActive === true, charging === true]);
}
