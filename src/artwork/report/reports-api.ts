/*
 * Reads the reasons for which something can be reported, and sends a report. Replies are checked
 * field by field, so callers get usable defaults in place of missing or malformed values.
 */
import type { ApiClient } from '../../net/api-client.ts';
import { asJsonMapList, jsonIntOr } from '../../values/json.ts';

export type ReportTarget = 'image' | 'user' | 'creator_page';

export type ReportReason = readonly [id: string, label: string];

export interface ReportReasons {
  /** The reasons for reports about pictures and users. */
  readonly reasons: readonly ReportReason[];
  /**
   * The reasons for reports about a `creator_page`.
   */
  readonly cardReasons: readonly ReportReason[];
  /**
   * Always above zero, as it limits the input field.
   */
  readonly descriptionMax: number;
}

export class ReportsApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  async fetchReasons(signal?: AbortSignal): Promise<ReportReasons> {
    const reply = await this.#client.requestJson('GET', '/api/reports/reasons', { signal });
    // A missing limit is read as 0, and whatever isn't above 0 becomes 500.
    const limit = jsonIntOr(reply.description_max, 0);
    return {
      reasons: readReasons(reply.reasons),
      cardReasons: readReasons(reply.card_reasons),
      descriptionMax: limit > 0 ? limit : 500,
    };
  }

  /** Returns the service's thanks, to be shown to the user. */
  async submitReport(
    target: ReportTarget,
    targetId: string,
    reason: string,
    description: string,
  ): Promise<string> {
    const body = { target_type: target, target_id: targetId, reason, description };
    const { message } = await this.#client.requestJson('POST', '/api/reports', { body });
    // The thanks are shown as status text, so an empty or missing message is replaced.
    return typeof message === 'string' && message ? message : '已收到举报。';
  }
}

/**
 * Skips an entry unless both fields are strings: `{ id: 5, label: '坏的' }` adds nothing to the
 * list, and the others stay in order.
 */
const readReasons = (value: unknown): readonly ReportReason[] =>
  asJsonMapList(value).flatMap(({ id, label }) =>
    typeof id === 'string' && typeof label === 'string' ? [[id, label] as const] : [],
  );
