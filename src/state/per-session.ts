import type { ReadonlySignal } from '@preact/signals';
import type { Session } from '../net/session.ts';
import { onChange } from './on-change.ts';

export interface SignedInClient {
  readonly tokens: { readonly session: Session };
}

/**
 * One value for each session, shared by all screens: made when it is first needed, and never seen by the next user.
 * With `guestStays` a guest who signs in keeps theirs: the tap that asked them to sign in goes on with it.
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
 * One value for each signed-in user, which outlives its screens: a chosen filter, or what works on, such as payments.
 * `make` registers what closes it. That happens when the app leaves the session, not yet when the service ends it: the
 * failing requests still have to lead to the sign-in page. With `boundToSession` the user gets a new one in each
 * `Session`: a changed password can begin another without the app leaving.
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
    // The caller may hear of a new session before this one's `onChange` does.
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
