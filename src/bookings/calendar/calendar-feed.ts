import { type ReadonlySignal, signal } from '@preact/signals';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap } from '../../net/json.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { CalendarApi } from './calendar-api.ts';

/** The address that a phone's own calendar subscribes to. Whoever knows it reads the user's days. */
export class CalendarFeed extends ScreenState {
  readonly #api: CalendarApi;
  readonly #feed = signal<JsonObject | undefined>(undefined);
  /** Nothing until the service has told it. */
  readonly feed: ReadonlySignal<JsonObject | undefined> = this.#feed;

  constructor(api: CalendarApi) {
    super();
    this.#api = api;
  }

  get isEnabled(): boolean {
    return this.#feed.value?.enabled === true;
  }

  show(feed: JsonObject): void {
    this.#feed.value = feed;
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
    try {
      const isDone = await this.run(async () => {
        const reply = await this.#api.calendarFeedRequest(method);
        if (this.isShown) this.#feed.value = asJsonMap(reply.feed);
      });
      if (!isDone) return;
      if (method === 'DELETE') showSnackMessage('已停用订阅链接');
      else showSnackMessage(wasEnabled ? '已重置，旧链接已失效' : '已生成订阅链接');
    } finally {
      if (this.isShown) showSnackMessage(this.errorText.value);
    }
  }
}
