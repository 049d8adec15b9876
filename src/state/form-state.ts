import type { ApiError } from '../net/api-error.ts';
import type { Session } from '../net/session.ts';
import { confirmDropInput } from '../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../ui/layers/messages.tsx';
import type { SignedInClient } from './per-session.ts';
import { ScreenState } from './screen-state.ts';

/** Shows why a request has failed whose page the user has left since. */
export function tellWhoLeft(asker: Session, { message }: Pick<ApiError, 'message'>): void {
  // Another user may have signed in since: it was not their request.
  if (!asker.over.aborted) showSnackMessage(message);
}

/** Call it before something else replaces the page or its form. True when nothing typed is lost, or the user agrees. */
export const mayReplaceInput = async ({ unsavedForm }: ScreenState): Promise<boolean> =>
  !unsavedForm || confirmDropInput();

/** A form with a button that sends it. If that fails after the user has left the page, a message says why. */
export abstract class FormState extends ScreenState {
  protected readonly session: Session;

  constructor({ api }: { readonly api: SignedInClient }) {
    super();
    this.session = api.tokens.session;
  }

  /** False for a form with one line or a password: they are quickly typed again, so leaving asks nothing. */
  abstract override get isUnsaved(): boolean;

  protected override failedBehind(error: ApiError): void {
    tellWhoLeft(this.session, error);
  }
}
