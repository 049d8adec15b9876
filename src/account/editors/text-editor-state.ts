/*
 * Holds one text while it is edited and decides what saving means: nothing for a blank text that
 * is not allowed, a silent close for an unchanged one, and otherwise a call of the field's own
 * save.
 */
import { computed, signal } from '@preact/signals';
import type { SettingsFormApp } from '../settings/settings-api.ts';
import { ProfileEditorState } from './profile-editor-state.ts';

export interface TextField {
  readonly initial: string;
  readonly allowEmpty?: boolean;
  readonly multiline?: boolean;
  readonly save: (text: string) => Promise<void>;
}

/** One text of the profile. */
export class TextEditorState extends ProfileEditorState {
  readonly #field: TextField;
  readonly text = signal('');
  /**
   * Blanks alone count as empty, so they pass only with allowEmpty.
   */
  readonly canSave = computed(() => this.#field.allowEmpty || this.text.value.trim() !== '');

  constructor(app: SettingsFormApp, field: TextField, onDone: () => void) {
    super(app, onDone);
    this.#field = field;
    this.text.value = field.initial;
  }

  /**
   * Both sides are trimmed: " 小满 " is no change from "小满".
   */
  get #isChanged(): boolean {
    return this.text.value.trim() !== this.#field.initial.trim();
  }

  override get isUnsaved(): boolean {
    // A changed single line does not count as unsaved; only multiline text does.
    return !!this.#field.multiline && this.#isChanged;
  }

  async save(): Promise<void> {
    if (!this.canSave.value) return;
    const text = this.text.value.trim();
    if (!this.#isChanged) this.leave();
    else await this.runProfileEditorSave(() => this.#field.save(text), undefined, this.text);
  }
}
