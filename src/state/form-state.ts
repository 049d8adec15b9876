import type { ApiError } from '../net/api-error.ts';
import type { Session } from '../net/session.ts';
import { showSnackMessage } from '../ui/layers/messages.tsx';
import type { SignedInClient } from './per-session.ts';
import { ScreenState } from './screen-state.ts';

/** A form that goes out when the user says so. Who has left it by the time that fails hears why. */
export abstract class FormState extends ScreenState {
  /** Whose form it is. */
  protected readonly session: Session;

  constructor({ api }: { readonly api: SignedInClient }) {
    super();
    this.session = api.tokens.session;
  }

  protected override failedBehind({ message }: ApiError): void {
    // Who has signed in since did not ask for it.
    if (!this.session.over.aborted) showSnackMessage(message);
  }
}
