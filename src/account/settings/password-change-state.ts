import { signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { countCharacters } from '../../ui/inputs/characters.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { longestPassword } from '../auth/password-strength.ts';
import { handleSettingsApiError, SettingsApi } from './settings-api.ts';

export type SecurityApp = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;

/** A new password in place of the old one. All passwords go out exactly as typed. */
export class PasswordChangeState extends ScreenState {
  readonly #app: SecurityApp;
  readonly #onDone: () => void;
  readonly current = signal('');
  readonly password = signal('');
  readonly repeated = signal('');
  /** The new password of a try whose answer was lost. */
  #maybeChanged: string | undefined;

  constructor(app: SecurityApp, onDone: () => void) {
    super();
    this.#app = app;
    this.#onDone = onDone;
  }

  async save(): Promise<void> {
    const password = this.password.value;
    if (password !== this.repeated.value) {
      this.showError('两次输入的新密码不一致。');
      return;
    }
    if (countCharacters(password) > longestPassword) {
      this.showError(`密码最多 ${longestPassword} 位。`);
      return;
    }
    const isChanged = await this.run(
      () => this.#change(password),
      (error) => handleSettingsApiError(this.#app, error),
    );
    if (!isChanged) return;
    showSnackMessage('密码已修改，其他设备已退出登录');
    this.#onDone();
  }

  async #change(password: string): Promise<void> {
    const api = new SettingsApi(this.#app.api);
    const earlier = this.#maybeChanged;
    this.#maybeChanged = undefined;
    try {
      await api.changePassword(this.current.value, password);
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      if (error.isOutage) this.#maybeChanged = password;
      if (error.isOutage || error.isSessionEnded || earlier !== password) throw error;
      // The current one is refused because the new one stands already: then it confirms itself.
      await api.changePassword(password, password).catch(() => {
        throw error;
      });
    }
  }
}
