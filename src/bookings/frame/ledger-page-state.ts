import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { dayKeyYmd } from '../../state/days.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/messages.tsx';
import { handleMiniAppApiError } from '../common/api-errors.ts';
import { onLedgerChanged, tellLedgerChanged } from '../common/ledger-news.ts';

export type LedgerScope = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery'>;

/** Said of a load that failed in a way nobody expected. */
export const generalFailure = '加载失败，请稍后重试。';

/**
 * A page of the ledger that shows one reply of the service. It loads again after each change, here or
 * elsewhere, and keeps what it shows when that fails.
 */
export abstract class LedgerPageState<Reply> extends ScreenState {
  readonly #reply = signal<Reply | undefined>(undefined);
  readonly #loadError = signal('');
  readonly #scope: LedgerScope;
  readonly #recover: ErrorRecovery;

  constructor(scope: LedgerScope) {
    super();
    this.#scope = scope;
    this.#recover = handleMiniAppApiError(scope);
    this.register(onLedgerChanged(() => void this.load(), this));
  }

  /** Nothing until the first load has succeeded. */
  get reply(): ReadonlySignal<Reply | undefined> {
    return this.#reply;
  }

  /** Why there is nothing to show; empty while loading. */
  get loadError(): ReadonlySignal<string> {
    return this.#loadError;
  }

  protected get today(): string {
    return dayKeyYmd(this.#scope.deps.clock.now());
  }

  protected abstract fetch(signal: AbortSignal): Promise<Reply>;

  /** Brings the page's own values in line with a new reply. */
  protected accept(_reply: Reply): void {}

  async load(): Promise<void> {
    this.#loadError.value = '';
    try {
      const reply = await this.newest('page', (signal) => this.fetch(signal));
      if (reply === undefined) return;
      batch(() => {
        this.#reply.value = reply;
        this.accept(reply);
      });
    } catch (error) {
      this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      if (!(error instanceof ApiError)) throw error;
      // Without a reply the message stands in the page itself.
      if (!(await this.#recover(error)) && this.isShown && this.#reply.peek())
        showSnackMessage(error.message);
    }
  }

  /**
   * Sends one change at a time, says what came of it and loads again. A failure offers its way on, else
   * says its message. True when the change was made.
   */
  protected async change(request: () => Promise<string | undefined>): Promise<boolean> {
    const isDone = await this.act(async () => {
      const news = await request();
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
