import type { ApiClient } from '../net/api-client.ts';
import { ApiError } from '../net/api-error.ts';
import { asJsonMap, decodeJson } from '../net/json.ts';

const foreignImage = () => new ApiError(400, 'foreign_url', '不是 Tavlo 的图片地址。');

/** A picture or file of the service's own hosts. Only these ever see the session's token. */
export async function fetchAppImageBytes(
  api: ApiClient,
  url: URL,
  signal?: AbortSignal,
): Promise<Uint8Array<ArrayBuffer>> {
  if (!api.hosts.isServiceUrl(url)) throw foreignImage();
  return api.withSession((token) => fetchPicture(api, url, token, signal), {
    allowAnonymous: true,
    clearSessionOnEnd: false,
  });
}

/** A picture of the service or of an origin that it names for its media. */
export async function fetchImageBytes(
  api: ApiClient,
  url: URL,
  signal?: AbortSignal,
): Promise<Uint8Array<ArrayBuffer>> {
  if (api.hosts.isServiceUrl(url)) return fetchAppImageBytes(api, url, signal);
  if (!api.hosts.parseTrustedUrl(url.href)) throw foreignImage();
  return fetchPicture(api, url, undefined, signal);
}

async function fetchPicture(
  api: ApiClient,
  url: URL,
  token: string | undefined,
  signal: AbortSignal | undefined,
): Promise<Uint8Array<ArrayBuffer>> {
  const headers = api.headers({ accept: 'image/*' }, token);
  const { status, bytes } = await api.send({ method: 'GET', url, headers, signal });
  if (status === 200 && bytes.length > 0) return bytes;
  if (status !== 401) throw new ApiError(status, `http_${status}`, '图片加载失败。');
  const { code, message } = asJsonMap(decodeJson(bytes));
  throw new ApiError(
    401,
    typeof code === 'string' ? code : 'login_required',
    typeof message === 'string' ? message : '请先登录。',
  );
}
