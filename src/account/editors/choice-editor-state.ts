import { type ReadonlySignal, signal } from '@preact/signals';
import type { SettingsFormApp } from '../settings/settings-form-state.ts';
import { identityCatalog } from './profile-choices.ts';
import { ProfileEditorState } from './profile-editor-state.ts';

/** One of a few. */
export class GenderEditorState extends ProfileEditorState {
  readonly #chosen = signal<string | undefined>(undefined);
  readonly chosen: ReadonlySignal<string | undefined> = this.#chosen;

  constructor(app: SettingsFormApp, current: string | undefined, onDone: () => void) {
    super(app, onDone);
    this.#chosen.value = current;
  }

  choose(value: string): void {
    this.#chosen.value = value;
  }
}

/** Any number of identities. */
export class IdentityEditorState extends ProfileEditorState {
  readonly #chosen = signal<readonly string[]>([]);
  /** In the order of the catalogue; what that does not know is left out. */
  readonly chosen: ReadonlySignal<readonly string[]> = this.#chosen;

  constructor(app: SettingsFormApp, current: readonly string[], onDone: () => void) {
    super(app, onDone);
    this.#choose((identity) => current.includes(identity));
  }

  toggle(changed: string): void {
    const before = this.#chosen.value;
    this.#choose((identity) => before.includes(identity) !== (identity === changed));
  }

  #choose(isChosen: (identity: string) => boolean): void {
    this.#chosen.value = [...identityCatalog.keys()].filter(isChosen);
  }
}
