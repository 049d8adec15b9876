import { FormState } from '../../state/form-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { handleSettingsApiError, type SettingsFormApp } from '../settings/settings-api.ts';

/** What every field's editor does on "保存". After a refusal it stays open with all it holds. */
export class ProfileEditorState extends FormState {
  readonly #app: SettingsFormApp;
  readonly #onDone: () => void;

  constructor(app: SettingsFormApp, onDone: () => void) {
    super(app);
    this.#app = app;
    this.#onDone = onDone;
  }

  get isUnsaved(): boolean {
    return false;
  }

  /** `field`: marked as faulty when the service refuses it. Editors with several fields leave it out. */
  async runProfileEditorSave(save: () => Promise<void>, message = '已保存', field?: unknown): Promise<void> {
    const isSaved = await this.run(save, (error) => handleSettingsApiError(this.#app, error), field);
    if (!isSaved) return;
    showSnackMessage(message);
    this.#onDone();
  }

  /** Closes the editor without a word: there was nothing to save. */
  protected leave(): void {
    this.#onDone();
  }
}
