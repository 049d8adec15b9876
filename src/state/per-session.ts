import type { ReadonlySignal } from '@preact/signals';
import type { Session } from '../net/session.ts';
import { onChange } from './on-change.ts';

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

interface UsedApp {
  readonly api: object;
  readonly session: ReadonlySignal<number>;
}

/**
 * Something that works on for the user while its screens are closed: one for all who ask, until the app has left the
 * session. Not until the session itself ends: what its requests hear then has yet to lead to the sign-in page.
 * `make` registers what undoes it.
 */
export function perUser<App extends UsedApp, T>(
  make: (app: App, register: (undo: () => void) => void) => T,
): (app: App) => T {
  const known = new WeakMap<object, T>();
  return (app) => {
    const held = known.get(app.api);
    if (held) return held;
    const undos: (() => void)[] = [];
    const made = make(app, (undo) => void undos.push(undo));
    known.set(app.api, made);
    undos.push(
      onChange(app.session, () => {
        known.delete(app.api);
        for (const undo of undos.splice(0)) undo();
      }),
    );
    return made;
  };
}
