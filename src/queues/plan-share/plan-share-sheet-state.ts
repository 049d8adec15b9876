import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { recoverInForm } from '../../state/screen-recovery.ts';
import { dayKeyYmd, padTwoDigits } from '../../values/days.ts';
import { PlansApi } from '../plans-api.ts';
import { QueuePageState } from '../queue-page-state.ts';
import type { OpenPlan, PlanShare } from '../shoot-plan.ts';

/** "2026-03-07 09:05" on the phone's clock; empty for a link without an end. */
export function formatShareExpiry(seconds: number | undefined): string {
  if (seconds === undefined) return '';
  const end = new Date(seconds * 1000);
  return `${dayKeyYmd(end)} ${padTwoDigits(end.getHours())}:${padTwoDigits(end.getMinutes())}`;
}

/** When the active link expires, which also tells links apart; nothing without an active one. */
const endOf = (share: PlanShare | undefined) => (share?.isActive ? `${share.expiresAt}` : undefined);

const changedElsewhere = '链接已经在别处改过。';

/**
 * The link under which others read a plan. The service tells its address only once, in the reply that creates
 * it.
 */
export class PlanShareSheetState extends QueuePageState<PlanShare> {
  readonly #plan: OpenPlan;
  readonly #api: PlansApi;
  readonly #made = signal<{ readonly link: string; readonly end: string | undefined } | undefined>(undefined);
  /** The link that was made here; empty once it may no longer work. */
  readonly link = computed(() => {
    const made = this.#made.value;
    return made && made.end === endOf(this.#plan.reply.value?.share) ? made.link : '';
  });
  readonly #days = signal<number | undefined>(undefined);
  /** For how many days the next link will work. */
  readonly days: ReadonlySignal<number | undefined> = this.#days;
  readonly #isUnsure = signal(false);

  readonly isActive = computed(() => this.#plan.reply.value?.share.isActive === true);
  /** When the link expires; nothing while it is unknown which one is active. */
  readonly expiry = computed(() => {
    if (!this.isActive.value || this.#isUnsure.value) return undefined;
    return formatShareExpiry(this.#plan.reply.value?.share.expiresAt);
  });
  readonly choices = computed(() => this.#plan.reply.value?.shareDays ?? []);

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>, plan: OpenPlan) {
    super(app, plan.queueId);
    this.#plan = plan;
    this.#api = new PlansApi(app.api);
    const allowed = this.choices.peek().filter(({ isAllowed }) => isAllowed);
    const present = plan.reply.peek()?.share.days;
    const isKept = this.isActive.peek() && allowed.some(({ days }) => days === present);
    this.#days.value = isKept ? present : allowed[0]?.days;
  }

  chooseDays(days: number | undefined): void {
    this.#days.value = days;
  }

  /** Saves the plan first, so that the link shows what was typed. */
  async createLink(): Promise<void> {
    const days = this.#days.peek();
    if (days === undefined) {
      this.showError('请选择有效期。');
      return;
    }
    await this.#change(async () => {
      await this.#plan.saveRest();
      if (!(await this.#mayEnd(this.closed))) return;
      const { url, share } = await this.#ask(this.#api.createPlanShare(this.queueId, days));
      this.#take(share);
      this.#made.value = { link: this.#readLink(url), end: endOf(share) };
    });
  }

  /**
   * The link that was made here, to be copied or sent. Empty when it was replaced meanwhile, or the check has
   * failed.
   */
  async present(): Promise<string> {
    const isKnown = await this.#change(async () => {
      if (!(await this.#isShownYet(this.closed))) this.showError(changedElsewhere);
    });
    return isKnown ? this.link.peek() : '';
  }

  /**
   * Whether the active link may be replaced or revoked. One that was made on another phone has to be shown to
   * the user first.
   */
  async #mayEnd(signal?: AbortSignal): Promise<boolean> {
    if ((await this.#isShownYet(signal)) || !this.isActive.peek()) return true;
    this.showError(changedElsewhere);
    return false;
  }

  /** Loads which link is active now, and shows that. True when it was on display already. */
  async #isShownYet(signal?: AbortSignal): Promise<boolean> {
    const shown = endOf(this.#plan.reply.peek()?.share);
    const now = await this.fetch(signal);
    this.#take(now);
    return endOf(now) === shown;
  }

  /** Goes on when the sheet closes: its user believes that strangers no longer read the plan. */
  async revokeLink(): Promise<void> {
    await this.#change(async () => {
      try {
        if (await this.#mayEnd()) {
          this.#take(await this.#ask(this.#api.revokePlanShare(this.queueId)));
          this.#made.value = undefined;
        } else if (!this.isShown) {
          this.failedBehind({ message: '策划的分享链接还开着：它在别处改过，没有撤销。' });
        }
      } catch (error) {
        if (this.isShown || !(error instanceof ApiError)) throw error;
        this.failedBehind({ message: '策划的分享链接可能还开着，请再撤销一次。' });
      }
    });
  }

  #change(change: () => Promise<void>): Promise<boolean> {
    return this.run(change, recoverInForm(this, this.recover));
  }

  /** After a lost reply the old link may no longer work: loads which one is active. */
  async #ask<T>(request: Promise<T>): Promise<T> {
    try {
      return await request;
    } catch (error) {
      if (error instanceof ApiError && error.fate === 'unknown') {
        this.#made.value = undefined;
        this.#isUnsure.value = true;
        void this.follow();
      }
      throw error;
    }
  }

  protected async fetch(signal?: AbortSignal): Promise<PlanShare> {
    return (await this.#api.fetchShootPlan(this.queueId, signal)).share;
  }

  protected override accept(share: PlanShare): void {
    this.#take(share);
  }

  #take(share: PlanShare): void {
    this.#isUnsure.value = false;
    this.#plan.takeShare(share);
  }

  /** The link with the service's public address; empty for one that leads to another site. */
  #readLink(text: string): string {
    const { hosts } = this.#api.client;
    const url = hosts.parseHttpsUrlForHosts(text, []);
    return url ? hosts.canonicalSiteUrl(url.href) : '';
  }
}
