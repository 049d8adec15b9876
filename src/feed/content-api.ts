import type { ApiClient } from '../net/api-client.ts';
import type { JsonObject } from '../net/api-error.ts';
import { asJsonMapList, jsonIntOrNull } from '../net/json.ts';

export interface ArticlePage {
  readonly items: readonly JsonObject[];
  readonly page: number;
  readonly hasMore: boolean;
}

export class ContentApi {
  readonly #api: ApiClient;

  constructor(api: ApiClient) {
    this.#api = api;
  }

  async fetchArticles(page: number, signal?: AbortSignal): Promise<ArticlePage> {
    const options = { requireOk: false, query: { page: String(page) }, signal };
    const reply = await this.#api.requestJson('GET', '/api/app/v1/articles', options);
    return {
      items: asJsonMapList(reply.items),
      page: jsonIntOrNull(reply.page) ?? page,
      hasMore: reply.has_more === true,
    };
  }
}
