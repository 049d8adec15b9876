import type { ApiClient } from '../net/api-client.ts';
import { ApiError, type JsonObject } from '../net/api-error.ts';
import { asJsonMap, asJsonMapList, isJsonObject, textOrEmpty } from '../net/json.ts';
import { type UploadFile, uploadMultipart } from '../net/multipart-upload.ts';
import type { PickedImage } from '../platform/dependencies.ts';
import type { UploadQueueItem } from './queue/upload-item.ts';

type OnProgress = (sent: number, total: number) => void;
const draftPath = (id: string) => `/api/upload-drafts/${encodeURIComponent(id)}`;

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

  /** Stores a picture that nobody but its owner sees, and gives its id. */
  async createDraft({ name, blob }: PickedImage, onProgress?: OnProgress): Promise<string> {
    const file: UploadFile = { fieldName: 'file', fileName: name, content: blob };
    const reply = await uploadMultipart(this.#api, '/api/upload-drafts', { files: [file], onProgress });
    const id = textOrEmpty(reply.draft_id);
    if (reply.persisted !== true || !id)
      throw new ApiError(502, 'draft_not_persisted', '图片暂存失败，请重试。');
    return id;
  }

  async deleteDraft(id: string): Promise<void> {
    await this.#api.requestJson('DELETE', draftPath(id));
  }

  /** Publishes the picture of a draft. */
  submit({ now, tags }: UploadQueueItem): Promise<JsonObject> {
    const fields = {
      ...(now.draftId && { from_draft: '1', upload_draft_id: now.draftId }),
      is_ai_artwork: now.isAiArtwork ? '1' : '0',
      watermark: now.watermark ? String(this.#watermarkMode) : '0',
      ...(now.trainingOptOut && { training_opt_out: '1' }),
      ...(now.originalArchive && { original_archive: '1' }),
      shooting_params_public: now.shootingParamsPublic ? '1' : '0',
      tags: [...tags.ids.value].join(','),
      pending_tags: '[]',
      rotation_degrees: String(now.rotationDegrees),
      ...(now.place?.placeId !== undefined && { place_id: String(now.place.placeId) }),
    };
    const extraHeaders = { 'X-Tavlo-Idempotency-Key': now.idempotencyKey };
    return uploadMultipart(this.#api, '/api/upload', { fields, extraHeaders });
  }

  /** What the service answered when it published a work under this key; nothing when it did not, or says so. */
  async findFinishedUpload(key: string): Promise<JsonObject | undefined> {
    const { items } = await this.#api.requestJson('GET', '/api/upload-idempotency', { query: { keys: key } });
    const entry = asJsonMapList(items).find((one) => one.key === key && one.state === 'done');
    return isJsonObject(entry?.response) && entry.response.ok === true ? entry.response : undefined;
  }

  async fetchStorageStatus(imageId: string): Promise<{ status: string; errorCode: string }> {
    const path = `/api/image/${encodeURIComponent(imageId)}/storage-status`;
    const reply = await this.#api.requestJson('GET', path);
    return { status: textOrEmpty(reply.status) || 'ready', errorCode: textOrEmpty(reply.error_code) };
  }
}
