import { signal } from '@preact/signals';
import { FormState } from '../../state/form-state.ts';
import { DoOnce } from '../../state/saving/do-once.ts';
import { countCharacters } from '../../ui/inputs/characters.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { longestPassword, shortestPassword } from '../auth/password-length.ts';
import { handleSettingsApiError, SettingsApi, type SettingsFormApp } from './settings-api.ts';

/** A new password in place of the old one. All passwords go out exactly as typed. */
export class PasswordChangeState extends FormState {
  readonly #app: SettingsFormApp;
  readonly #onDone: () => void;
  readonly current = signal('');
  readonly password = signal('');
  readonly repeated = signal('');
  readonly #newPassword = new DoOnce<true>();

  constructor(app: SettingsFormApp, onDone: () => void) {
    super(app);
    this.#app = app;
    this.#onDone = onDone;
  }

  get isUnsaved(): boolean {
    return false;
  }

  async save(): Promise<void> {
    const password = this.password.value;
    if (password !== this.repeated.value) {
      this.showError('两次输入的新密码不一致。', this.repeated);
      return;
    }
    if (countCharacters(password) > longestPassword) {
      this.showError(`密码最多 ${longestPassword} 位。`, this.password);
      return;
    }
    const isChanged = await this.run(
      () => this.#change(password),
      (error) => handleSettingsApiError(this.#app, error),
      countCharacters(password) < shortestPassword.whenChanged ? this.password : this.current,
    );
    if (!isChanged) return;
    showSnackMessage('密码已修改，其他设备已退出登录');
    this.#onDone();
  }

  async #change(password: string): Promise<void> {
    const api = new SettingsApi(this.#app.api);
    const changeFrom = async (current: string): Promise<true> => {
      await api.changePassword(current, password);
      return true;
    };
    await this.#newPassword.send(
      () => changeFrom(this.current.value),
      // An earlier try may have set the new password though its reply was lost. Then the service accepts the
      // new one as the current one.
      () => changeFrom(password),
      password,
    );
  }
}
