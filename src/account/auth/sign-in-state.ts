/*
 * Holds the sign-in form and decides what a submit leads to. The checks run in a fixed order: not
 * busy, both fields filled, agreement given; only then does the request go out, and its result
 * passes to adoptSignIn. Failures are sorted into an outdated app, a restricted account and plain
 * messages. Dialogs come in as functions, so this class knows nothing about the page.
 */
import { signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { type RecoveryAction, recoveryAction } from '../../net/recovery-action.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { handleUpdateRequiredError, passwordLogin } from './sign-in-reply.ts';

type SignInApp = Pick<AppScope, 'api' | 'adoptSignIn' | 'requireUpdate'>;

/** The form of the sign-in page. On success the app leaves the page by itself. */
export class SignInState extends ScreenState {
  readonly #app: SignInApp;
  readonly #askForAgreement: () => Promise<boolean>;
  readonly #offerAppeal: (action: RecoveryAction) => Promise<void>;
  readonly account = signal('');
  readonly password = signal('');
  readonly dialCode = signal('86');
  readonly agreed = signal(false);

  constructor(
    app: SignInApp,
    askForAgreement: () => Promise<boolean>,
    offerAppeal: (action: RecoveryAction) => Promise<void>,
  ) {
    super();
    this.#app = app;
    this.#askForAgreement = askForAgreement;
    this.#offerAppeal = offerAppeal;
    // subscribe calls back at once and then on each change, so an old error goes as soon as either
    // field is edited.
    for (const field of [this.account, this.password]) {
      this.register(field.subscribe(() => this.showError('')));
    }
  }

  async submit(): Promise<void> {
    // Both are read before the sheet can open, so what is sent is what stood there at the tap. The
    // account loses its outer spaces; the password stays as typed, since spaces may belong to it.
    const account = this.account.value.trim();
    const password = this.password.value;
    if (this.busy.value) return;
    if (!account || !password) {
      this.showError('请输入手机号或邮箱和密码。', account ? this.password : this.account);
      return;
    }
    if (!this.agreed.value) {
      // The page may have been left while the sheet was open, so isShown is asked again after the
      // wait. The tick set below spares the user the sheet next time.
      if (!(await this.#askForAgreement()) || !this.isShown) return;
      this.agreed.value = true;
    }
    await this.run(
      async () => {
        const { closed } = this;
        const result = await passwordLogin(this.#app.api, account, this.dialCode.value, password, closed);
        await this.#app.adoptSignIn(result);
      },
      (error) => {
        // Returning true means the error is dealt with and no message appears; false leaves the
        // message to run.
        if (handleUpdateRequiredError(this.#app, error)) return true;
        const action = recoveryAction(error);
        // The message stays on the page when the user closes the dialog.
        if (action.kind === 'restricted') void this.#offerAppeal(action);
        return false;
      },
      this.password,
    );
  }
}
