import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { ApiError } from '../../net/api-error.ts';
import { FormState } from '../../state/form-state.ts';
import { DoOnce } from '../../state/saving/do-once.ts';
import { digitsIn } from '../../ui/inputs/characters.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { DeletionStatus } from './security-records.ts';
import { handleSettingsApiError, SettingsApi, type SettingsFormApp } from './settings-api.ts';

/** After a request "撤销注销" takes the place of "申请注销": a double tap must not withdraw the request at once. */
const doubleTapMs = 400;

/** Requests the deletion of the account, and withdraws the request during the waiting period. */
export class AccountDeletionState extends FormState {
  readonly #app: SettingsFormApp;
  readonly #api: SettingsApi;
  readonly #status = signal<DeletionStatus | undefined>(undefined);
  readonly status: ReadonlySignal<DeletionStatus | undefined> = this.#status;
  readonly password = signal('');
  readonly code = signal('');
  /** Confirms with a code by text message instead of the password. */
  readonly usesCode = signal(false);
  /** The box "我已了解注销的后果" is ticked. */
  readonly isConfirmed = signal(false);
  readonly #newRequest = new DoOnce<boolean>();
  #askedAt = Number.NEGATIVE_INFINITY;

  constructor(app: SettingsFormApp) {
    super(app);
    this.#app = app;
    this.#api = new SettingsApi(app.api);
  }

  get isUnsaved(): boolean {
    return false;
  }

  async load(): Promise<void> {
    await this.#act(() => this.#fetch());
  }

  protected override failedBehind(error: ApiError): void {
    // Without a status only the first load has failed, which nobody needs to know after leaving the page.
    if (this.#status.peek()) super.failedBehind(error);
  }

  async #fetch(): Promise<void> {
    const status = await this.newest('status', () => this.#api.fetchDeletionStatus());
    if (status) this.#status.value = status;
  }

  #showPending(isPending: boolean): void {
    const known = this.#status.value;
    this.#status.value = known && { ...known, isPending, remainingDays: known.coolingDays };
    // The request itself is done: nobody waits for this read, and a failure of it is not shown.
    void this.#fetch().catch(() => {});
  }

  async request(): Promise<void> {
    if (!this.isConfirmed.value) return;
    const proof = this.usesCode.value
      ? { code: digitsIn(this.code.value) }
      : { password: this.password.value };
    const request = async () => {
      await this.#newRequest.send(
        async () => {
          await this.#api.requestDeletion(proof);
          return true;
        },
        async () => {
          await this.#fetch();
          return this.#status.value?.isPending || undefined;
        },
      );
      this.#showPending(true);
      this.#askedAt = this.#app.api.clock.elapsed();
      // Another request, after this one was withdrawn, needs the password and the box again.
      batch(() => {
        this.password.value = '';
        this.code.value = '';
        this.isConfirmed.value = false;
      });
    };
    await this.#act(request, this.usesCode.value ? this.code : this.password);
  }

  async withdraw(): Promise<void> {
    if (this.#app.api.clock.elapsed() - this.#askedAt < doubleTapMs) return;
    const isDone = await this.#act(async () => {
      await this.#api.cancelDeletion();
      this.#showPending(false);
    });
    if (isDone) showSnackMessage('已撤销注销申请');
  }

  async sendCode(): Promise<void> {
    if (await this.#act(() => this.#api.sendDeletionCode())) showSnackMessage('验证码已发送');
  }

  #act(action: () => Promise<void>, field?: unknown): Promise<boolean> {
    return this.run(action, (error) => handleSettingsApiError(this.#app, error), field);
  }
}
