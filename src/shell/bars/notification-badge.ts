import { type ReadonlySignal, signal } from '@preact/signals';
import type { ApiClient } from '../../net/api-client.ts';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOr } from '../../net/json.ts';

/** What the user has not seen yet, by the tabs of the notifications page. */
export interface NotificationSummary {
  readonly engagement: number;
  readonly follows: number;
  readonly reminders: number;
  readonly alerts: number;
}

export function readNotificationSummary(reply: JsonObject): NotificationSummary {
  const stats = asJsonMap(reply.stats);
  const count = (name: string) => jsonIntOr(stats[`new_received_${name}`], 0);
  return {
    engagement: count('likes') + count('favorites'),
    follows: count('follows') + count('queue_shares'),
    reminders: count('reminders'),
    alerts: count('photo_alerts'),
  };
}

export const unreadTotal = ({ engagement, follows, reminders, alerts }: NotificationSummary): number =>
  engagement + follows + reminders + alerts;

/** The number on the bell. */
export class NotificationBadge {
  readonly #api: ApiClient;
  readonly #unreadCount = signal(0);
  readonly unreadCount: ReadonlySignal<number> = this.#unreadCount;
  #asked = 0;

  constructor(api: ApiClient) {
    this.#api = api;
  }

  clear(): void {
    this.#asked++;
    this.#unreadCount.value = 0;
  }

  /** Never ends the session: nobody has asked for anything. */
  async refresh(): Promise<void> {
    const mine = ++this.#asked;
    try {
      const reply = await this.#api.requestJson('GET', '/api/notifications', { clearSessionOnEnd: false });
      if (mine === this.#asked) this.#unreadCount.value = unreadTotal(readNotificationSummary(reply));
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
    }
  }
}
