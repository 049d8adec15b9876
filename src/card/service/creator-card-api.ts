import { hearingOfFollows } from '../../artwork/follows.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList } from '../../net/json.ts';
import { type CardSource, CardView } from '../model/card-view.ts';
import { cardOwnerUsername, cardStatsEnabled, creatorPageOwnerId, isCardOwner } from '../model/read-card.ts';

/** Which card is asked for; the code counts before the name. */
export interface CardAddress {
  /** The owner's name or user id. */
  readonly username: string;
  readonly code: string;
  readonly source: CardSource;
}

/** The requests about creators' cards as visitors see them. */
export class CreatorCardApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  async fetchCard({ username, code, source }: CardAddress, signal?: AbortSignal): Promise<CardView> {
    const hear = hearingOfFollows(this.#client);
    const owner = code ? `code/${encodeURIComponent(code)}` : encodeURIComponent(username);
    const reply = await this.#client.requestJson('GET', `/api/app/v1/creator/${owner}/card`, { signal });
    const json = asJsonMap(reply.card);
    const { own, is_following } = asJsonMap(json.follow);
    const follow = hear(creatorPageOwnerId({ json }), {
      isFollowing: is_following === true,
      isSelf: own === true,
    });
    return new CardView(json, { source, follow });
  }

  /** The contacts that stand in no card. */
  async fetchCardContacts(username: string): Promise<JsonObject[]> {
    const path = `/u/${encodeURIComponent(username)}/contacts`;
    return asJsonMapList((await this.#client.requestJson('GET', path)).items);
  }

  /** Counts a visit, or a tap on a block. Nobody waits for it, and a failure is nobody's concern. */
  recordHit(card: CardView, event: 'view' | 'click', blockId = 0): void {
    const username = cardOwnerUsername(card);
    if (!cardStatsEnabled(card) || isCardOwner(card) || username === '') return;
    if (event === 'click' && blockId <= 0) return;
    const body = { u: username, e: event, b: blockId, s: card.source };
    this.#client
      .requestJson('POST', '/api/app/v1/card-stats/hit', { body, requireOk: false, clearSessionOnEnd: false })
      .catch((error: unknown) => {
        if (!(error instanceof ApiError)) throw error;
      });
  }
}
