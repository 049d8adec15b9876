import type { Session } from '../net/session.ts';

interface SignedInClient {
  readonly tokens: { readonly session: Session };
}

/**
 * Something that there is once in each session, for all screens: made when it is first asked for, and never seen
 * by the next user. With `guestStays`, what a guest has seen stays when they sign in, for the tap that asked for it.
 */
export function perSession<Client extends SignedInClient, T>(
  make: (client: Client) => T,
  { guestStays = false } = {},
): (client: Client) => T {
  const known = new WeakMap<Session, T>();
  return (client) => {
    const { session } = client.tokens;
    const left = guestStays && session.guest ? known.get(session.guest) : undefined;
    const made = known.get(session) ?? left ?? make(client);
    known.set(session, made);
    return made;
  };
}
