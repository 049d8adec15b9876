import type { ApiClient, RequestOptions } from '../net/api-client.ts';
import { asJsonMapList, type JsonObject } from '../values/json.ts';
import type { Work } from './work.ts';
import { worksOf } from './work-store.ts';

/**
 * Asks for a reply that holds works, and reads it. `worksIn` turns a list of the reply into the works that
 * the whole app shares.
 */
export async function readWorks<T>(
  client: ApiClient,
  path: string,
  options: RequestOptions,
  read: (reply: JsonObject, worksIn: (list: unknown) => Work[]) => T,
): Promise<T> {
  const store = worksOf(client);
  const { asking } = store;
  const reply = await client.requestJson('GET', path, options);
  return read(reply, (list) => asJsonMapList(list).map((json) => store.put(json, asking)));
}
