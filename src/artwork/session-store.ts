import type { ApiClient } from '../net/api-client.ts';
import type { Session } from '../net/session.ts';

/**
 * Something that there is once in a session, for all screens. What a guest has seen stays when they sign in,
 * for the tap that asked for it; nothing of a session that has ended does.
 */
export function oncePerSession<T>(create: (api: ApiClient) => T): (api: ApiClient) => T {
  const known = new WeakMap<ApiClient, { session: Session; isSignedIn: boolean; made: T }>();
  return (api) => {
    const { session, isSignedIn } = api.tokens;
    const former = known.get(api);
    const stays = former && (former.session === session || (!former.isSignedIn && isSignedIn));
    const made = stays ? former.made : create(api);
    known.set(api, { session, isSignedIn, made });
    return made;
  };
}
