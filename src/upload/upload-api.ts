import type { ApiClient } from '../net/api-client.ts';
import type { JsonObject } from '../net/api-error.ts';
import { asJsonMap } from '../net/json.ts';

/** What the service says about uploads; the last configuration counts for those that follow. */
export class UploadApi {
  readonly #api: ApiClient;
  #watermarkMode: 1 | 2 = 1;
  #directUpload: JsonObject | undefined;

  constructor(api: ApiClient) {
    this.#api = api;
  }

  get watermarkMode(): 1 | 2 {
    return this.#watermarkMode;
  }

  /** How to send files straight to the storage; none while the service has that switched off. */
  get directUpload(): JsonObject | undefined {
    return this.#directUpload;
  }

  async fetchConfig(): Promise<JsonObject> {
    const config = await this.#api.requestJson('GET', '/api/app/v1/upload/config', { query: { lang: 'zh' } });
    const direct = asJsonMap(config.direct_upload);
    this.#directUpload = direct.enabled === true ? direct : undefined;
    this.#watermarkMode = config.watermark_on_mode === 2 ? 2 : 1;
    return config;
  }

  /** "required" is true when uploading needs a bound phone number. */
  fetchPhoneGate(): Promise<JsonObject> {
    return this.#api.requestJson('GET', '/api/app/v1/upload/phone-gate');
  }
}
