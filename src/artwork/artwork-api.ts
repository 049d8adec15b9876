import { type ApiClient, recordOf } from '../net/api-client.ts';
import { ApiError } from '../net/api-error.ts';
import { uploadMultipart } from '../net/multipart-upload.ts';
import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonIntOrNull,
  tells,
  textOrEmpty,
} from '../values/json.ts';
import { type ImagePlace, readImagePlace } from './places/image-place.ts';
import type { Work } from './work.ts';
import type { WorkOrigin } from './work-origin.ts';
import { worksOf } from './work-store.ts';

/** Whether the signed-in user follows somebody, and how many others do. */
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

/** The maker of a work, as the work's page shows them. */
export interface UploaderSummary {
  readonly userId: number;
  readonly displayName: string;
  readonly username: string;
  readonly avatarUrl: string;
}

/** `null` when the reply names no user. */
function readUploader(userId: number, user: JsonObject): UploaderSummary | null {
  if (Object.keys(user).length === 0) return null;
  const username = textOrEmpty(user.username);
  const displayName = textOrEmpty(user.display_name) || `@${username}`;
  return { userId, displayName, username, avatarUrl: textOrEmpty(user.avatar_url) };
}

/** One of the user's queues of references, to put a work into. */
export interface QueueChoice {
  readonly queueId: string;
  readonly name: string;
  readonly itemCount: number | undefined;
}

/** The owner's changes of a work, sent in one request. A mark that is left out stays as it is. */
export interface TagsAndMarks {
  readonly tags: readonly number[];
  readonly watermark?: boolean;
  readonly is_ai_artwork?: boolean;
}

export interface NewTag {
  readonly name: string;
  readonly parentId: number;
  /** The user wants the tag although there are similar ones. */
  readonly isConfirmed: boolean;
}

interface ViewerRequest extends WorkOrigin {
  readonly signal: AbortSignal;
}

const imagePath = (imageId: string, ...action: string[]) =>
  ['/api/image', encodeURIComponent(imageId), ...action].join('/');

/** For requests whose reply may lack `ok`: only `ok: false` counts as a failure. */
const lenient = { requireOk: false };

