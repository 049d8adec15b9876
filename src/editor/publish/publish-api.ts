import { ArtworkApi } from '../../artwork/artwork-api.ts';
import { worksOf } from '../../artwork/work-store.ts';
import { fetchLinkedImageBytes } from '../../images/fetch-image.ts';
import type { ApiClient } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';
import type { WorkAccess } from '../session/picture-sources.ts';

/** The requests of the publishing assistant and its editor. */
export class PublishApi implements WorkAccess {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  fetchPublishConfig(signal?: AbortSignal): Promise<JsonObject> {
    return this.#client.requestJson('GET', '/api/app/v1/publish/config', { signal });
  }

  async fetchWorkDetail(workId: string): Promise<JsonObject> {
    await new ArtworkApi(this.#client).fetchImageDetail(workId);
    return worksOf(this.#client).ofId(workId).json.peek();
  }

  /** Straight from the service: no picture of the editor is stored on the phone. */
  fetchBytes(link: string): Promise<Uint8Array<ArrayBuffer>> {
    return fetchLinkedImageBytes(this.#client, link);
  }
}
