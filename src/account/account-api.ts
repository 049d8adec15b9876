/*
 * Turns two replies into one account summary. The requests run one after the other, because the id
 * from the first is part of the second one's path; the first also supplies the handle when the
 * profile has no username.
 */
import type { AccountSummary } from '../app-scope.ts';
import type { ApiClient } from '../net/api-client.ts';
import { unreadableReply } from '../net/api-error.ts';
import { asJsonMap, jsonToDouble, textOrEmpty } from '../values/json.ts';

/** The signed-in user, by two requests: the first tells the id, the second the profile of that id. */
export async function fetchAccountSummary(api: ApiClient): Promise<AccountSummary> {
  const options = { clearSessionOnEnd: false };
  const own = await api.requestJson('GET', '/api/user/handle', options);
  const uid = Math.trunc(jsonToDouble(own.uid));
  // Truncation comes first, so an id of 0.9 has become 0 and is refused here, before it gets into
  // a path.
  if (uid <= 0) throw unreadableReply(200);
  const profile = await api.requestJson('GET', `/api/profile/${uid}`, options);
  const user = asJsonMap(profile.user);
  return {
    uid,
    displayName: textOrEmpty(user.display_name),
    handle: textOrEmpty(user.username ?? own.handle),
    avatarUrl: typeof user.avatar_url === 'string' ? api.hosts.parseTrustedUrl(user.avatar_url) : undefined,
  };
}
