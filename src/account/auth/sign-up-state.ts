/*
 * Runs the creation of an account: a code is sent to an address, checked, and exchanged for an
 * account with a password and consents. The address, flow token, step and error handling come from
 * CodeFlowState; the methods here wrap their API calls in its `act` or `signInWith` and move the
 * step once a call has succeeded. The countdown runs beside this and is stopped whenever the code
 * step is left by verifying or restarting.
 */
import { signal } from '@preact/signals';
import { jsonIntOr } from '../../values/json.ts';
import { ResendCountdown } from '../resend-countdown.ts';
import type { CodeAddress, SignUpConfig } from './auth-api.ts';
import { type CodeFlowApp, CodeFlowState } from './code-flow-state.ts';

export type SignUpStep = 'start' | 'verify' | 'password';
export type SignUpMethod = CodeAddress['method'];

/** Creates an account: a code first, then the password and the consents. */
export class SignUpState extends CodeFlowState<SignUpConfig, SignUpStep> {
  readonly countdown: ResendCountdown;
  /** The page has a form for each, with its own box "我已阅读并同意". */
  readonly agreed = { phone: signal(false), email: signal(false) };
  readonly isOfAge = signal(false);
  readonly allowsTraining = signal(false);

  constructor(app: CodeFlowApp) {
    super(app, 'start');
    this.countdown = new ResendCountdown(app.api.clock);
    // Passed as a bare function, so `stop` has to work without its receiver.
    this.register(this.countdown.stop);
  }

  protected fetchConfig(closed: AbortSignal): Promise<SignUpConfig> {
    return this.api.fetchRegistrationOptions(closed);
  }

  protected override accept(config: SignUpConfig): void {
    super.accept(config);
    // Each accepted config overwrites the box with the service's default; the user's own choice
    // comes after that.
    this.allowsTraining.value = config.trainingDefault;
  }

  async sendCode(method: SignUpMethod, resend = false): Promise<void> {
    const address = this.addressFor(method);
    const agreement = {
      agreed: this.agreed[method].value,
      token: this.config.value?.agreementToken ?? '',
    };
    await this.act(
      async () => {
        // Set before the request, so the page can show which button is busy.
        this.method.value = method;
        const sent = await this.api.sendRegistrationCode(address, agreement, resend ? this.flowToken : '');
        // A page closed during the request must not start a countdown.
        if (!this.isShown) return;
        this.awaitCode('verify', sent);
        this.countdown.start(sent.resendAfter);
      },
      (error) => {
        // Some refusals mean that a code is already out. The user then still gets to the code
        // step, and without `resend_after` in the answer the wait is 60 seconds.
        if (this.enterSentCode('verify', error, address)) {
          this.countdown.start(jsonIntOr(error.details.resend_after, 60));
        }
      },
      agreement.agreed ? this[method] : undefined,
    );
  }

  async verifyCode(): Promise<void> {
    // A refused code throws at the first line, so the countdown runs on and the step stays.
    const verify = async () => {
      await this.api.verifyRegistrationCode(this.flowToken, this.code.value.trim());
      this.countdown.stop();
      this.goTo('password');
    };
    await this.act(verify, undefined, this.code);
  }

  /** Back to the forms, with what was typed there. */
  async restart(): Promise<void> {
    await this.act(async () => {
      // Without a token there is no flow to end at the service, and the local reset is enough.
      if (this.flowToken) await this.api.restartRegistration(this.flowToken);
      this.countdown.stop();
      this.awaitCode('start', { flowToken: '', target: '' });
    });
  }

  complete(): Promise<void> {
    const consents = { age: this.isOfAge.value, training: this.allowsTraining.value };
    return this.signInWith(
      (password) => this.api.completeRegistration(this.flowToken, password, consents),
      ({ code }) => {
        // A new code can only be requested from the first step.
        if (code === 'flow_expired') this.goTo('start');
      },
    );
  }
}
