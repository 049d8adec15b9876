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

  /** Overtakes a load that has begun before: what it brings may be older than the change that asks for this one. */
  override async load(): Promise<void> {
    await Promise.all([super.load(), this.loadContract(), this.#loadQueueCounts()]);
  }

  /** The same behind the user's back: a failure says nothing. */
  async refresh(): Promise<void> {
    await Promise.all([this.follow(), this.loadContract(), this.#loadQueueCounts()]);
  }

  /** Loads what tells whether somebody may pay; false when a part of it can't be told just now. */
  async loadStanding(): Promise<boolean> {
    const before = this.reply.peek();
    const [contract] = await Promise.all([this.loadContract(), super.load()]);
    return contract !== undefined && this.reply.peek() !== before;
  }

  /** Gives the contract as it is now; nothing when that can't be told. */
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

  /** Changes when a membership or a contract begins, is prolonged or charged. */
  get standing(): string {
    const { isVip, expires } = this.reply.peek()?.membership ?? {};
    const { isActive, charging } = this.#contract.peek() ?? {};
    return JSON.stringify([isVip === true, expires ?? 0, isActive === true, charging === true]);
  }
}
