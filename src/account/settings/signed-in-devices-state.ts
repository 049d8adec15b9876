/*
 * Holds the list of signed-in devices and signs out single ones. Loading, the error text and the
 * shown flag come from PageState; signOutDevice takes the device out of the held list at once and
 * then reads the list again.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import type { Session } from '../../net/session.ts';
import { tellWhoLeft } from '../../state/form-state.ts';
import { PageState } from '../../state/page-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { SignedInDevice } from './security-records.ts';
import { SettingsApi } from './settings-api.ts';

type DevicesApp = Pick<AppScope, 'api'>;

/** Where the account is signed in. */
export class SignedInDevicesState extends PageState<readonly SignedInDevice[]> {
  readonly #api: SettingsApi;
  /**
   * Kept from the start, so that a message told after the page was left belongs to the session in
   * which the sign-out was asked for.
   */
  readonly #session: Session;
  readonly #leaving = signal<readonly number[]>([]);
  /** The ids of those that are being signed out. */
  readonly leaving: ReadonlySignal<readonly number[]> = this.#leaving;

  constructor(app: DevicesApp) {
    super((error) => error.isSessionEnded);
    this.#api = new SettingsApi(app.api);
    this.#session = app.api.tokens.session;
  }

  protected fetch(): Promise<readonly SignedInDevice[]> {
    return this.#api.fetchDevices();
  }

  protected override tellFailure(message: string): void {
    this.showError(message);
  }

  /** Several may be signed out at the same time. */
  async signOutDevice({ id }: SignedInDevice): Promise<void> {
    if (this.#leaving.value.includes(id)) return;
    this.#leaving.value = [...this.#leaving.value, id];
    this.showError('');
    let isSessionOver = false;
    try {
      await this.#api.signOutDevice(id);
      // With devices 1, 2 and 3, signing out 2 leaves 1 and 3 even if the read that follows fails.
      this.replace((this.reply.peek() ?? []).filter((device) => device.id !== id));
      if (this.isShown) showSnackMessage('那台设备下次访问时会退出登录');
    } catch (error) {
      const isKnown = error instanceof ApiError;
      isSessionOver = isKnown && (await this.recover(error));
      if (!isSessionOver && this.isShown) this.showError(isKnown ? error.message : '操作失败，请稍后重试');
      // Without a confirmed answer the device may or may not be signed out, so someone who has
      // left is asked to try again.
      if (!this.isShown) tellWhoLeft(this.#session, { message: '那台设备可能还登录着，请再退出一次。' });
      if (!isKnown) throw error;
    } finally {
      // Filtering the present value, not restoring an earlier one, keeps ids that were added while
      // this request ran.
      this.#leaving.value = this.#leaving.value.filter((other) => other !== id);
    }
    if (this.isShown && !isSessionOver) await this.follow();
  }
}
