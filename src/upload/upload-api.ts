import { fetchLinkedAppImage } from '../images/fetch-image.ts';
import type { ApiClient } from '../net/api-client.ts';
import { ApiError } from '../net/api-error.ts';
import { type FormFields, type UploadFile, uploadMultipart } from '../net/multipart-upload.ts';
import type { Session } from '../net/session.ts';
import {
  asJsonMap,
  asJsonMapList,
  isJsonObject,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../values/json.ts';
import { readLocalModelTags } from './local-model-tags.ts';
import { failureText } from './queue/upload-failures.ts';
import type { UploadItemFields } from './queue/upload-item.ts';
import { DirectRoute, directFailHeaders, type Transfer, type UploadedFile } from './transfer/direct-route.ts';
import { type OnProgress, ProgressMapper } from './transfer/progress-mapper.ts';
import { type DraftsSummary, readDraftsSummary, readStoredDraft, type StoredDraft } from './upload-draft.ts';

const draftPath = (id: string, part = '') => `/api/upload-drafts/${encodeURIComponent(id)}${part}`;

export interface RequestScope {
  /** The request fails when another session has begun since. */
  readonly session?: Session;
  readonly signal?: AbortSignal;
}

export interface TransferOptions extends RequestScope {
  readonly onProgress?: OnProgress;
  /** Called when the direct upload to the storage has failed, and the file is sent to the service instead. */
  readonly onBackupRoute?: () => void;
}

/** The requests for uploads. `fetchConfig` also sets how later files are sent and marked. */
export class UploadApi {
  readonly #api: ApiClient;
  readonly #direct: DirectRoute;
  #watermarkMode: 1 | 2 = 1;

  constructor(api: ApiClient, random: () => number = Math.random) {
    this.#api = api;
    this.#direct = new DirectRoute(api, random);
  }

  async fetchConfig(): Promise<JsonObject> {
    const config = await this.#api.requestJson('GET', '/api/app/v1/upload/config', { query: { lang: 'zh' } });
    this.#direct.configure(asJsonMap(config.direct_upload));
    this.#watermarkMode = config.watermark_on_mode === 2 ? 2 : 1;
    return config;
  }

  /** "required" is true when uploading needs a bound phone number. */
  fetchPhoneGate(): Promise<JsonObject> {
    return this.#api.requestJson('GET', '/api/app/v1/upload/phone-gate');
  }

  /** Whether the user may have originals kept untouched, and if not, why. */
  fetchOriginalArchiveEligibility(): Promise<JsonObject> {
    return this.#api.requestJson('GET', '/api/upload/original-archive/eligibility');
  }

  /** Stores a picture as a draft, which only its owner can see. */
  async createDraft(file: UploadedFile, options: TransferOptions = {}): Promise<StoredDraft> {
    const transfer = transferOf(options);
    const token = await this.#direct.upload(file, 'draft', transfer);
    let wasRejected = false;
    if (token) {
      try {
        return await this.#postDraft({ fields: [this.#tokenField(token)] }, transfer);
      } catch (error) {
        if (!(error instanceof ApiError) || !this.#direct.applyFallbackRule(error)) throw error;
        wasRejected = true;
      }
    }
    if (wasRejected || transfer.failNote) options.onBackupRoute?.();
    const sent = { fieldName: 'file', fileName: file.name, content: file.blob };
    return this.#postDraft({ files: [sent], extraHeaders: directFailHeaders(transfer) }, transfer);
  }

  #tokenField(token: string): readonly [string, string] {
    return [this.#direct.tokenField, JSON.stringify([token])];
  }

  async #postDraft(
    form: { fields?: FormFields; files?: UploadFile[]; extraHeaders?: Record<string, string> },
    { progress, session, signal }: Transfer,
  ): Promise<StoredDraft> {
    const options = { ...form, onProgress: progress.upTo(1), session, signal };
    const reply = await uploadMultipart(this.#api, '/api/upload-drafts', options);
    const draft = readStoredDraft(reply);
    if (reply.persisted !== true || !draft.draftId)
      throw new ApiError(502, 'draft_not_persisted', failureText('draft_not_persisted'));
    return draft;
  }

  /** Saves the user's choices for a draft. With `keepalive` the request survives the closing of the page. */
  async saveDraft(
    id: string,
    body: JsonObject,
    options: RequestScope & { keepalive?: boolean } = {},
  ): Promise<void> {
    await this.#api.requestJson('POST', draftPath(id), { body, ...options });
  }

  async deleteDraft(id: string, scope: RequestScope = {}): Promise<void> {
    await this.#api.requestJson('DELETE', draftPath(id), scope);
  }

  async listDrafts(scope: RequestScope = {}): Promise<DraftsSummary> {
    return readDraftsSummary(await this.#api.requestJson('GET', '/api/upload-drafts', scope));
  }

  /** Returns how many there were. */
  async deleteAllDrafts(scope: RequestScope = {}): Promise<number> {
    const { deleted } = await this.#api.requestJson('DELETE', '/api/upload-drafts', scope);
    return jsonIntOrNull(deleted) ?? 0;
  }

  fetchDraftFile(id: string, scope: RequestScope = {}): Promise<Uint8Array<ArrayBuffer>> {
    return fetchLinkedAppImage(this.#api, draftPath(id, '/file'), scope);
  }

  fetchDraftLighting(id: string, scope: RequestScope = {}): Promise<Uint8Array<ArrayBuffer>> {
    return fetchLinkedAppImage(this.#api, draftPath(id, '/lighting'), scope);
  }

  /** Returns the diagram's address. */
  async uploadDraftLighting(id: string, { name, blob }: UploadedFile, scope: RequestScope = {}) {
    const file = { fieldName: 'file', fileName: name, content: blob };
    const reply = await uploadMultipart(this.#api, draftPath(id, '/lighting'), { files: [file], ...scope });
    return textOrEmpty(reply.lighting_url);
  }

  async deleteDraftLighting(id: string, scope: RequestScope = {}): Promise<void> {
    await this.#api.requestJson('DELETE', draftPath(id, '/lighting'), scope);
  }

  /** The tags that the service recognises in a draft, after turning it. */
  fetchAutoTags(id: string, rotationDegrees: number, scope: RequestScope = {}): Promise<JsonObject> {
    const query = { rotation: String(rotationDegrees) };
    return this.#api.requestJson('GET', draftPath(id, '/auto-tags'), { query, ...scope });
  }

  /** The same by another model, for users who aren't content with the first one. */
  async localModelTags(id: string, scope: RequestScope = {}): Promise<JsonObject> {
    const fields = { draft_id: id, rotation_degrees: '0' };
    return readLocalModelTags(await uploadMultipart(this.#api, '/api/ai-local-tag', { fields, ...scope }));
  }

  /** Has an AI describe how to pose a person as in the picture. Each analysis costs credits. */
  async analyzePose({ name, blob }: UploadedFile, tagIds: readonly number[], scope: RequestScope = {}) {
    const files = [{ fieldName: 'image', fileName: name, content: blob! }];
    const fields = { tag_ids: tagIds.join(',') };
    return asJsonMap(
      (await uploadMultipart(this.#api, '/api/pose/analyze', { fields, files, ...scope })).pose,
    );
  }

  /** Tells the service that the user has seen its suggestions. */
  async ackPlaceSuggestions(id: string, scope: RequestScope = {}): Promise<void> {
    await this.#api.requestJson('GET', draftPath(id, '/place-suggestions'), {
      query: { ack: '1' },
      ...scope,
    });
  }

  /** Publishes a picture from its draft or, without one, from its own file. */
  async submit(
    item: UploadItemFields,
    tagIds: readonly number[],
    options: TransferOptions = {},
  ): Promise<JsonObject> {
    const transfer = transferOf(options);
    const { name, blob } = item.source;
    const isSent = !item.draftId && blob;
    const token = isSent ? await this.#direct.upload({ name, blob }, 'upload', transfer) : undefined;
    if (!token && transfer.failNote) options.onBackupRoute?.();
    try {
      return await uploadMultipart(this.#api, '/api/upload', {
        fields: [...(token ? [this.#tokenField(token)] : []), ...this.#workFields(item, tagIds)],
        files: isSent && !token ? [{ fieldName: 'files', fileName: name, content: blob }] : [],
        extraHeaders: {
          'X-Tavlo-Idempotency-Key': item.idempotencyKey,
          ...directFailHeaders(transfer),
        },
        onProgress: transfer.progress.upTo(1),
        session: transfer.session,
        signal: transfer.signal,
      });
    } catch (error) {
      if (token && error instanceof ApiError) this.#direct.applyFallbackRule(error);
      throw error;
    }
  }

  #workFields(item: UploadItemFields, tagIds: readonly number[]): [string, string][] {
    const { draftId, place } = item;
    const flag = (isOn: boolean) => (isOn ? '1' : '0');
    const fields: [string, string | false | undefined][] = [
      ['from_draft', draftId && '1'],
      ['upload_draft_id', draftId],
      ['is_ai_artwork', flag(item.isAiArtwork)],
      ['watermark', item.watermark ? String(this.#watermarkMode) : '0'],
      ['training_opt_out', item.trainingOptOut && '1'],
      ['original_archive', item.originalArchive && '1'],
      ['shooting_params_public', flag(item.shootingParamsPublic)],
      ['tags', tagIds.join(',')],
      ['pending_tags', '[]'],
      ['rotation_degrees', String(item.rotationDegrees)],
      ['place_id', place?.placeId !== undefined && String(place.placeId)],
      ['lighting_from_draft', draftId && item.lightingOnDraft && '1'],
    ];
    return fields.filter((field): field is [string, string] => typeof field[1] === 'string');
  }

  /** The service's reply to a finished upload with this key; `undefined` if there is none. */
  async findFinishedUpload(key: string, scope: RequestScope = {}): Promise<JsonObject | undefined> {
    const { state, response } = (await this.#findUpload(key, scope)) ?? {};
    return state === 'done' && isJsonObject(response) && response.ok === true ? response : undefined;
  }

  /** Whether the service has published a work under this key, or is still doing so. */
  async knowsUpload(key: string, scope: RequestScope = {}): Promise<boolean> {
    return (await this.#findUpload(key, scope)) !== undefined;
  }

  async #findUpload(key: string, scope: RequestScope): Promise<JsonObject | undefined> {
    const query = { keys: key };
    const { items } = await this.#api.requestJson('GET', '/api/upload-idempotency', { query, ...scope });
    return asJsonMapList(items).find((one) => one.key === key);
  }

  /**
   * How far the service is with a new work: "ready" and "failed" are final. An unknown work counts as ready.
   */
  async fetchStorageStatus(imageId: string, scope: RequestScope = {}) {
    const path = `/api/image/${encodeURIComponent(imageId)}/storage-status`;
    try {
      const reply = await this.#api.requestJson('GET', path, scope);
      return { status: textOrEmpty(reply.status) || 'ready', errorCode: textOrEmpty(reply.error_code) };
    } catch (error) {
      if (error instanceof ApiError && error.isGone) return { status: 'ready', errorCode: '' };
      throw error;
    }
  }
}

const transferOf = ({ onProgress, session, signal }: TransferOptions): Transfer => ({
  progress: new ProgressMapper(onProgress),
  session,
  signal,
  failNote: '',
});
