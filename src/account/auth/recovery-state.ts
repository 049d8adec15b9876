/*
 * Runs the recovery flow behind the page, on top of the code flow it inherits. The usual path is
 * sendCode, verifyCode, resetPassword: the first stores a flow token through awaitCode, and the
 * other two send that token along, so they depend on this order. The manual way uses fields of its
 * own and needs no token. Each request goes through the inherited act or signInWith, with a
 * handler that may lead back to the first step.
 */
import { signal } from '@preact/signals';
import type { ApiError } from '../../net/api-error.ts';
import type { CodeAddress, RecoveryConfig } from './auth-api.ts';
import { type CodeFlowApp, CodeFlowState } from './code-flow-state.ts';

export type RecoveryStep = 'choose' | 'verify' | 'reset' | 'manual' | 'done';

/** Error codes after which the user starts again at the first step. The message stays. */
const flowEnded = new Set(['code_expired', 'flow_expired', 'recover_blocked']);

/** Lets users who have forgotten their password back in: by a code, or by a request to the support staff. */
export class RecoveryState extends CodeFlowState<RecoveryConfig, RecoveryStep> {
  /**
   * Kept apart from the inherited phone, email and dial code, so that the two forms do not fill
   * each other in.
   */
  readonly manual = {
    dialCode: signal('86'),
    phone: signal(''),
    email: signal(''),
    contact: signal(''),
    note: signal(''),
  };

  constructor(app: CodeFlowApp) {
    super(app, 'choose');
  }

  protected fetchConfig(closed: AbortSignal): Promise<RecoveryConfig> {
    return this.api.fetchRecoveryOptions(closed);
  }

  protected override accept(config: RecoveryConfig): void {
    super.accept(config);
    // Must follow super.accept, so that a dial code set there is the one the manual form starts
    // with.
    this.manual.dialCode.value = this.dialCode.value;
  }

  async sendCode(method: CodeAddress['method']): Promise<void> {
    const address = this.addressFor(method);
    const send = async () => {
      // Set before the request goes out, because the page uses it to pick the button that shows
      // the progress.
      this.method.value = method;
      this.awaitCode('verify', await this.api.sendRecoveryCode(address));
    };
    // A refusal can still carry a running flow, for instance a 429 with step 'verify' and a flow
    // token. enterSentCode then opens the verify step; when it returns false, the error is handled
    // like that of the other requests.
    const goOn = (error: ApiError) => {
      if (!this.enterSentCode('verify', error, address)) this.#startAgain(error);
    };
    // Works because the method names 'phone' and 'email' are also the names of the fields.
    await this.act(send, goOn, this[method]);
  }

  async verifyCode(): Promise<void> {
    const verify = async () => {
      await this.api.verifyRecoveryCode(this.flowToken, this.code.value.trim());
      // The user may have chosen another way meanwhile.
      if (this.step.value === 'verify') this.goTo('reset');
    };
    await this.act(verify, this.#startAgain, this.code);
  }

  resetPassword(): Promise<void> {
    return this.signInWith(
      (password) => this.api.resetForgottenPassword(this.flowToken, password),
      this.#startAgain,
    );
  }

  async submitManual(): Promise<void> {
    const { dialCode, phone, email, contact, note } = this.manual;
    await this.act(async () => {
      await this.api.requestManualRecovery({
        dialCode: dialCode.value,
        phone: phone.value.trim(),
        email: email.value.trim(),
        contact: contact.value.trim(),
        note: note.value.trim(),
      });
      this.goTo('done');
    }, this.#startAgain);
  }

  openManual(): void {
    this.showError('');
    this.goTo('manual');
  }

  /** Works while a request runs, too. */
  backToChoose(): void {
    this.showError('');
    // Replaces the flow token, so that a later attempt does not go on with the flow just left, and
    // keeps the target as it was.
    this.awaitCode('choose', { flowToken: '', target: this.target.value });
  }

  /**
   * An arrow function in a field, because it is passed around as a bare callback and still needs
   * this. Codes outside flowEnded, such as one for a mistyped code, leave the step alone so the
   * user can try again.
   */
  readonly #startAgain = ({ code }: ApiError): void => {
    if (flowEnded.has(code)) this.goTo('choose');
  };
}
