/*
 * Draws the two profile pages where the user picks from a fixed list: one gender, or several
 * identities. Each page creates its state object, reads the signals while rendering and passes
 * clicks back to the state. Saving runs through that state, which also supplies the busy flag and
 * the error text for the frame.
 */
import { useAppScope } from '../../app-scope.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { EditPageFrame } from '../../ui/inputs/form-rows.tsx';
import { SettingsApi } from '../settings/settings-api.ts';
import { GenderEditorState, IdentityEditorState } from './choice-editor-state.ts';
import css from './editors.module.css';
import { OptionList } from './option-list.tsx';
import { genderLabels, identityCatalog } from './profile-choices.ts';

/**
 * The two types differ for gender: there may be no current value, but what is saved is always a
 * string.
 */
interface ChoiceEditorProps<Current, Chosen> {
  readonly current: Current;
  readonly save: (chosen: Chosen) => Promise<void>;
  readonly onClose: () => void;
}

export function GenderEditorPage(props: ChoiceEditorProps<string | undefined, string>) {
  const { current, save, onClose } = props;
  const app = useAppScope();
  const state = useScreenState(() => new GenderEditorState(app, current, onClose));
  // Reading the signal during rendering subscribes the page, so a new choice draws it again.
  const chosen = state.chosen.value;
  const isBusy = state.busy.value;
  return (
    <EditPageFrame
      title="性别"
      onBack={onClose}
      onSave={chosen === undefined ? undefined : () => void state.runProfileEditorSave(() => save(chosen))}
      busy={isBusy}
      errorText={state.errorText.value}
      testId="edit-gender"
    >
      <OptionList
        options={genderLabels}
        value={chosen}
        onSelect={isBusy ? undefined : (value) => state.choose(value)}
        keyPrefix="choice"
        label="性别"
      />
    </EditPageFrame>
  );
}

export function IdentityEditorPage(props: ChoiceEditorProps<readonly string[], readonly string[]>) {
  const { current, save, onClose: onDone } = props;
  const app = useAppScope();
  // The state gets `save` itself, since it first compares the choice with what the server holds
  // now. The gender page has no such step and wraps `save` on its own.
  const state = useScreenState(() => {
    const api = new SettingsApi(app.api);
    return new IdentityEditorState(app, { api, current, save, onDone });
  });
  const chosen = state.chosen.value;
  const isBusy = state.busy.value;
  return (
    <EditPageFrame
      title="身份"
      onBack={onDone}
      onSave={() => void state.save()}
      busy={isBusy}
      errorText={state.errorText.value}
      testId="edit-identities"
    >
      <div class={css.stack}>
        <p class={css.paragraph}>可多选。</p>
        <fieldset class={css.chips} aria-label="身份">
          {[...identityCatalog].map(([identity, label]) => (
            <button
              key={identity}
              type="button"
              class={css.chip}
              aria-pressed={chosen.includes(identity)}
              disabled={isBusy}
              data-testid={`identity-${identity}`}
              onClick={() => state.toggle(identity)}
            >
              {label}
            </button>
          ))}
        </fieldset>
      </div>
    </EditPageFrame>
  );
}
