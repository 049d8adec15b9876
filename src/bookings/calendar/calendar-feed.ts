import { tellWhoLeft } from '../../state/form-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { CalendarApi } from './calendar-api.ts';
import type { FeedSettings } from './calendar-settings.ts';
import { KeptSettings } from './kept-settings.ts';

/** The address at which phones subscribe to the user's calendar. Whoever knows it can read the days. */
export class CalendarFeed extends KeptSettings<FeedSettings> {
  readonly #api: CalendarApi;

  constructor(api: CalendarApi) {
    super();
    this.#api = api;
  }

  get isEnabled(): boolean {
    return this.settings.value?.enabled ?? false;
  }

  protected fetch(): Promise<FeedSettings> {
    return this.#api.calendarFeedRequest('GET');
  }

  /** Creates the address, or replaces it by a new one. */
  async renew(): Promise<void> {
    const confirmText = this.isEnabled
      ? '重置后旧链接立即失效，已经订阅的手机日历需要重新订阅。继续？'
      : undefined;
    await this.changeFeedSubscription('POST', confirmText);
  }

  async stop(): Promise<void> {
    await this.changeFeedSubscription('DELETE', '停用后这个链接立即失效。继续？');
  }

  private async changeFeedSubscription(method: 'POST' | 'DELETE', confirmText?: string): Promise<void> {
    if (confirmText) {
      const question = { message: confirmText, confirmLabel: '继续', confirmTestId: 'cal-feed-ok' };
      if (!(await showConfirmDialog(question))) return;
    }
    const { session } = this.#api.client.tokens;
    await this.#tell(async () => {
      // Another phone may have created an address since: it is shown first, so that it is not replaced or
      // ended unseen.
      if (!(await this.#isShownYet())) return '这是正在使用的链接';
      const before = this.settings.value;
      await this.change(
        () => this.#api.calendarFeedRequest(method),
        (now) => (method === 'DELETE' ? !now.enabled : now.enabled && now.url !== before?.url),
      );
      if (method === 'DELETE') return '已停用订阅链接';
      return before?.enabled ? '已重置，旧链接已失效' : '已生成订阅链接';
    });
    // Whoever has left the calendar believes that nobody reads it any more.
    if (method === 'DELETE' && !this.isShown && this.settings.peek()?.enabled !== false)
      tellWhoLeft(session, { message: '日历的订阅链接可能还有效，请再停用一次。' });
  }

  /** The present address, for copying; empty when there is none, or the service is out of reach. */
  async present(): Promise<string> {
    const isKnown = await this.#tell(async () => {
      await this.#isShownYet();
      return '';
    });
    return isKnown && this.isEnabled ? this.settings.peek()!.url : '';
  }

  /** Loads and shows the present address. True if it was shown already, or there is none. */
  async #isShownYet(): Promise<boolean> {
    const shown = this.settings.peek();
    const now = await this.fetch();
    this.show(now);
    return !now.enabled || (shown?.enabled === true && now.url === shown.url);
  }

  /** Shows the text that `action` gives, or why it failed, as a message. */
  async #tell(action: () => Promise<string>): Promise<boolean> {
    let doneText = '';
    try {
      return await this.run(async () => {
        doneText = await action();
      });
    } finally {
      if (this.isShown) showSnackMessage(this.errorText.value || doneText);
    }
  }
}
