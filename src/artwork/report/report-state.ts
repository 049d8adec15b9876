/*
 * Holds the form of a report: the reasons on offer, the chosen one, the description and the status
 * text. `load` must succeed before there is anything to choose, and `submit` then sends the report
 * through the inherited `run`, which keeps the form busy meanwhile. The owner hears the end
 * through `onDone`: `true` after the thanks have been shown, `false` when an error has to be
 * settled elsewhere.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { recoveryAction } from '../../net/recovery-action.ts';
import { FormState } from '../../state/form-state.ts';
import { type ReportReason, type ReportReasons, ReportsApi, type ReportTarget } from './reports-api.ts';

type ReportApp = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;

/** How long the service's thanks stay before the dialog closes. */
const thanksMs = 1600;

/** A report to the moderators: one reason, and what else there is to say. */
export class ReportState extends FormState {
  readonly #app: ReportApp;
  readonly #api: ReportsApi;
  readonly #target: ReportTarget;
  readonly #targetId: string;
  readonly #onDone: (isReported: boolean) => void;
  /**
   * Written only by `load`. The public `reasons` is the same signal, typed as read-only.
   */
  readonly #reasons = signal<ReportReasons | undefined>(undefined);
  readonly #progress = signal('');
  readonly reasons: ReadonlySignal<ReportReasons | undefined> = this.#reasons;
  readonly reason = signal<string | undefined>(undefined);
  readonly description = signal('');
  /**
   * An error hides the progress text, which holds both the sending notice and the service's
   * thanks.
   */
  readonly statusText = computed(() => this.errorText.value || this.#progress.value);

  constructor(app: ReportApp, target: ReportTarget, targetId: string, onDone: (isReported: boolean) => void) {
    super(app);
    this.#app = app;
    this.#api = new ReportsApi(app.api);
    this.#target = target;
    this.#targetId = targetId;
    this.#onDone = onDone;
  }

  /**
   * A chosen reason alone doesn't count, nor does a description of mere spaces. While the report
   * is being sent there is nothing left to lose.
   */
  get isUnsaved(): boolean {
    return !this.busy.value && this.description.value.trim() !== '';
  }

  /**
   * Pictures and users share one list, cards have their own. Empty until the reasons have loaded.
   */
  get offeredReasons(): readonly ReportReason[] {
    const reasons = this.#reasons.value;
    return (this.#target === 'creator_page' ? reasons?.cardReasons : reasons?.reasons) ?? [];
  }

  /** Without `run`, whose busy flag would keep the dialog from being closed while the reasons load. */
  async load(): Promise<void> {
    // A retry starts without the message of the last failure.
    this.showError('');
    try {
      this.#reasons.value = await this.#api.fetchReasons(this.closed);
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      if (this.isShown) this.showError(error.message);
      // Other failures stay in the form, where the user can try again. Only an ended session needs
      // more than that.
      if (error.isSessionEnded) await this.#app.handleApiErrorWithRecovery(error);
    }
  }

  async submit(): Promise<void> {
    const reason = this.reason.value;
    if (this.busy.value) return;
    if (!reason) {
      this.showError('请选择举报原因。');
      return;
    }
    const isSent = await this.run(async () => {
      this.#progress.value = '正在提交…';
      try {
        const text = this.description.value;
        this.#progress.value = await this.#api.submitReport(this.#target, this.#targetId, reason, text);
      } catch (error) {
        // Otherwise the sending notice would come back as soon as the error text is cleared.
        this.#progress.value = '';
        throw error;
      }
      // Waits inside `run`, so the form stays busy and the same report can't be sent twice while
      // the thanks are shown.
      await new Promise((done) => setTimeout(done, thanksMs));
    }, this.#recover);
    if (isSent) this.#onDone(true);
  }

  /** Some errors open another page, such as the one for an appeal. The dialog closes first. */
  readonly #recover = async (error: ApiError): Promise<boolean> => {
    if (recoveryAction(error).kind !== 'notice') {
      this.#onDone(false);
      return this.#app.handleApiErrorWithRecovery(error);
    }
    // False leaves the message to `run`. For a 401 the form shows its own text, and true says that
    // the error is dealt with.
    if (error.status !== 401) return false;
    this.showError('请先登录后再举报。');
    return true;
  };
}
