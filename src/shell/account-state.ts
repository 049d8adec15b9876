import { type ReadonlySignal, signal } from '@preact/signals';
import { fetchAccountSummary } from '../account/account-api.ts';
import type { AccountSummary } from '../app-scope.ts';
import type { ApiClient } from '../net/api-client.ts';
import { ApiError } from '../net/api-error.ts';
import type { JsonObject } from '../values/json.ts';

/** What the app holds of the signed-in user. A reply that belongs to an earlier session is dropped. */
export class AccountState {
  readonly #api: ApiClient;
  readonly #account = signal<AccountSummary | undefined>(undefined);
  readonly #billing = signal<JsonObject | undefined>(undefined);
  readonly account: ReadonlySignal<AccountSummary | undefined> = this.#account;
  readonly billing: ReadonlySignal<JsonObject | undefined> = this.#billing;
  /** The record made at sign-in lacks the picture: only a finished load counts. */
  #isLoaded = false;
  #load: Promise<void> | undefined;

  constructor(api: ApiClient) {
    this.#api = api;
  }

  /** A sign-in or the end of a session: nothing of the former user stays. */
  reset(account?: AccountSummary): void {
    this.#isLoaded = false;
    this.#load = undefined;
    this.#account.value = account;
    this.#billing.value = undefined;
  }

  refresh(force = false): Promise<void> {
    if (this.#isLoaded && !force) return Promise.resolve();
    if (this.#load) return this.#load;
    const load = this.#keepOwn(
      () => fetchAccountSummary(this.#api),
      (account) => {
        this.#account.value = account;
        this.#isLoaded = true;
      },
    ).finally(() => {
      if (this.#load === load) this.#load = undefined;
    });
    this.#load = load;
    return load;
  }

  /**
   * Loads the account again when the user returns. It is set only if another phone has changed it, and if
   * nothing newer was loaded meanwhile.
   */
  async follow(): Promise<void> {
    const known = this.#account.peek();
    await this.#keepOwn(
      () => fetchAccountSummary(this.#api),
      (account) => {
        const isNews = JSON.stringify(account) !== JSON.stringify(known);
        if (isNews && this.#account.peek() === known) this.#account.value = account;
      },
    );
  }

  async refreshBilling(): Promise<void> {
    const query = { tz_offset: String(new Date(this.#api.clock.now()).getTimezoneOffset()) };
    const options = { query, requireOk: false, clearSessionOnEnd: false };
    await this.#keepOwn(
      () => this.#api.requestJson('GET', '/api/billing/account', options),
      (reply) => {
        this.#billing.value = reply;
      },
    );
  }

  /** A failure leaves what was known and is not shown: these loads run in the background. */
  async #keepOwn<T>(load: () => Promise<T>, keep: (result: T) => void): Promise<void> {
    const { session } = this.#api.tokens;
    try {
      const result = await load();
      if (!session.over.aborted) keep(result);
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
    }
  }
}