/** The requests about single works and the people who made them. */
export class ArtworkApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  /** Loads all that the service says of a work into its `Work` object. */
  async fetchImageDetail(imageId: string): Promise<void> {
    const works = worksOf(this.#client);
    const { asking } = works;
    const options = { ...lenient, query: { lang: 'zh' } };
    const reply = await this.#client.requestJson('GET', imagePath(imageId, 'detail'), options);
    works.put({ ...recordOf(reply, 'image'), image_id: imageId }, asking, { isDetail: true });
  }

  /**
   * Loads where a work was made into its `Work` object, unless the user has chosen another place meanwhile.
   */
  async fetchImagePlace(work: Work): Promise<void> {
    const before = work.place.peek();
    const { place } = await this.#client.requestJson('GET', imagePath(work.imageId, 'place'), lenient);
    if (work.place.peek() === before) work.setPlace(readImagePlace(place));
  }

  async fetchUploaderSummary(userId: number): Promise<UploaderSummary | null> {
    const { user } = await this.#client.requestJson('GET', `/api/profile/${userId}`, lenient);
    return readUploader(userId, asJsonMap(user));
  }

  async fetchFollowInfo(userId: number): Promise<FollowInfo> {
    return readFollowInfo(await this.#client.requestJson('GET', `/api/user/${userId}/follow`, lenient));
  }

  /** A work's picture in all sizes, and what stands beside it in the list from which it was opened. */
  fetchImageViewerItem(imageId: string, { source, query, signal }: ViewerRequest): Promise<JsonObject> {
    const path = `/api/app/v1/images/${encodeURIComponent(imageId)}/viewer`;
    const options = { ...lenient, query: { ...query, context: source, lang: 'zh' }, signal };
    return this.#client.requestJson('GET', path, options);
  }

  async setLike(imageId: string, on: boolean): Promise<{ liked: boolean; likeCount: number }> {
    const reply = await this.#client.requestJson(on ? 'POST' : 'DELETE', imagePath(imageId, 'like'));
    return { liked: reply.is_liked === true, likeCount: jsonIntOrNull(reply.like_count) ?? 0 };
  }

  /** Gives the new state. A reply that leaves it out means that the change was made as sent. */
  async setFavorite(imageId: string, on: boolean): Promise<boolean> {
    const reply = await this.#client.requestJson(on ? 'POST' : 'DELETE', imagePath(imageId, 'favorite'));
    return typeof reply.is_favorite === 'boolean' ? reply.is_favorite : on;
  }

  /** Gives the new state. A reply that leaves it out means that the change was made as sent. */
  async setFollow(userId: number, follow: boolean): Promise<FollowInfo> {
    const method = follow ? 'POST' : 'DELETE';
    const reply = await this.#client.requestJson(method, `/api/user/${userId}/follow`, lenient);
    const isFollowing = typeof reply.is_following === 'boolean' ? reply.is_following : follow;
    return { ...readFollowInfo(reply), isFollowing };
  }

  async deleteImage(imageId: string): Promise<void> {
    await this.#client.requestJson('DELETE', imagePath(imageId));
  }

  async uploadLighting(imageId: string, diagram: File): Promise<void> {
    const files = [{ fieldName: 'file', fileName: diagram.name, content: diagram }];
    await uploadMultipart(this.#client, imagePath(imageId, 'lighting'), { files });
  }

  async deleteLighting(imageId: string): Promise<void> {
    await this.#client.requestJson('DELETE', imagePath(imageId, 'lighting'));
  }

  async deletePoseAnalysis(imageId: string): Promise<void> {
    await this.#client.requestJson('DELETE', imagePath(imageId, 'pose'));
  }

  async fetchQueueChoices(signal?: AbortSignal): Promise<readonly QueueChoice[]> {
    const reply = await this.#client.requestJson('GET', '/api/reference-queues', { ...lenient, signal });
    return asJsonMapList(reply.queues).map(({ queue_id, name, item_count }) => ({
      queueId: textOrEmpty(queue_id),
      name: textOrEmpty(name),
      itemCount: jsonIntOrNull(item_count),
    }));
  }

  /** How many were added: none when the work was in there already. */
  async addToReferenceQueue(queueId: string, imageId: string): Promise<number> {
    const body = { image_ids: [imageId], reference_type: 'pose', lang: 'zh' };
    const path = `/api/reference-queues/${encodeURIComponent(queueId)}/items`;
    return jsonIntOrNull((await this.#client.requestJson('POST', path, { body })).added) ?? 0;
  }

  /** Gives the work as it is now. */
  async updateImageTags(imageId: string, { tags, ...marks }: TagsAndMarks): Promise<JsonObject> {
    const body = { tags, lang: 'zh', ...marks };
    return asJsonMap((await this.#client.requestJson('PUT', imagePath(imageId), { body })).image);
  }

  /** Gives the turned work; empty when the reply leaves it out. */
  async rotateImage(imageId: string, degrees: 90 | -90): Promise<JsonObject> {
    const options = { body: { degrees } };
    return asJsonMap((await this.#client.requestJson('POST', imagePath(imageId, 'rotate'), options)).image);
  }

  /** Whether everybody sees the camera settings; true unless the reply says `false`. */
  async fetchShootingParamsPublic(imageId: string, signal?: AbortSignal): Promise<boolean> {
    const path = imagePath(imageId, 'shooting-params');
    return (await this.#client.requestJson('GET', path, { signal })).public !== false;
  }

  /** Gives the new state. A reply that leaves it out means that the change was made as sent. */
  async setShootingParamsPublic(imageId: string, isPublic: boolean): Promise<boolean> {
    const options = { body: { public: isPublic } };
    const reply = await this.#client.requestJson('PUT', imagePath(imageId, 'shooting-params'), options);
    return tells(reply, 'public') ? reply.public !== false : isPublic;
  }

  /** `null` removes the place. Gives the place now; `undefined` when the reply says only that it is saved. */
  async setImagePlace(imageId: string, placeId: number | null): Promise<ImagePlace | null | undefined> {
    const path = imagePath(imageId, 'place');
    if (placeId === null) return readImagePlace((await this.#client.requestJson('DELETE', path)).place);
    const reply = await this.#client.requestJson('PUT', path, { body: { place_id: placeId } });
    return tells(reply, 'place') ? readImagePlace(reply.place) : undefined;
  }

  /** Gives the new tag's id. Its names in all languages come with the catalogue, once that is loaded anew. */
  async createTag(endpoint: string, { name, parentId, isConfirmed }: NewTag): Promise<number> {
    const body = { name, parent_tag_id: parentId, lang: 'zh', ...(isConfirmed && { confirm_new: 1 }) };
    const { tag } = await this.#client.requestJson('POST', endpoint, { body });
    const tagId = jsonIntOrNull(asJsonMap(tag).tag_id);
    if (tagId === undefined) throw new ApiError(502, 'bad_response', 'Tag 创建失败');
    return tagId;
  }
}
