import type { ApiError } from '../net/api-error.ts';
import type { Session } from '../net/session.ts';
import { showSnackMessage } from '../ui/layers/messages.tsx';
import type { SignedInClient } from './per-session.ts';
import { ScreenState } from './screen-state.ts';

/** Why something has come to nothing, to who has left the page on which they asked for it. */
export function tellWhoLeft(asker: Session, { message }: ApiError): void {
  // Who has signed in since did not ask for it.
  if (!asker.over.aborted) showSnackMessage(message);
}

/** A form that goes out when the user says so. Who has left it by the time that fails hears why. */
export abstract class FormState extends ScreenState {
  /** Whose form it is. */
  protected readonly session: Session;

  constructor({ api }: { readonly api: SignedInClient }) {
    super();
    this.session = api.tokens.session;
  }

  protected override failedBehind(error: ApiError): void {
    tellWhoLeft(this.session, error);
  }
}
