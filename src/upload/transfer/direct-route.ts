import type { ApiClient } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import { buildMultipart } from '../../net/multipart-upload.ts';
import type { Session } from '../../net/session.ts';
import { sendWithStallWatchdog } from '../../net/stall-watchdog.ts';
import { parseUrl } from '../../platform/parse-url.ts';
import { asJsonMap, asStringList, type JsonObject, jsonIntOr, textOrEmpty } from '../../values/json.ts';
import type { ProgressMapper } from './progress-mapper.ts';

const replyWindowMs = 90_000;
const pausesMs = [1_500, 4_000];
const offMs = 600_000;
/** The storage's share of the progress bar. The rest is for the service's reply. */
const storageShare = 0.9;
const rejectedTokens = [
  'direct_upload_disabled',
  'direct_upload_ticket_invalid',
  'direct_upload_object_missing',
  'direct_upload_object_mismatch',
  'direct_upload_unavailable',
];
const contentTypes: Readonly<Record<string, string>> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  tif: 'image/tiff',
  tiff: 'image/tiff',
  bmp: 'image/bmp',
};
const letters = 'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789';

export interface UploadedFile {
  readonly name: string;
  readonly blob: Blob;
}

/** The state of one upload, shared by its requests. */
export interface Transfer {
  readonly progress: ProgressMapper;
  readonly session?: Session;
  readonly signal?: AbortSignal;
  /** Why the direct upload failed, for the service's statistics. */
  failNote: string;
}

/** By the file's ending, as the browser's own type may differ. */
export function directContentType(fileName: string): string | undefined {
  const dot = fileName.lastIndexOf('.');
  return dot < 0 ? undefined : contentTypes[fileName.slice(dot + 1).toLowerCase()];
}

/** Without characters that a header can't have. */
export function directFailHeaders({ failNote }: Transfer): Record<string, string> {
  const note = failNote.replaceAll(/[^A-Za-z0-9_.;-]/g, '').slice(0, 100);
  return note ? { 'X-Tavlo-Direct-Fail': note } : {};
}

/**
 * Sends files straight to the service's storage, which is faster; the service then gets a token instead of
 * the file. If anything fails here, the file is sent to the service as usual.
 */
export class DirectRoute {
  readonly #api: ApiClient;
  readonly #random: () => number;
  #config: JsonObject | undefined;
  #offUntil = 0;

  constructor(api: ApiClient, random: () => number) {
    this.#api = api;
    this.#random = random;
  }

  /** Takes the service's latest settings, which may switch the direct route off. */
  configure(config: JsonObject): void {
    this.#config = config.enabled === true ? config : undefined;
  }

  /** The form field that carries a token. */
  get tokenField(): string {
    return textOrEmpty(this.#config?.token_field) || 'direct_tokens';
  }

  #takes({ name, blob }: UploadedFile): boolean {
    if (!this.#config || this.#api.clock.now() < this.#offUntil || blob.size < 1) return false;
    const largest = jsonIntOr(this.#config.max_bytes, 0);
    const allowed = asStringList(this.#config.content_types).map((type) => type.toLowerCase());
    return (largest <= 0 || blob.size <= largest) && allowed.includes(directContentType(name) ?? 'none');
  }

  /** The token of the stored file; `undefined` when the file has to be sent to the service itself. */
  async upload(
    file: UploadedFile,
    purpose: 'draft' | 'upload',
    transfer: Transfer,
  ): Promise<string | undefined> {
    if (!this.#takes(file)) return undefined;
    const ticket = await this.#fetchTicket(file, purpose, transfer);
    if (!ticket) return undefined;
    for (let attempt = 0; ; attempt++) {
      try {
        await this.#postToStorage(ticket, file, transfer);
        return ticket.token;
      } catch (error) {
        if (!(error instanceof ApiError)) throw error;
        transfer.failNote = `${error.status};${textOrEmpty(error.details.oss_code) || error.code}`;
        const pauseMs = pausesMs[attempt];
        if (error.status < 500 || pauseMs === undefined) return undefined;
        await new Promise((resolve) => setTimeout(resolve, pauseMs));
        transfer.signal?.throwIfAborted();
      }
    }
  }

  async #fetchTicket(file: UploadedFile, purpose: string, { session, signal }: Transfer) {
    const body = {
      filename: file.name,
      size: file.blob.size,
      content_type: directContentType(file.name),
      purpose,
    };
    try {
      const path = textOrEmpty(this.#config?.ticket_url) || '/api/upload/direct-ticket';
      const reply = await this.#api.requestJson('POST', path, { body, session, signal });
      const upload = asJsonMap(reply.upload);
      const url = parseUrl(textOrEmpty(upload.url));
      const token = textOrEmpty(reply.token);
      return token && url && /^https?:$/.test(url.protocol) ? { token, url, upload } : undefined;
    } catch (error) {
      if (error instanceof ApiError) return undefined;
      throw error;
    }
  }

  async #postToStorage(
    { url, upload }: { url: URL; upload: JsonObject },
    { name, blob }: UploadedFile,
    { progress, signal }: Transfer,
  ): Promise<void> {
    const fields = (Array.isArray(upload.fields) ? upload.fields : []).flatMap((field): [string, string][] =>
      Array.isArray(field) && field.length === 2 ? [[textOrEmpty(field[0]), textOrEmpty(field[1])]] : [],
    );
    const named = fields.findLast(([field, value]) => field.toLowerCase() === 'content-type' && value);
    const file = {
      fieldName: textOrEmpty(upload.file_field) || 'file',
      fileName: name,
      content: blob,
      type: named?.[1] ?? directContentType(name),
    };
    const letter = () => letters[Math.floor(this.#random() * letters.length)];
    const boundary = `tavlo-direct-${Array.from({ length: 32 }, letter).join('')}`;
    const { body, contentType } = buildMultipart(fields, [file], boundary);
    // The storage is run by others: it gets no data about the user.
    const headers = { 'content-type': contentType, 'user-agent': this.#api.userAgent };
    const watched = { replyWindowMs, signal, onProgress: progress.upTo(storageShare) };
    const reply = await sendWithStallWatchdog(
      this.#api,
      { method: 'POST', url, headers, body },
      watched,
    ).catch((error: unknown) => {
      throw error instanceof ApiError ? storageUnreached(error) : error;
    });
    if (reply.status >= 200 && reply.status <= 299) return;
    const code = /<Code>([A-Za-z0-9_.-]{1,64})<\/Code>/.exec(new TextDecoder().decode(reply.bytes))?.[1];
    throw new ApiError(reply.status, `direct_upload_oss_${reply.status}`, '图片上传失败，请重试。', {
      oss_code: code ?? '',
    });
  }

  /** Whether the service has refused the token. The direct route is then off for a while. */
  applyFallbackRule({ status, code }: ApiError): boolean {
    if (!this.#config) return false;
    const own = asStringList(this.#config.fallback_codes);
    const isRejected =
      status >= 400 && status <= 499 && (own.length > 0 ? own : rejectedTokens).includes(code);
    if (isRejected) this.#offUntil = this.#api.clock.now() + offMs;
    return isRejected;
  }
}

function storageUnreached({ details }: ApiError): ApiError {
  if (details.stalled === true)
    return new ApiError(0, 'direct_upload_oss_timeout', '图片上传超时，请检查网络后重试。', {
      oss_code: 'stalled',
    });
  return new ApiError(0, 'direct_upload_oss_network', '网络连接失败，请检查网络后重试。', {
    oss_code: textOrEmpty(details.cause) || 'network',
  });
}
