import type { ReadonlySignal } from '@preact/signals';
import type { Session } from '../net/session.ts';
import { onChange } from './on-change.ts';

export interface SignedInClient {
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
  readonly api: SignedInClient;
  readonly session: ReadonlySignal<number>;
}

/**
 * Something that works on for the user while its screens are closed: one for all who ask, until the app has left the
 * session. Not until the session itself ends: what its requests hear then has yet to lead to the sign-in page.
 * `make` registers what undoes it. What sends in one session alone is `boundToSession`: the same user may have had to
 * begin another one, as by a new password, without the app's leaving.
 */
export function perUser<App extends UsedApp, T>(
  make: (app: App, register: (undo: () => void) => void) => T,
  { boundToSession = false } = {},
): (app: App) => T {
  const known = new WeakMap<object, { session: number; over: AbortSignal; made: T; close: () => void }>();
  return (app) => {
    const session = app.session.peek();
    const { over } = app.api.tokens.session;
    const held = known.get(app.api);
    if (held?.session === session && !(boundToSession && held.over.aborted)) return held.made;
    // Whoever asks has heard of the next user first.
    held?.close();
    const undos: (() => void)[] = [];
    const close = () => {
      for (const undo of undos.splice(0)) undo();
    };
    const made = make(app, (undo) => void undos.push(undo));
    undos.push(onChange(app.session, close));
    known.set(app.api, { session, over, made, close });
    return made;
  };
}
