import type { AppScope } from '../../app-scope.ts';
import type { Clock } from '../../platform/dependencies.ts';
import { onChange } from '../../state/on-change.ts';
import { PageState } from '../../state/page-state.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { WallClock } from '../../state/wall-clock.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { dayKeyYmd } from '../../values/days.ts';
import { onLedgerChanged, tellLedgerChanged } from '../common/ledger-news.ts';
import { sendChange } from '../common/send-change.ts';

export type LedgerScope = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery'>;

/** A page of the ledger. It loads again after each change, here or elsewhere, and on a new day. */
export abstract class LedgerPageState<Reply> extends PageState<Reply> {
  readonly #client: LedgerScope['api'];
  readonly #clock: Clock;

  constructor(app: LedgerScope) {
    super(handleMiniAppApiError(app));
    this.#client = app.api;
    this.#clock = app.deps.clock;
    this.register(onLedgerChanged(() => void this.follow(), this));
    this.#followDays(new WallClock(app.deps));
  }

  /** A new day has other tasks and free days: also for someone who takes the phone up again in the morning. */
  #followDays(time: WallClock): void {
    this.register(() => time.stop());
    this.register(onChange(time.today, () => void this.follow()));
  }

  protected get today(): string {
    return dayKeyYmd(this.#clock.now());
  }

  /**
   * Sends one change at a time, says what came of it and loads again. A failure leads the user to what helps,
   * such as signing in, or shows its message. True when the change was made.
   */
  protected async change(request: () => Promise<string | undefined>): Promise<boolean> {
    const isDone = await this.act(async () => {
      const news = await sendChange(this, this.#client, request);
      tellLedgerChanged(this);
      if (news && this.isShown) showSnackMessage(news);
    });
    if (isDone) void this.load();
    return isDone;
  }

  /** One action at a time; what went wrong shows as a passing message. */
  protected async act(action: () => Promise<void>): Promise<boolean> {
    try {
      return await this.run(action, this.recover);
    } finally {
      if (this.isShown) showSnackMessage(this.errorText.peek());
    }
  }
}
