import type { ApiClient } from '../../net/api-client.ts';
import { unreadableReply } from '../../net/api-error.ts';

/** The service's page that signs a browser in, by a code from the app. */
export const sessionPath = '/app/session';

/** An address that signs the service's pages in, once, and then shows the path. */
export async function requestWebSessionUrl(api: ApiClient, path: string, signal?: AbortSignal): Promise<URL> {
  const { code } = await api.requestJson('POST', '/api/app/v1/auth/web-session', { signal });
  if (typeof code !== 'string' || !code) throw unreadableReply(200);
  return api.hosts.apiUri(sessionPath, { code, next: path });
}
