import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { recoveryAction } from '../../net/recovery-action.ts';
import { FormState } from '../../state/form-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';

export type SettingsView =
  'profile' | 'account' | 'pref' | 'display' | 'nav' | 'notify' | 'privacy' | 'upload' | 'storage' | 'about';

/** What the shell has to do once the settings have closed. */
export interface SettingsResult {
  /** The route to open next. */
  readonly route?: string;
  /** Something was saved that other pages show. */
  readonly changed: boolean;
  /** The account's name, handle or picture is another one. */
  readonly profileChanged: boolean;
}

export type SettingsFrameApp = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;

/** One page with many views: which is shown, what is being saved, and what happens when a request fails. */
export class SettingsFrameState extends FormState {
  readonly #app: SettingsFrameApp;
  readonly #onClose: (result: SettingsResult) => void;
  /** The view that the settings were opened at: back closes them from there. */
  readonly #first: readonly SettingsView[];
  readonly #viewStack = signal<readonly SettingsView[]>([]);
  readonly #running = signal<ReadonlyMap<string, unknown>>(new Map());
  #result: SettingsResult = { changed: false, profileChanged: false };
  /**
   * Requests that the page sends by itself open a recovery dialog only once; after a tap it may open again.
   */
  #wasPrompted = false;

  /** `undefined` on the home view. */
  readonly currentView = computed(() => this.#viewStack.value.at(-1));
  readonly viewStack: ReadonlySignal<readonly SettingsView[]> = this.#viewStack;
  /** The saves under way, each with what its control shows meanwhile. */
  readonly running: ReadonlySignal<ReadonlyMap<string, unknown>> = this.#running;

  /** `first`: the view to begin with, in place of the home. */
  constructor(app: SettingsFrameApp, onClose: (result: SettingsResult) => void, first?: SettingsView) {
    super(app);
    this.#app = app;
    this.#onClose = onClose;
    this.#first = first ? [first] : [];
    this.#viewStack.value = this.#first;
  }

  get isUnsaved(): boolean {
    return false;
  }

  openView(view: SettingsView): void {
    this.showError('');
    this.#viewStack.value = [...this.#viewStack.value, view];
  }

  goBack(): void {
    if (this.#viewStack.value.length === this.#first.length) this.closeWithRoute();
    else this.#viewStack.value = this.#viewStack.value.slice(0, -1);
  }

  closeWithRoute(route?: string): void {
    this.#onClose({ ...this.#result, route });
  }

  noteChange(profileChanged = false): void {
    this.#result = { changed: true, profileChanged: profileChanged || this.#result.profileChanged };
  }

  showMessage(text: string): void {
    if (!this.isShown) return;
    this.showError('');
    showSnackMessage(text);
  }

  /** Runs one of several requests that may be under way at once; true when it ended well. */
  async runGuarded(action: () => Promise<void>, isSave = false): Promise<boolean> {
    try {
      await action();
      return true;
    } catch (error) {
      if (error instanceof ApiError) await this.#tell(error, isSave);
      else {
        this.#showProblem('操作失败，请稍后重试');
        throw error;
      }
      return false;
    }
  }

  async #tell(error: ApiError, isSave: boolean): Promise<void> {
    if (!this.isShown) {
      if (isSave) this.failedBehind(error);
    } else if (recoveryAction(error).kind === 'notice') this.#showProblem(error.message);
    else {
      this.showError(error.message);
      if (this.#wasPrompted && !isSave) return;
      this.#wasPrompted = true;
      await this.#app.handleApiErrorWithRecovery(error);
    }
  }

  protected askAgain(): void {
    this.#wasPrompted = false;
  }

  #showProblem(message: string): void {
    if (!this.isShown) return;
    this.showError(message);
    showSnackMessage(message);
  }

  /** One save of its kind at a time; true when it ended well and the page is still shown. */
  async saveOnce(key: string, wanted: unknown, action: () => Promise<void>): Promise<boolean> {
    if (this.#running.value.has(key)) return false;
    this.#running.value = new Map(this.#running.value).set(key, wanted);
    try {
      return (await this.runGuarded(action, true)) && this.isShown;
    } finally {
      this.#running.value = new Map([...this.#running.value].filter(([other]) => other !== key));
    }
  }
}
