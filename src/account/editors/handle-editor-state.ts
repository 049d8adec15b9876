/*
 * Holds the typed handle and takes it through checking, confirmation and saving. save() asks the
 * confirm callback first, then passes #save to the inherited runProfileEditorSave, which shows the
 * message and closes the editor after a success.
 */
import { computed, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import type { HandleStatus } from '../settings/profile-settings.ts';
import { formatDateYmd, parseServiceTime } from '../settings/service-times.ts';
import type { SettingsFormApp } from '../settings/settings-api.ts';
import { ProfileEditorState } from './profile-editor-state.ts';

interface HandleEditorOptions {
  readonly status: HandleStatus;
  readonly save: (handle: string) => Promise<void>;
  /** Asks whether the user is sure: a handle can be changed only once a month. */
  readonly confirm: (handle: string) => Promise<boolean>;
  readonly onDone: () => void;
}

/** The name after "@" that the user's page is found under. */
export class HandleEditorState extends ProfileEditorState {
  readonly #options: HandleEditorOptions;
  readonly handle = signal('');
  /**
   * Computed lazily, so it may read #options here although the constructor sets that field later.
   */
  readonly canSave = computed(() => {
    const { canChange, handle } = this.#options.status;
    const typed = this.handle.value;
    return canChange && typed !== '' && typed !== handle;
  });

  constructor(app: SettingsFormApp, options: HandleEditorOptions) {
    super(app, options.onDone);
    this.#options = options;
    this.handle.value = options.status.handle;
  }

  async save(): Promise<void> {
    // Read once before the question, so the handle that the user confirmed is the one that is
    // sent.
    const handle = this.handle.value;
    if (!this.canSave.value || this.busy.value) return;
    // The page can close while the question is open, hence the isShown check after the await.
    if (!(await this.#options.confirm(handle)) || !this.isShown) return;
    await this.runProfileEditorSave(() => this.#save(handle), '识别码已修改', this.handle);
  }

  async #save(handle: string): Promise<void> {
    try {
      await this.#options.save(handle);
    } catch (error) {
      // Only this code gets the date added; other errors go on unchanged.
      if (!(error instanceof ApiError) || error.code !== 'handle_too_soon') throw error;
      const next = formatDateYmd(parseServiceTime(error.details.next_change_at));
      // Without a readable date the original error stands, so no message ends in a bare "下次可修改：".
      if (!next) throw error;
      throw new ApiError(error.status, error.code, `${error.message}下次可修改：${next}`, error.details);
    }
  }
}

/** Removes blanks and the "@" in front, as people paste them. */
export const cleanHandle = (text: string): string => text.replace(/\s/g, '').replace(/^[@＠]/, '');
