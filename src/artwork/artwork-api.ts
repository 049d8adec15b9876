import type { ApiClient } from '../net/api-client.ts';
import type { JsonObject } from '../net/api-error.ts';
import { jsonIntOrNull } from '../net/json.ts';

/** How the user stands to another one. */
export interface FollowInfo {
  readonly isFollowing: boolean;
  readonly isSelf: boolean;
  readonly followerCount: number | undefined;
}

export const readFollowInfo = (reply: JsonObject): FollowInfo => ({
  isFollowing: reply.is_following === true,
  isSelf: reply.is_self === true,
  followerCount: jsonIntOrNull(reply.follower_count),
});

const imagePath = (imageId: string, action: string) => `/api/image/${encodeURIComponent(imageId)}/${action}`;

/** The requests about single works and the people who made them. */
export class ArtworkApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  async setLike(imageId: string, on: boolean): Promise<{ liked: boolean; likeCount: number }> {
    const reply = await this.#client.requestJson(on ? 'POST' : 'DELETE', imagePath(imageId, 'like'));
    return { liked: reply.is_liked === true, likeCount: jsonIntOrNull(reply.like_count) ?? 0 };
  }

  /** Gives what counts now; a reply that doesn't say it has done as asked. */
  async setFavorite(imageId: string, on: boolean): Promise<boolean> {
    const reply = await this.#client.requestJson(on ? 'POST' : 'DELETE', imagePath(imageId, 'favorite'));
    return typeof reply.is_favorite === 'boolean' ? reply.is_favorite : on;
  }

  async setFollow(userId: number, follow: boolean): Promise<FollowInfo> {
    const method = follow ? 'POST' : 'DELETE';
    return readFollowInfo(await this.#client.requestJson(method, `/api/user/${userId}/follow`));
  }
}
