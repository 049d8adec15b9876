import type { AppScope } from '../../app-scope.ts';
import { ScreenState } from '../../state/screen-state.ts';

export type SettingsFormApp = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;

/** A page whose "保存" changes the account. */
export abstract class SettingsFormState extends ScreenState {
  constructor({ api }: SettingsFormApp) {
    super();
    this.tellsBehind(api);
  }
}
