import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import type { PlansApi } from '../plans-api.ts';

/** The advice that an AI has written anew, and the way to have it written, which costs credits. */
export class PolishState extends ScreenState {
  readonly #api: PlansApi;
  readonly #queueId: number;
  readonly #advice = signal<readonly string[]>([]);
  readonly advice: ReadonlySignal<readonly string[]> = this.#advice;
  readonly #isWriting = signal(false);
  /** The user has agreed to the price, and the AI is writing. */
  readonly isWriting: ReadonlySignal<boolean> = this.#isWriting;
  /** The reply to a request was lost: the advice may be written and paid for. */
  #isLost = false;

  constructor(api: PlansApi, queueId: number) {
    super();
    this.#api = api;
    this.#queueId = queueId;
  }

  show(advice: readonly string[]): void {
    if (!this.#isWriting.peek()) this.#advice.value = advice;
  }

  /** Busy from the first tap on, so that a second tap doesn't ask and pay again. */
  polish(planId: string): Promise<boolean> {
    return this.run(async () => {
      // The service may have paid advice that has not shown here: a reply was lost, or a partner has bought
      // it.
      if (await this.#showUnseen()) return;
      const price = await this.#api.fetchPolishPrice(this.closed).catch((error: unknown) => {
        if (!(error instanceof ApiError)) throw error;
        return '';
      });
      const doubt = this.#isLost ? '上一次的结果没有收到，可能已经计费。' : '';
      const isMeant = await showConfirmDialog({
        message: `${doubt}AI 润色会把上面的建议改写得更具体，按积分计费。${price}继续？`,
        confirmLabel: '确定',
        confirmTestId: 'sp-polish-ok',
      });
      if (isMeant && this.isShown) await this.#write(planId);
    }, this.#tell);
  }

  readonly #tell = (error: ApiError): boolean => {
    if (error.message) return false;
    this.showError('润色没有成功，请稍后再试。');
    return true;
  };

  async #write(planId: string): Promise<void> {
    this.#isWriting.value = true;
    try {
      this.#advice.value = await this.#api.polishPlan(planId);
      this.#isLost = false;
    } catch (error) {
      if (!(error instanceof ApiError && error.fate === 'unknown')) throw error;
      this.#isLost = true;
      if (!(await this.#showUnseen().catch(() => false))) throw error;
    } finally {
      this.#isWriting.value = false;
    }
  }

  /** Loads the advice and shows it if it is new; true when it was. */
  async #showUnseen(): Promise<boolean> {
    const { polished: advice } = await this.#api.fetchShootPlan(this.#queueId, this.closed);
    if (advice.length === 0 || JSON.stringify(advice) === JSON.stringify(this.#advice.peek())) return false;
    this.#advice.value = advice;
    this.#isLost = false;
    return true;
  }
}
