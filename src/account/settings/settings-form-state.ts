import type { AppScope } from '../../app-scope.ts';
import type { ApiError } from '../../net/api-error.ts';
import type { Session } from '../../net/session.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';

export type SettingsFormApp = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;

/** A form about the account. Who has left it by the time it fails hears that nothing was changed or sent. */
export abstract class SettingsFormState extends ScreenState {
  readonly #session: Session;

  constructor({ api }: Pick<SettingsFormApp, 'api'>) {
    super();
    this.#session = api.tokens.session;
  }

  protected override failedBehind({ message }: ApiError): void {
    // Who has signed in since did not ask for it.
    if (!this.#session.over.aborted) showSnackMessage(message);
  }
}
