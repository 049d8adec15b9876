import { hearingOfFollows } from '../artwork/follows.ts';
import { fetchImagePage, type ImagePage } from '../artwork/image-page.ts';
import { readWorks } from '../artwork/read-works.ts';
import type { Work } from '../artwork/work.ts';
import type { ApiClient } from '../net/api-client.ts';
import { unreadableReply } from '../net/api-error.ts';
import { asJsonMapList, type JsonObject, jsonIntOrNull, textOrEmpty } from '../values/json.ts';
import { type LibraryStatus, readLibraryStatus } from './library/library-status.ts';
import { type ProfileRecord, readProfile } from './profile/profile-record.ts';

/** A work's place on a board. The score belongs to the board, not to the work. */
export interface RankedWork {
  readonly work: Work;
  /** The likes that brought it here; 0 when the board doesn't count them. */
  readonly score: number;
}

/** The newest works first, or the oldest. */
export type LibrarySort = 'newest' | 'oldest';

/** The requests about users and their lists, the boards, and the user's private library. */
export class ProfileApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  /** The id of the signed-in user. */
  async fetchOwnUserId(signal?: AbortSignal): Promise<number> {
    const reply = await this.#client.requestJson('GET', '/api/user/handle', { signal });
    const uid = jsonIntOrNull(reply.uid) ?? 0;
    if (uid <= 0) throw unreadableReply(200);
    return uid;
  }

  async fetchProfile(userId: number, signal?: AbortSignal): Promise<ProfileRecord> {
    const hear = hearingOfFollows(this.#client);
    const reply = await this.#client.requestJson('GET', `/api/app/v1/profile/${userId}`, { signal });
    const profile = readProfile(reply, this.#client.tokens.isSignedIn);
    const { counts, isFollowing, isOwn } = profile;
    hear(profile.userId, { isFollowing, isSelf: isOwn, followerCount: counts.followers });
    return profile;
  }

  /** One page of a profile's list. `path` comes from the profile's reply. */
  fetchListPage(path: string, cursor?: string, signal?: AbortSignal): Promise<ImagePage> {
    return fetchImagePage(this.#client, path, cursor, { requireOk: false, signal });
  }

  async fetchFollowingCount(signal?: AbortSignal): Promise<number> {
    const reply = await this.#client.requestJson('GET', '/api/app/v1/following', { signal });
    return jsonIntOrNull(reply.following_count) ?? 0;
  }

  fetchRanking(mode: string, signal?: AbortSignal): Promise<readonly RankedWork[]> {
    const options = { query: { mode, lang: 'zh' }, signal };
    return readWorks(this.#client, '/api/ranking', options, ({ items }, worksIn) =>
      asJsonMapList(items).flatMap((item) => worksIn([item]).map((work) => ({ work, score: scoreOf(item) }))),
    );
  }

  fetchLibraryPage(
    sort: LibrarySort,
    cursor?: string,
    signal?: AbortSignal,
  ): Promise<ImagePage & { readonly status: LibraryStatus }> {
    const options = { query: { sort }, signal };
    return fetchImagePage(this.#client, '/api/library', cursor, options, readLibraryStatus);
  }

  /** Shows works of the library to everybody. Gives what the service says of it, if anything. */
  async releaseToPublic(imageIds: readonly string[]): Promise<string> {
    const body = { image_ids: imageIds };
    return textOrEmpty(
      (await this.#client.requestJson('POST', '/api/library/release', { body })).review_message,
    );
  }
}

const scoreOf = ({ rank_score }: JsonObject) =>
  typeof rank_score === 'number' && rank_score > 0 ? Math.min(Math.trunc(rank_score), 9999) : 0;
