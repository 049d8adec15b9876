/*
 * Keeps the unread total in a signal and fetches it anew on request. A counter tells overlapping
 * calls apart, so that an outdated answer is dropped.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import { NotificationsApi } from '../../feed/notifications/notifications-api.ts';
import { unreadTotal } from '../../feed/notifications/unread-summary.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';

/** The number on the bell. */
export class NotificationBadge {
  readonly #api: NotificationsApi;
  readonly #unreadCount = signal(0);
  readonly unreadCount: ReadonlySignal<number> = this.#unreadCount;
  /**
   * Raised by `refresh` and `clear` alike: if a refresh starts as 1 and `clear` makes it 2, the
   * answer to 1 is ignored.
   */
  #asked = 0;

  constructor(api: ApiClient) {
    this.#api = new NotificationsApi(api);
  }

  clear(): void {
    this.#asked++;
    this.#unreadCount.value = 0;
  }

  async refresh(): Promise<void> {
    const mine = ++this.#asked;
    try {
      // Nobody has asked for this: it never ends the session.
      const summary = await this.#api.fetchSummary({ clearSessionOnEnd: false });
      if (mine === this.#asked) this.#unreadCount.value = unreadTotal(summary);
    } catch (error) {
      // After an `ApiError` the old number stays; other errors reach the caller.
      if (!(error instanceof ApiError)) throw error;
    }
  }
}
