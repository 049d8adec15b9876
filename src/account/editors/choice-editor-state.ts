/*
 * Holds what is chosen on the gender and identity pages until it is saved. Both states build on
 * ProfileEditorState, whose runProfileEditorSave carries out the save. Gender is simply replaced
 * by the next choice, while identities are a set that is merged on saving with what the server has
 * by then.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import { saveChanges } from '../../state/saving/save-changes.ts';
import type { SettingsApi, SettingsFormApp } from '../settings/settings-api.ts';
import { identityCatalog } from './profile-choices.ts';
import { ProfileEditorState } from './profile-editor-state.ts';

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

interface IdentityEditorOptions {
  readonly api: SettingsApi;
  readonly current: readonly string[];
  readonly save: (chosen: readonly string[]) => Promise<void>;
  readonly onDone: () => void;
}

/**
 * Filtering the catalogue's own keys gives its order, drops unknown identities and leaves no
 * duplicates.
 */
const inOrder = (isChosen: (identity: string) => boolean) => [...identityCatalog.keys()].filter(isChosen);

/** Any number of identities. */
export class IdentityEditorState extends ProfileEditorState {
  readonly #app: SettingsFormApp;
  readonly #options: IdentityEditorOptions;
  readonly #chosen = signal<readonly string[]>([]);
  /** In the order of the catalogue; identities that it does not have are left out. */
  readonly chosen: ReadonlySignal<readonly string[]> = this.#chosen;

  constructor(app: SettingsFormApp, options: IdentityEditorOptions) {
    super(app, options.onDone);
    this.#app = app;
    this.#options = options;
    this.#chosen.value = inOrder((identity) => options.current.includes(identity));
  }

  toggle(changed: string): void {
    const before = this.#chosen.value;
    // The two tests differ for an identity that stays chosen or is newly chosen: with a and b
    // chosen, toggling b leaves a.
    this.#chosen.value = inOrder((identity) => before.includes(identity) !== (identity === changed));
  }

  save(): Promise<void> {
    const { api, current, save } = this.#options;
    return this.runProfileEditorSave(() =>
      saveChanges({
        client: this.#app.api,
        typed: { chosen: new Set(this.#chosen.value) },
        shown: { chosen: new Set(current) },
        // Fetched at the time of saving, so that changes made on another phone since this page
        // opened are kept.
        read: async () => ({ chosen: new Set((await api.fetchProfileSettings()).identities) }),
        write: ({ chosen }) => save(inOrder((identity) => chosen.has(identity))),
      }),
    );
  }
}
