/*
 * Loads the choices for a new user's profile, collects the answers in signals and saves them. The
 * page edits nickname and gender directly, while occupations change only through toggleOccupation.
 * Both load and submit call the onDone callback only if the page is still shown.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { AccountStepsApi, type ProfileSetupRequirement } from './account-steps-api.ts';

type ProfileSetupApp = Pick<
  AppScope,
  'api' | 'endSessionWithMessage' | 'handleApiErrorWithRecovery' | 'refreshAccount'
>;

/** The last step of a sign-up: who the new user is. */
export class ProfileSetupState extends ScreenState {
  readonly #app: ProfileSetupApp;
  readonly #api: AccountStepsApi;
  readonly #onDone: () => void;
  readonly #requirement = signal<ProfileSetupRequirement | undefined>(undefined);
  readonly #occupations = signal<readonly string[]>([]);
  readonly requirement: ReadonlySignal<ProfileSetupRequirement | undefined> = this.#requirement;
  readonly nickname = signal('');
  /** Empty while none is chosen. */
  readonly gender = signal('');
  /** In the order in which they were chosen. */
  readonly occupations: ReadonlySignal<readonly string[]> = this.#occupations;

  constructor(app: ProfileSetupApp, onDone: () => void) {
    super();
    this.#app = app;
    this.#api = new AccountStepsApi(app.api);
    this.#onDone = onDone;
  }

  /**
   * A name of spaces alone counts as nothing entered, in line with submit, which trims it.
   */
  override get isUnsaved(): boolean {
    return (
      this.nickname.value.trim() !== '' || this.gender.value !== '' || this.#occupations.value.length > 0
    );
  }

  async load(): Promise<void> {
    await this.run(
      async () => {
        const requirement = await this.#api.fetchProfileSetup(this.closed);
        if (requirement.required) this.#requirement.value = requirement;
        else if (this.isShown) this.#onDone();
      },
      async (error) => {
        await this.#app.handleApiErrorWithRecovery(error);
        // The user may stay on this page, which then shows the message and "重试".
        return false;
      },
    );
  }

  /**
   * Sets a new array each time, since a signal notifies its readers only when its value is another
   * one. From [a, b], toggling a gives [b], and toggling it again gives [b, a].
   */
  toggleOccupation(value: string): void {
    const chosen = this.#occupations.value;
    this.#occupations.value = chosen.includes(value)
      ? chosen.filter((other) => other !== value)
      : [...chosen, value];
  }

  async submit(): Promise<void> {
    // The last argument blames the nickname for an error only when gender and occupations are both
    // filled in. With gender still empty no field is marked, as the name need not be the cause.
    await this.run(
      async () => {
        await this.#api.setupProfile({
          nickname: this.nickname.value.trim(),
          gender: this.gender.value,
          occupations: this.#occupations.value,
        });
        // Not awaited, so the page closes without waiting for the account to be read again.
        void this.#app.refreshAccount(true);
        if (this.isShown) this.#onDone();
      },
      async (error) => {
        if (error.isSessionEnded) await this.#app.endSessionWithMessage(error.message);
        // True after an ended session, which has been dealt with; false lets the form show the
        // message.
        return error.isSessionEnded;
      },
      this.gender.value && this.#occupations.value.length > 0 ? this.nickname : undefined,
    );
  }
}
