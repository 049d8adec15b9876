/*
 * Asks the service for a random selection of pictures and turns the reply into URLs, keeping only
 * those that `parseTrustedUrl` accepts.
 */
import type { ApiClient } from '../net/api-client.ts';
import { asJsonMap, asJsonMapList, decodeJson, textOrEmpty } from '../values/json.ts';

/** Random works of the service, for walls and empty states. Bad replies give no pictures. */
export async function fetchRandomImageUrls(
  api: ApiClient,
  count: number,
  options: { readonly random: () => number; readonly lowDataMode: boolean },
): Promise<URL[]> {
  // With low data on, a `count` of 20 asks for 8, while 5 stays 5.
  const text = await api.fetchPlainText('/api/images', {
    sort: 'random',
    seed: String(Math.floor(options.random() * 2_147_483_647)),
    limit: String(options.lowDataMode ? Math.min(count, 8) : count),
    lang: 'zh',
  });
  return asJsonMapList(asJsonMap(decodeJson(text)).items)
    .map((item) => api.hosts.parseTrustedUrl(textOrEmpty(item.thumb_url ?? item.image_url)))
    .filter((url) => url !== undefined);
}
