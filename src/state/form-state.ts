import type { ApiError } from '../net/api-error.ts';
import type { Session } from '../net/session.ts';
import { confirmDropInput } from '../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../ui/layers/messages.tsx';
import type { SignedInClient } from './per-session.ts';
import { ScreenState } from './screen-state.ts';

/** Why something has come to nothing, to who has left the page on which they asked for it. */
export function tellWhoLeft(asker: Session, { message }: ApiError): void {
  // Who has signed in since did not ask for it.
  if (!asker.over.aborted) showSnackMessage(message);
}

/** Something else is to stand where the page is, or in its form: true when nothing typed would be lost, or may be. */
export const mayReplaceInput = async ({ unsavedForm }: ScreenState): Promise<boolean> =>
  !unsavedForm || confirmDropInput();

/** A form that goes out when the user says so. Who has left it by the time that fails hears why. */
export abstract class FormState extends ScreenState {
  /** Whose form it is. */
  protected readonly session: Session;

  constructor({ api }: { readonly api: SignedInClient }) {
    super();
    this.session = api.tokens.session;
  }

  /** Nobody is asked about one line, or about a password: those are soon typed again. */
  abstract override get isUnsaved(): boolean;

  protected override failedBehind(error: ApiError): void {
    tellWhoLeft(this.session, error);
  }
}
