import { readWorks } from '../artwork/read-works.ts';
import type { Work } from '../images/work.ts';
import type { ApiClient } from '../net/api-client.ts';
import type { JsonObject } from '../net/api-error.ts';
import { jsonIntOrNull } from '../net/json.ts';

/** A work's place on a board. The score belongs to the board, not to the work. */
export interface RankedWork {
  readonly work: Work;
  /** The likes that brought it here; 0 when the board doesn't count them. */
  readonly score: number;
}

/** The requests about users and their lists, and the boards. */
export class ProfileApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  async fetchFollowingCount(signal?: AbortSignal): Promise<number> {
    const reply = await this.#client.requestJson('GET', '/api/app/v1/following', { signal });
    return jsonIntOrNull(reply.following_count) ?? 0;
  }

  fetchRanking(mode: string, signal?: AbortSignal): Promise<readonly RankedWork[]> {
    const options = { query: { mode, lang: 'zh' }, signal };
    return readWorks(this.#client, '/api/ranking', options, ({ items }, worksIn) =>
      (Array.isArray(items) ? items : []).flatMap((item: JsonObject) =>
        worksIn([item]).map((work) => ({ work, score: scoreOf(item) })),
      ),
    );
  }
}

const scoreOf = ({ rank_score }: JsonObject) =>
  typeof rank_score === 'number' && rank_score > 0 ? Math.min(Math.trunc(rank_score), 9999) : 0;
