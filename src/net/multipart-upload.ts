import type { JsonObject } from '../values/json.ts';
import { type ApiClient, decodeReply, type SessionOptions } from './api-client.ts';
import { sendWithStallWatchdog } from './stall-watchdog.ts';

export interface UploadFile {
  readonly fieldName: string;
  readonly fileName: string;
  readonly content: Blob | Uint8Array<ArrayBuffer>;
  /** Without one the content's own counts. */
  readonly type?: string;
}

/** In a list, a name may come several times. */
export type FormFields = Readonly<Record<string, string>> | readonly (readonly [string, string])[];

export interface MultipartOptions extends SessionOptions {
  readonly files?: readonly UploadFile[];
  readonly fields?: FormFields;
  readonly extraHeaders?: Readonly<Record<string, string>>;
  /** Never reports the whole: the upload is complete when the reply is there. */
  readonly onProgress?: (sent: number, total: number) => void;
  readonly signal?: AbortSignal;
}

const replyWindowMs = 180_000;

/** Posts a form with files in the user's session. */
export function uploadMultipart(
  client: ApiClient,
  path: string,
  options: MultipartOptions,
): Promise<JsonObject> {
  const form = buildMultipart(options.fields ?? {}, options.files ?? []);
  return client.withSession(async (token) => {
    const headers = client.headers({ 'content-type': form.contentType }, token);
    for (const [name, value] of Object.entries(options.extraHeaders ?? {}))
      headers[name.toLowerCase()] = value;
    const request = { method: 'POST', url: client.hosts.apiUri(path), headers, body: form.body };
    return decodeReply(await sendWithStallWatchdog(client, request, { ...options, replyWindowMs }));
  }, options);
}

// Quotes and line ends would end the name.
const quoted = (text: string) => text.replaceAll('"', '%22').replaceAll(/\r\n|\r|\n/g, '%0D%0A');

/** One body of known length; the browser's own form data would change line ends in the values. */
export function buildMultipart(
  fields: FormFields,
  files: readonly UploadFile[],
  boundary = `tavlo-${crypto.randomUUID()}`,
): { body: Blob; contentType: string } {
  const pieces: BlobPart[] = [];
  for (const [name, value] of Array.isArray(fields) ? fields : Object.entries(fields)) {
    pieces.push(
      `--${boundary}\r\nContent-Disposition: form-data; name="${quoted(name)}"\r\n\r\n${value}\r\n`,
    );
  }
  for (const file of files) {
    const names = `name="${quoted(file.fieldName)}"; filename="${quoted(file.fileName)}"`;
    const own = file.content instanceof Blob ? file.content.type : '';
    const type = (file.type ?? own).replaceAll(/[\r\n]/g, '') || 'application/octet-stream';
    pieces.push(
      `--${boundary}\r\nContent-Disposition: form-data; ${names}\r\nContent-Type: ${type}\r\n\r\n`,
      file.content,
      '\r\n',
    );
  }
  pieces.push(`--${boundary}--\r\n`);
  return { body: new Blob(pieces), contentType: `multipart/form-data; boundary=${boundary}` };
}
