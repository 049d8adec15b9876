import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { dayKeyYmd } from '../../state/days.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { WallClock } from '../../state/wall-clock.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { handleMiniAppApiError } from '../common/api-errors.ts';
import { onLedgerChanged, tellLedgerChanged } from '../common/ledger-news.ts';
import { sendChange } from '../common/send-change.ts';

export type LedgerScope = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery'>;

/** Said of a load that failed in a way nobody expected. */
export const generalFailure = '加载失败，请稍后重试。';

const retryMs = 10_000;

/**
 * A page of the ledger that shows one reply of the service. It loads again after each change, here or
 * elsewhere, and keeps what it shows when that fails.
 */
export abstract class LedgerPageState<Reply> extends ScreenState {
  readonly #reply = signal<Reply | undefined>(undefined);
  /** Nothing until the first load has succeeded. */
  readonly reply: ReadonlySignal<Reply | undefined> = this.#reply;
  readonly #loadError = signal('');
  /** Why there is nothing to show; empty while loading. */
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  readonly #app: LedgerScope;
  readonly #recover: ErrorRecovery;
  #retry: ReturnType<typeof setTimeout> | undefined;

  constructor(app: LedgerScope) {
    super();
    this.#app = app;
    this.#recover = handleMiniAppApiError(app);
    this.register(onLedgerChanged(() => void this.#follow(), this));
    this.register(() => clearTimeout(this.#retry));
    this.#followDays(new WallClock(app.deps));
  }

  /** A new day has other tasks and free days: also for someone who takes the phone up again in the morning. */
  #followDays(time: WallClock): void {
    let shown = time.today.peek();
    this.register(() => time.stop());
    this.register(
      time.today.subscribe((today) => {
        if (today !== shown) void this.#follow();
        shown = today;
      }),
    );
  }

  protected get today(): string {
    return dayKeyYmd(this.#app.deps.clock.now());
  }

  protected abstract fetch(signal: AbortSignal): Promise<Reply>;

  /** Brings the page's own values in line with a new reply. */
  protected accept(_reply: Reply): void {}

  async load(): Promise<void> {
    const error = await this.#load();
    if (!error) return;
    // Without a reply the message stands in the page itself.
    if (!(await this.#recover(error)) && this.isShown && this.#reply.peek()) showSnackMessage(error.message);
  }

  /** After a change elsewhere. The page may stand behind another one: it tries again rather than complain. */
  async #follow(): Promise<void> {
    const error = await this.#load();
    if (error?.isSessionEnded) await this.#recover(error);
    if (error?.isOutage && this.isShown) this.#retry = setTimeout(() => void this.#follow(), retryMs);
  }

  /** Gives the error of a load that failed. */
  async #load(): Promise<ApiError | undefined> {
    clearTimeout(this.#retry);
    this.#loadError.value = '';
    try {
      const reply = await this.newest('page', (signal) => this.fetch(signal));
      if (reply === undefined) return undefined;
      batch(() => {
        this.#reply.value = reply;
        this.accept(reply);
      });
      return undefined;
    } catch (error) {
      this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      if (!(error instanceof ApiError)) throw error;
      // What the page shows is no more.
      if (error.status === 404) this.#reply.value = undefined;
      return error;
    }
  }

  /**
   * Sends one change at a time, says what came of it and loads again. A failure offers its way on, else
   * says its message. True when the change was made.
   */
  protected async change(request: () => Promise<string | undefined>): Promise<boolean> {
    const isDone = await this.act(async () => {
      const news = await sendChange(this, request);
      tellLedgerChanged(this);
      if (news && this.isShown) showSnackMessage(news);
    });
    if (isDone) void this.load();
    return isDone;
  }

  /** One action at a time; what went wrong shows as a passing message. */
  protected async act(action: () => Promise<void>): Promise<boolean> {
    try {
      return await this.run(action, this.#recover);
    } finally {
      if (this.isShown) showSnackMessage(this.errorText.peek());
    }
  }
}
