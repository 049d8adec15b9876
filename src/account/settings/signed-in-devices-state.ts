import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { SignedInDevice } from './security-records.ts';
import { SettingsApi } from './settings-api.ts';

type DevicesApp = Pick<AppScope, 'api' | 'endSessionWithMessage'>;

/** Where the account is signed in. */
export class SignedInDevicesState extends ScreenState {
  readonly #app: DevicesApp;
  readonly #api: SettingsApi;
  readonly #devices = signal<readonly SignedInDevice[] | undefined>(undefined);
  readonly #leaving = signal<readonly number[]>([]);
  readonly devices: ReadonlySignal<readonly SignedInDevice[] | undefined> = this.#devices;
  /** The ids of those that are being signed out. */
  readonly leaving: ReadonlySignal<readonly number[]> = this.#leaving;

  constructor(app: DevicesApp) {
    super();
    this.#app = app;
    this.#api = new SettingsApi(app.api);
  }

  async load(): Promise<void> {
    await this.#act(async () => {
      const devices = await this.newest('devices', () => this.#api.fetchDevices());
      if (devices) this.#devices.value = devices;
    });
  }

  /** Several may be signed out at the same time. */
  async signOutDevice({ id }: SignedInDevice): Promise<void> {
    if (this.#leaving.value.includes(id)) return;
    this.#leaving.value = [...this.#leaving.value, id];
    let isSessionOver = false;
    try {
      isSessionOver = await this.#act(async () => {
        await this.#api.signOutDevice(id);
        if (!this.isShown) return;
        this.showError('');
        showSnackMessage('那台设备下次访问时会退出登录');
      });
    } finally {
      this.#leaving.value = this.#leaving.value.filter((other) => other !== id);
    }
    if (this.isShown && !isSessionOver) await this.load();
  }

  /** True when the session turned out to be over: there is nothing more to ask for. */
  async #act(action: () => Promise<void>): Promise<boolean> {
    try {
      await action();
    } catch (error) {
      const isKnown = error instanceof ApiError;
      if (isKnown && error.isSessionEnded) {
        await this.#app.endSessionWithMessage(error.message);
        return true;
      }
      if (this.isShown) this.showError(isKnown ? error.message : '操作失败，请稍后重试');
      if (!isKnown) throw error;
    }
    return false;
  }
}
