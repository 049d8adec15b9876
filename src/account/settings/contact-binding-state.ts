import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { FormState } from '../../state/form-state.ts';
import { DoOnce } from '../../state/saving/do-once.ts';
import { digitsIn } from '../../ui/inputs/characters.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { emailAddressOf, phoneNumberOf } from '../auth/typed-addresses.ts';
import { ResendCountdown } from '../resend-countdown.ts';
import type { BindingDialCode, ContactEntry, ContactKind, ContactSettings } from './security-records.ts';
import { handleSettingsApiError, SettingsApi, type SettingsFormApp } from './settings-api.ts';

type ContactApp = SettingsFormApp & Pick<AppScope, 'deps'>;

/** Binds a phone number or an e-mail address, or replaces the bound one, by a code sent to the new one. */
export class ContactBindingState extends FormState {
  readonly kind: ContactKind;
  readonly #app: ContactApp;
  readonly #api: SettingsApi;
  readonly #onDone: () => void;
  readonly #countdown: ResendCountdown;
  readonly #isLoaded = signal(false);
  readonly #settings = signal<ContactSettings | undefined>(undefined);
  readonly #dialCodes = signal<readonly BindingDialCode[]>([]);
  /**
   * The address that the last code went to. A code sent before the page opened counts for the empty field, as
   * its address is unknown.
   */
  readonly #codeAddress = signal<string | undefined>(undefined);
  /** The address of this page's last request for a code, even if no reply came. */
  #askedFor: string | undefined;
  readonly #newContact = new DoOnce<true>();
  /** What was typed, as it is sent. */
  readonly #contact = computed(() =>
    this.kind === 'phone'
      ? phoneNumberOf(this.target.value, this.dialCode.value)
      : emailAddressOf(this.target.value),
  );
  readonly #address = computed(() => `${this.dialCode.value} ${this.#contact.value}`);

  readonly isLoaded: ReadonlySignal<boolean> = this.#isLoaded;
  readonly dialCodes: ReadonlySignal<readonly BindingDialCode[]> = this.#dialCodes;
  readonly target = signal('');
  readonly password = signal('');
  readonly code = signal('');
  readonly dialCode = signal('86');
  readonly secondsLeft: ReadonlySignal<number>;

  /** `undefined` until the settings have loaded. The form works without them. */
  readonly entry = computed<ContactEntry | undefined>(() => this.#settings.value?.[this.kind]);
  readonly isBindable = computed(() => {
    const settings = this.#settings.value;
    if (!settings) return true;
    return this.kind === 'email' ? settings.mailEnabled : settings.smsEnabled;
  });
  /** A code is valid only for the address it was sent to: for another one a new code is needed. */
  readonly isCodeSent = computed(() => this.#codeAddress.value === this.#address.value);

  constructor(app: ContactApp, kind: ContactKind, onDone: () => void) {
    super(app);
    this.#app = app;
    this.kind = kind;
    this.#api = new SettingsApi(app.api);
    this.#onDone = onDone;
    this.#countdown = new ResendCountdown(app.deps.clock);
    this.secondsLeft = this.#countdown.secondsLeft;
    this.register(this.#countdown.stop);
  }

  get isUnsaved(): boolean {
    return false;
  }

  async load(): Promise<void> {
    // The form does without the list of countries.
    const dialCodes = this.kind === 'phone' ? this.#api.fetchDialCodes().catch(() => []) : [];
    await this.#act(async () => {
      this.#settings.value = await this.#api.fetchContactSettings();
    });
    const codes = await dialCodes;
    if (!this.isShown) return;
    // The form works after a failed load, and this may be the retry: a code requested meanwhile stays valid.
    if (!this.isCodeSent.peek()) {
      if (this.#dialCodes.peek().length === 0) this.dialCode.value = codes[0]?.dial ?? this.dialCode.value;
      const pending = this.entry.value?.pendingResendAfter;
      if (pending !== undefined) this.#awaitCode(this.#address.value, pending);
    }
    if (codes.length > 0) this.#dialCodes.value = codes;
    this.#isLoaded.value = true;
  }

  protected override failedBehind(error: ApiError): void {
    // Before the form shows, only a load can have failed, which nobody needs to know after leaving the page.
    if (this.#isLoaded.peek()) super.failedBehind(error);
  }

  #awaitCode(address: string, seconds: number): void {
    this.#codeAddress.value = address;
    this.code.value = '';
    this.#countdown.start(seconds);
  }

  async sendCode(): Promise<void> {
    const address = this.#address.value;
    const contact = this.#contact.value;
    const password = this.password.value;
    const send = async () => {
      // Loads the settings if that has failed before: only they tell that a bound address needs the password.
      this.#settings.value ??= await this.#api.fetchContactSettings().catch(() => undefined);
      const seconds = await this.#send(address, () =>
        this.kind === 'phone'
          ? this.#api.sendPhoneCode(this.dialCode.value, contact, password)
          : this.#api.sendEmailCode(contact, password),
      );
      if (!this.isShown) return;
      this.#awaitCode(address, seconds);
      showSnackMessage('验证码已发送');
    };
    // With a password in the form, the refusal may be about either field: then none is marked.
    await this.#act(send, this.entry.value?.verified ? undefined : this.target);
  }

  /**
   * Shortly after a code the service refuses another. Then the user can enter the first one: it was sent
   * before the page opened, or its reply was lost. It doesn't count for an address typed since.
   */
  async #send(address: string, send: () => Promise<number>): Promise<number> {
    const former = this.#askedFor;
    this.#askedFor = address;
    try {
      return await send();
    } catch (error) {
      if (!(error instanceof ApiError) || error.fate === 'unknown') throw error;
      this.#askedFor = former;
      const isTooSoon = error.status === 429 || error.code === 'rate_limited';
      if (isTooSoon && (former ?? address) === address) await this.#findSentCode(address);
      throw error;
    }
  }

  async #findSentCode(address: string): Promise<void> {
    const settings = await this.#api.fetchContactSettings().catch(() => undefined);
    const pending = settings?.[this.kind].pendingResendAfter;
    if (pending !== undefined && this.isShown) this.#awaitCode(address, pending);
  }

  async verify(): Promise<void> {
    const verify = async () => {
      await this.#newContact.send(
        async () => {
          await this.#api.verifyContact(this.kind, digitsIn(this.code.value));
          return true;
        },
        async () => (await this.#isBoundAnew()) || undefined,
        this.#address.value,
      );
    };
    if (!(await this.#act(verify, this.code))) return;
    showSnackMessage(this.kind === 'phone' ? '手机号已绑定' : '邮箱已绑定');
    this.#onDone();
  }

  async #isBoundAnew(): Promise<boolean> {
    const before = this.entry.value;
    const now = (await this.#api.fetchContactSettings())[this.kind];
    return before !== undefined && now.verified && now.masked !== before.masked;
  }

  #act(action: () => Promise<void>, field?: unknown): Promise<boolean> {
    return this.run(action, (error) => handleSettingsApiError(this.#app, error), field);
  }
}
