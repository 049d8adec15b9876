import { hearingOfFollows } from '../../artwork/follows.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonDoubleOrNull,
  textOrEmpty,
} from '../../values/json.ts';
import { type CardSource, CardView } from '../model/card-view.ts';
import { cardOwnerUsername, cardStatsEnabled, creatorPageOwnerId, isCardOwner } from '../model/read-card.ts';

/** Which card to load. With a code, `username` is ignored. */
export interface CardAddress {
  /** The owner's name or user id. */
  readonly username: string;
  readonly code: string;
  readonly source: CardSource;
}

/** A picture of a card that the service has drawn. */
export interface RenderImage {
  readonly url: string;
  /** In pixels; 0 where the service doesn't say. */
  readonly width: number;
  readonly height: number;
}

/** Drawing takes the service longer than an ordinary reply. */
const drawingMs = 60_000;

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

  /** The contacts that a card hides until a visitor taps them. */
  async fetchCardContacts(username: string): Promise<JsonObject[]> {
    const path = `/u/${encodeURIComponent(username)}/contacts`;
    return asJsonMapList((await this.#client.requestJson('GET', path)).items);
  }

  /** Lets the service draw pictures; the kind says what is to be seen on them. */
  async fetchRender(
    kind: string,
    query: Readonly<Record<string, string>>,
    signal?: AbortSignal,
  ): Promise<RenderImage[]> {
    const path = `/api/app/v1/render/${kind}`;
    const { images } = await this.#client.withTimeout(drawingMs).requestJson('GET', path, { query, signal });
    const side = (value: unknown) => Math.trunc(jsonDoubleOrNull(value) ?? 0);
    return asJsonMapList(images).map(({ url, width, height }) => ({
      url: textOrEmpty(url),
      width: side(width),
      height: side(height),
    }));
  }

  /** The kinds of blocks that a long picture of the own card begins with. */
  async fetchLongImageBlocks(): Promise<string[]> {
    const reply = await this.#client.requestJson('GET', '/api/app/v1/creator/longimage/options');
    return asJsonMapList(reply.blocks)
      .filter(({ default_on }) => default_on !== false)
      .map(({ type }) => textOrEmpty(type))
      .filter((type) => type !== '');
  }

  /** What the card's own start page shows. */
  async fetchHome(signal?: AbortSignal): Promise<JsonObject> {
    return asJsonMap((await this.#client.requestJson('GET', '/api/app/v1/creator/home', { signal })).home);
  }

  /** The statistics of the user's own card for the last `days` days. */
  fetchStats(days: number, signal?: AbortSignal): Promise<JsonObject> {
    const query = { days: String(days) };
    return this.#client.requestJson('GET', '/api/creator/stats', { query, signal });
  }

  /** Counts a visit, or a tap on a block. It isn't awaited, and failures are ignored. */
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
