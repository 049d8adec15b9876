import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope, SignInResult } from '../../app-scope.ts';
import type { ApiError } from '../../net/api-error.ts';
import { DoOnce } from '../../state/saving/do-once.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { countCharacters } from '../../ui/inputs/characters.ts';
import { textOrEmpty } from '../../values/json.ts';
import { AuthApi, type AuthCodeStep, type CodeAddress, type NewPassword } from './auth-api.ts';
import type { DialCode } from './auth-pieces.tsx';
import { longestPassword } from './password-length.ts';
import { passwordStrength } from './password-strength.ts';
import { handleUpdateRequiredError, passwordLogin } from './sign-in-reply.ts';
import { emailAddressOf, phoneNumberOf } from './typed-addresses.ts';

export type CodeFlowApp = Pick<AppScope, 'api' | 'adoptSignIn' | 'requireUpdate'>;

/**
 * What signing up and getting back into an account have in common: the service's options, a code that
 * proves an address, and a new password that signs the user in. Nothing of it outlives the page.
 */
export abstract class CodeFlowState<
  Config extends { readonly dialCodes: readonly DialCode[] },
  Step extends string,
> extends ScreenState {
  protected readonly api: AuthApi;
  readonly #app: CodeFlowApp;
  readonly #config = signal<Config | undefined>(undefined);
  readonly #step: Signal<Step>;
  readonly step: ReadonlySignal<Step>;
  readonly #target = signal('');
  readonly config: ReadonlySignal<Config | undefined> = this.#config;
  /** Where the code went, as the service shows it. */
  readonly target: ReadonlySignal<string> = this.#target;
  protected flowToken = '';
  /** How the last code was asked for: its button shows the spinner, and `signInName` is its address. */
  readonly method = signal<CodeAddress['method']>('phone');
  readonly #newPassword = new DoOnce<SignInResult>();

  readonly dialCode = signal('86');
  readonly phone = signal('');
  readonly email = signal('');
  readonly code = signal('');
  readonly password = signal('');
  readonly confirm = signal('');
  readonly passwordScore = computed(() => passwordStrength(this.password.value));

  constructor(app: CodeFlowApp, firstStep: Step) {
    super();
    this.#app = app;
    this.api = new AuthApi(app.api);
    this.#step = signal(firstStep);
    this.step = this.#step;
  }

  protected abstract fetchConfig(signal: AbortSignal): Promise<Config>;

  protected accept(config: Config): void {
    this.#config.value = config;
    this.dialCode.value = config.dialCodes[0]?.dial ?? '86';
  }

  /** When the options can't be loaded, the page shows only the error and "重试". */
  async load(): Promise<void> {
    await this.run(async () => {
      const config = await this.fetchConfig(this.closed);
      batch(() => this.accept(config));
    });
  }

  /**
   * Runs one action at a time. `rule` sees the error before its message shows, and may move to another step.
   */
  protected act(
    action: () => Promise<void>,
    rule?: (error: ApiError) => void,
    field?: unknown,
  ): Promise<boolean> {
    return this.run(
      action,
      (error) => {
        if (handleUpdateRequiredError(this.#app, error)) return true;
        rule?.(error);
        return false;
      },
      field,
    );
  }

  protected addressFor(method: CodeAddress['method']): CodeAddress {
    const dialCode = this.dialCode.value;
    const phone = phoneNumberOf(this.phone.value, dialCode);
    return { method, dialCode, phone, email: emailAddressOf(this.email.value) };
  }

  /** The phone number or e-mail address that the new password belongs to. */
  get signInName(): string {
    const { method, phone, email } = this.addressFor(this.method.value);
    return method === 'phone' ? phone : email;
  }

  protected goTo(step: Step): void {
    this.#step.value = step;
  }

  protected awaitCode(step: Step, sent: Pick<AuthCodeStep, 'flowToken' | 'target'>): void {
    this.flowToken = sent.flowToken;
    batch(() => {
      this.#target.value = sent.target;
      this.code.value = '';
      this.#step.value = step;
    });
  }

  /**
   * Shortly after a code the service refuses to send another (`rate_limited`), and tells the flow token of
   * the first. The user can still enter that one, as only its reply may have been lost. False for other
   * refusals.
   */
  protected enterSentCode(step: Step, { code, details }: ApiError, address: CodeAddress): boolean {
    const flowToken = textOrEmpty(details.flow_token);
    if (code !== 'rate_limited' || details.step !== 'verify' || !flowToken) return false;
    if (this.step.value === step) this.flowToken = flowToken;
    else {
      const target = address.method === 'phone' ? `+${address.dialCode} ${address.phone}` : address.email;
      this.awaitCode(step, { flowToken, target });
    }
    return true;
  }

  /** Sends the password exactly as typed; the reply holds the session that signs the user in. */
  protected async signInWith(
    request: (password: NewPassword) => Promise<SignInResult>,
    rule?: (error: ApiError) => void,
  ): Promise<void> {
    const password = this.password.value;
    if (countCharacters(password) > longestPassword) {
      this.showError(`密码最多 ${longestPassword} 位。`, this.password);
      return;
    }
    const isRepeated = password === this.confirm.value;
    await this.act(
      async () => {
        await this.#app.adoptSignIn(await this.#setPassword(request));
      },
      rule,
      isRepeated ? undefined : this.confirm,
    );
  }

  /**
   * The service may have set the password though its reply was lost, and then refuses the next try: the user
   * is signed in with the new password instead.
   */
  #setPassword(request: (password: NewPassword) => Promise<SignInResult>): Promise<SignInResult> {
    const [password, confirm] = [this.password.value, this.confirm.value];
    return this.#newPassword.send(
      () => request({ password, confirm }),
      () => passwordLogin(this.#app.api, this.signInName, this.dialCode.value, password),
      password,
    );
  }
}
