import { ArtworkApi } from '../../artwork/artwork-api.ts';
import { fetchImagePage, listPageOf } from '../../artwork/image-page.ts';
import type { Work } from '../../artwork/work.ts';
import { worksOf } from '../../artwork/work-store.ts';
import { aiPatienceMs } from '../../billing/ai-patience.ts';
import { fetchLinkedMediaImage } from '../../images/fetch-image.ts';
import type { ApiClient } from '../../net/api-client.ts';
import type { ListPage } from '../../state/paged-list.ts';
import { asJsonMapList, type JsonObject } from '../../values/json.ts';
import type { WorkAccess } from '../session/picture-sources.ts';
import type { CaptionRequest } from './captions/caption-request.ts';
import type { FocusLevels } from './captions/focus-levels.ts';

const focusPath = '/api/publish-caption/focus';

/** The requests of the publishing assistant and the photo editor. */
export class PublishApi implements WorkAccess {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  fetchPublishConfig(signal?: AbortSignal): Promise<JsonObject> {
    return this.client.requestJson('GET', '/api/app/v1/publish/config', { signal });
  }

  async fetchWorkDetail(workId: string): Promise<JsonObject> {
    await new ArtworkApi(this.client).fetchImageDetail(workId);
    return worksOf(this.client).ofId(workId).json.peek();
  }

  /** Loads a picture without the cache, so that nothing of the editor is stored on the phone. */
  fetchBytes(link: string): Promise<Uint8Array<ArrayBuffer>> {
    return fetchLinkedMediaImage(this.client, link);
  }

  /** The user's public works. */
  async fetchProfileWorks(cursor?: string, signal?: AbortSignal): Promise<ListPage<Work>> {
    const options = { query: { limit: '60' }, signal };
    return listPageOf(await fetchImagePage(this.client, '/api/profile/works', cursor, options));
  }

  /** The maximum price of an AI text, and the user's credits. */
  fetchAiEstimate(signal?: AbortSignal): Promise<JsonObject> {
    const query = { task: 'publish_caption' };
    return this.client.requestJson('GET', '/api/billing/ai/estimate', { query, signal });
  }

  /** Only AI texts cost credits. The key lets the service answer a repeated request with the first reply. */
  generate({ isAi, body }: CaptionRequest, key: string): Promise<JsonObject> {
    const client = isAi ? this.client.withTimeout(aiPatienceMs) : this.client;
    const path = isAi ? '/api/publish-caption' : '/api/publish-assist';
    const extraHeaders = { 'X-Tavlo-Idempotency-Key': key };
    return client.withSession((token) => client.sendJson('POST', path, { body, token, extraHeaders }));
  }

  /** The tags of works, and whether they agree. */
  publishAssistTags(imageIds: readonly string[], signal?: AbortSignal): Promise<JsonObject> {
    const body = { image_ids: imageIds, lang: 'zh' };
    return this.client.requestJson('POST', '/api/publish-assist/tags', { body, signal });
  }

  fetchFocusConfig(signal?: AbortSignal): Promise<JsonObject> {
    return this.client.requestJson('GET', focusPath, { signal });
  }

  saveFocus(focus: FocusLevels, preset: string): Promise<JsonObject> {
    const body = { focus, ...(preset && { focus_preset: preset }) };
    return this.client.requestJson('POST', focusPath, { body });
  }

  async fetchCaptionHistory(signal?: AbortSignal): Promise<readonly JsonObject[]> {
    const reply = await this.client.requestJson('GET', '/api/publish-caption/history', { signal });
    return asJsonMapList(reply.items);
  }
}
