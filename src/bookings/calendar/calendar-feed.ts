import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap } from '../../net/json.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { CalendarApi } from './calendar-api.ts';
import { KeptSettings } from './kept-settings.ts';

/** The address that a phone's own calendar subscribes to. Whoever knows it reads the user's days. */
export class CalendarFeed extends KeptSettings {
  readonly #api: CalendarApi;

  constructor(api: CalendarApi) {
    super();
    this.#api = api;
  }

  get isEnabled(): boolean {
    return this.settings.value?.enabled === true;
  }

  protected fetch(): Promise<JsonObject> {
    return this.#request('GET');
  }

  async #request(method: 'GET' | 'POST' | 'DELETE'): Promise<JsonObject> {
    return asJsonMap((await this.#api.calendarFeedRequest(method)).feed);
  }

  /** Makes the address, or a new one in its place. */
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
    const wasEnabled = this.isEnabled;
    const before = this.settings.value;
    try {
      const isDone = await this.run(() =>
        this.change(
          () => this.#request(method),
          (now) => (method === 'DELETE' ? !now.enabled : !!now.enabled && now.url !== before?.url),
        ),
      );
      if (!isDone) return;
      if (method === 'DELETE') showSnackMessage('已停用订阅链接');
      else showSnackMessage(wasEnabled ? '已重置，旧链接已失效' : '已生成订阅链接');
    } finally {
      if (this.isShown) showSnackMessage(this.errorText.value);
    }
  }
}
