/*
 * Loads the documents that need consent, holds the user's tick, and sends the acceptance with the
 * token of the loaded requirement. A load has to fill the requirement before accept does anything.
 * Both report errors through run, whose handler ends the session here if the error says that it is
 * over.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { AccountStepsApi, type ConsentRequirement } from './account-steps-api.ts';

type ConsentApp = Pick<AppScope, 'api' | 'endSessionWithMessage'>;

/** Agreements have changed: the user reads and accepts them, or signs out. */
export class ConsentState extends ScreenState {
  readonly #app: ConsentApp;
  readonly #api: AccountStepsApi;
  readonly #onDone: () => void;
  readonly #requirement = signal<ConsentRequirement | undefined>(undefined);
  readonly requirement: ReadonlySignal<ConsentRequirement | undefined> = this.#requirement;
  readonly agreed = signal(false);

  constructor(app: ConsentApp, onDone: () => void) {
    super();
    this.#app = app;
    this.#api = new AccountStepsApi(app.api);
    this.#onDone = onDone;
  }

  async load(): Promise<void> {
    await this.run(() => this.#fetch(), this.#leaveEndedSession);
  }

  async accept(): Promise<void> {
    const requirement = this.#requirement.value;
    // Before the load there is no token to send, and a second tap during a request is dropped.
    if (!requirement || this.busy.value) return;
    if (!this.agreed.value) {
      this.showError('请先勾选“我已阅读并同意”。');
      return;
    }
    await this.run(
      async () => {
        await this.#api.acceptConsent(requirement.consentToken);
        // The user may have left during the request; the callback would then navigate from a page
        // that is gone.
        if (this.isShown) this.#onDone();
      },
      async (error) => {
        if (error.code !== 'consent_changed') return this.#leaveEndedSession(error);
        // Loads the new documents to show them with the message. If that fails, accepting the old ones is
        // simply refused again.
        await this.#fetch().catch(() => {});
        // False leaves the error unhandled, so its message is shown on the page.
        return false;
      },
    );
  }

  async #fetch(): Promise<void> {
    const requirement = await this.#api.fetchConsent(this.closed);
    // A requirement that asks for nothing is not stored: the page keeps its loading step until the
    // callback closes it.
    if (requirement.required) this.#requirement.value = requirement;
    else if (this.isShown) this.#onDone();
  }

  /**
   * An arrow function in a field, because run receives it without its object and it still needs
   * this.
   */
  readonly #leaveEndedSession = async (error: ApiError): Promise<boolean> => {
    if (error.isSessionEnded) await this.#app.endSessionWithMessage(error.message);
    return error.isSessionEnded;
  };
}
