/*
 * Holds the inputs of the appeal page and runs its requests, for users with a session and for
 * those with an appeal login. Loading and logging in end in `#loadStatus`, which accepts a status
 * or switches to the login form; an appeal is sent first and then reloads the same way. Status
 * requests and appeals get their token from `#access`, which looks for a session afresh each time.
 */
import { batch, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { FormState } from '../../state/form-state.ts';
import { DoOnce } from '../../state/saving/do-once.ts';
import { jsonIntOr, textOrEmpty } from '../../values/json.ts';
import type { LabeledOption } from '../profile/account-steps-api.ts';
import { type AccountStatus, type Appeal, AppealsApi } from './appeals-api.ts';

type AppealApp = Pick<AppScope, 'api'>;

/**
 * The limits of an account and the appeals against them. Signed-in users come with their session. All
 * others, guests too, log in here for appeals alone; that token lives as long as the page.
 */
export class AppealState extends FormState {
  readonly #app: AppealApp;
  readonly #api: AppealsApi;
  #appealToken = '';
  /**
   * What `#access` found last, so that `#act` can choose the view after a failure without waiting
   * for the token store.
   */
  #isSignedIn = false;
  readonly #newAppeal = new DoOnce<string>();

  readonly #status = signal<AccountStatus | undefined>(undefined);
  readonly #showsLogin = signal(false);
  readonly #replyDays = signal(3);
  readonly #notice = signal('');
  readonly status: ReadonlySignal<AccountStatus | undefined> = this.#status;
  readonly showsLogin: ReadonlySignal<boolean> = this.#showsLogin;
  readonly replyDays: ReadonlySignal<number> = this.#replyDays;
  /** What the service answered to the last appeal. */
  readonly notice: ReadonlySignal<string> = this.#notice;

  readonly account = signal('');
  readonly dialCode = signal('86');
  readonly password = signal('');

  readonly kind = signal('');
  readonly restrictionId = signal('');
  readonly imageId = signal('');
  readonly statement = signal('');
  readonly attachment = signal('');

  constructor(app: AppealApp) {
    super(app);
    this.#app = app;
    this.#api = new AppealsApi(app.api);
  }

  get isUnsaved(): boolean {
    return this.statement.value.trim() !== '';
  }

  async load(): Promise<void> {
    await this.run(() => this.#loadStatus());
  }

  async login(): Promise<void> {
    const login = async () => {
      const account = this.account.value.trim();
      this.#appealToken = await this.#api.appealLogin(account, this.dialCode.value, this.password.value);
      // Cleared after the login has succeeded but before the status is fetched: a refused password
      // stays for correction, and a failing fetch doesn't leave it in the field.
      this.password.value = '';
      await this.#loadStatus();
    };
    await this.#act(login, this.password);
  }

  async submit(): Promise<void> {
    // A kind without an entry gets an empty target, so a 'ban' goes without one even when an image
    // is chosen.
    const targets: Readonly<Record<string, string>> = {
      restriction: this.restrictionId.value,
      takedown: this.imageId.value,
    };
    const appeal = {
      kind: this.kind.value,
      target: targets[this.kind.value] ?? '',
      statement: this.statement.value.trim(),
      attachment: this.attachment.value.trim(),
    };
    const submit = async () => {
      const answer = await this.#send(appeal);
      // Emptied before the reload, so that a failing reload doesn't leave a sent appeal in the
      // form.
      this.statement.value = '';
      this.attachment.value = '';
      // The appeal has arrived, whatever becomes of the reload.
      this.#notice.value = answer || '申诉已提交。';
      await this.#loadStatus();
    };
    // With an attachment, a refusal could concern either field, so the statement isn't named as
    // the faulty one.
    await this.#act(submit, appeal.attachment ? undefined : this.statement);
  }

  /**
   * Sends an appeal, keyed by its content, with a way to find out whether a lost one arrived. That
   * check compares the listed appeals with the number known at the start: 0 before and 1 now gives
   * '', as the service's message is lost, and `submit` puts its own text there; 1 before and 1 now
   * gives `undefined`.
   */
  #send(appeal: Appeal): Promise<string> {
    const known = this.#status.value?.appeals.length ?? 0;
    return this.#newAppeal.send(
      async () => this.#api.submitAppeal(await this.#access(), appeal),
      async () => {
        await this.#loadStatus();
        // If the lost request had arrived, its appeal is listed by now.
        return (this.#status.value?.appeals.length ?? 0) > known ? '' : undefined;
      },
      JSON.stringify(appeal),
    );
  }

  protected override failedBehind(error: ApiError): void {
    if (this.statement.peek().trim()) super.failedBehind(error);
  }

  async leave(): Promise<void> {
    await this.#act(async () => {
      if (this.#appealToken) await this.#api.appealLogout(this.#appealToken);
      // The token goes only now because the logout request needs it. The batch spares the page a
      // render with neither status nor login form, which would show the loading step.
      batch(() => {
        this.#appealToken = '';
        this.#status.value = undefined;
        this.#showsLogin.value = true;
      });
    });
  }

  /**
   * Gives `undefined` for a session and otherwise the appeal token, even an empty one; the API
   * treats these two differently.
   */
  async #access(): Promise<string | undefined> {
    this.#isSignedIn = (await this.#app.api.tokens.read()) !== undefined;
    return this.#isSignedIn ? undefined : this.#appealToken;
  }

  async #loadStatus(): Promise<void> {
    try {
      const status = await this.#api.fetchAppealStatus(await this.#access(), this.closed);
      batch(() => this.#accept(status));
    } catch (error) {
      // A demand for the login is an answer here, not a failure, so it leaves no error text. Other
      // errors go on to the caller.
      if (!(error instanceof ApiError) || error.code !== 'appeal_login_required') throw error;
      this.#appealToken = '';
      this.#showsLogin.value = true;
      this.#replyDays.value = jsonIntOr(error.details.reply_days, this.#replyDays.value);
    }
  }

  /** Replaces choices that are no longer offered, so that the page sends what it shows. */
  #accept(status: AccountStatus): void {
    this.#status.value = status;
    this.#showsLogin.value = false;
    this.#replyDays.value = status.replyDays;
    keepOffered(this.kind, status.kinds);
    keepOffered(this.restrictionId, restrictionOptions(status));
    keepOffered(this.imageId, imageOptions(status));
  }

  /**
   * Runs an action whose failure may end the appeal login. The token is cleared before it is
   * tested, so a lapsed one leads to the login form, while a signed-in user stays on the status.
   * The old notice goes first, unless a request is already running.
   */
  #act(action: () => Promise<void>, field?: unknown): Promise<boolean> {
    if (!this.busy.value) this.#notice.value = '';
    const recover = (error: ApiError) => {
      if (error.code === 'appeal_login_required') this.#appealToken = '';
      if (!this.#appealToken && !this.#isSignedIn) this.#showsLogin.value = true;
      return false;
    };
    return this.run(action, recover, field);
  }
}

export const restrictionOptions = ({ restrictions }: AccountStatus): readonly LabeledOption[] =>
  restrictions.map((one) => [textOrEmpty(one.event_id), textOrEmpty(one.label)]);

export const imageOptions = ({ images }: AccountStatus): readonly LabeledOption[] =>
  images.map((one) => [textOrEmpty(one.image_id), textOrEmpty(one.label) || textOrEmpty(one.image_id)]);

/**
 * Leaves a choice alone while it is offered. With '2' chosen and only '3' offered it becomes '3',
 * and without options ''.
 */
function keepOffered(choice: Signal<string>, options: readonly LabeledOption[]): void {
  if (!options.some(([value]) => value === choice.value)) choice.value = options[0]?.[0] ?? '';
}
