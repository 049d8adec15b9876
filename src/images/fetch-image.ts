import type { ApiClient } from '../net/api-client.ts';
import { ApiError, refusedReply } from '../net/api-error.ts';
import type { Session } from '../net/session.ts';
import type { FullReply, OutgoingRequest } from '../net/transport.ts';
import { parseUrl } from '../platform/parse-url.ts';
import { asJsonMap, decodeJson } from '../values/json.ts';
import type { PictureBytes } from './download-queue.ts';
import { largeFile, lightenPicture } from './pixels/lighten-picture.ts';
import type { TaggedPicture } from './replaceable-pictures.ts';

const foreignImage = () => new ApiError(400, 'foreign_url', '不是 Tavlo 的图片地址。');

/** A picture or file of the service's own hosts. Only these ever see the session's token. */
export async function fetchAppImageBytes(
  api: ApiClient,
  url: URL,
  signal?: AbortSignal,
): Promise<Uint8Array<ArrayBuffer>> {
  if (!api.hosts.isServiceUrl(url)) throw foreignImage();
  return (await fetchImage(api, url, { signal })).bytes;
}

/** The same for a link in a reply. */
export async function fetchLinkedAppImage(
  api: ApiClient,
  link: string,
  scope: Pick<PictureOptions, 'session' | 'signal'> = {},
): Promise<Uint8Array<ArrayBuffer>> {
  const url = api.hosts.parseTrustedUrl(link);
  if (!url) throw new ApiError(400, 'bad_url', '图片地址不正确。');
  if (!api.hosts.isServiceUrl(url)) throw foreignImage();
  return (await fetchImage(api, url, scope)).bytes;
}

/** A picture of the service or of an origin that it names for its media. */
export async function fetchImageBytes(
  api: ApiClient,
  url: URL,
  signal?: AbortSignal,
): Promise<Uint8Array<ArrayBuffer>> {
  return (await fetchImage(api, url, { signal })).bytes;
}

/** The same for a link in a reply, which may be a path. */
export function fetchLinkedMediaImage(
  api: ApiClient,
  link: string,
  signal?: AbortSignal,
): Promise<Uint8Array<ArrayBuffer>> {
  const { hosts } = api;
  // An address that is not allowed goes on too: `fetchImageBytes` refuses it, with the right message.
  const address = hosts.parseTrustedUrl(link) ?? parseUrl(link, hosts.apiBaseUri) ?? new URL('about:blank');
  return fetchImageBytes(api, address, signal);
}

/** The same for showing the picture: a camera's original is made smaller. */
export async function fetchShownImage(api: ApiClient, url: URL, signal: AbortSignal): Promise<PictureBytes> {
  const { bytes, file } = await fetchImage(api, url, { signal, fileFrom: largeFile });
  return file ? lightenPicture(file, signal) : bytes;
}

/** The same for a picture that may have been replaced under its address; `undefined` while it has `knownTag`. */
export async function fetchImageIfChanged(
  api: ApiClient,
  url: URL,
  signal: AbortSignal,
  knownTag: string | undefined,
): Promise<TaggedPicture | undefined> {
  const reply = await fetchImage(api, url, { signal, fileFrom: largeFile, knownTag });
  if (reply.status === 304) return undefined;
  const bytes = reply.file ? await lightenPicture(reply.file, signal) : reply.bytes;
  return { tag: reply.header('etag') ?? '', bytes };
}

interface PictureOptions extends Pick<OutgoingRequest, 'signal' | 'fileFrom'> {
  readonly knownTag?: string;
  readonly session?: Session;
}

async function fetchImage(
  api: ApiClient,
  url: URL,
  { session, ...options }: PictureOptions,
): Promise<FullReply> {
  if (api.hosts.isServiceUrl(url)) {
    return api.withSession((token) => fetchPicture(api, url, token, options), {
      allowAnonymous: true,
      clearSessionOnEnd: false,
      session,
    });
  }
  if (!api.hosts.parseTrustedUrl(url.href)) throw foreignImage();
  return fetchPicture(api, url, undefined, options);
}

async function fetchPicture(
  api: ApiClient,
  url: URL,
  token: string | undefined,
  { knownTag, ...options }: Omit<PictureOptions, 'session'>,
): Promise<FullReply> {
  const headers = api.headers({ accept: 'image/*', ...(knownTag && { 'if-none-match': knownTag }) }, token);
  const reply = await api.send({ method: 'GET', url, headers, ...options });
  const { status, bytes } = reply;
  if (status === 304 && knownTag) return reply;
  if (status === 200 && (reply.file || bytes.length > 0)) return reply;
  if (status !== 401) throw new ApiError(status, `http_${status}`, '图片加载失败。');
  throw refusedReply(401, {
    code: 'login_required',
    message: '请先登录。',
    ...asJsonMap(decodeJson(bytes)),
  });
}
