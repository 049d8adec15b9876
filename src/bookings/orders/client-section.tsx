/*
 * Draws the part of the order form about the client and the character. Values are read from the
 * form's signals and go back through `form.change`, except for two ways in: the client's name
 * passes through `clients`, which also looks for suggestions, and a picked character passes
 * through `form.chooseCharacter`. The character can be typed by hand too, so the form stays usable
 * when the tags can't be loaded.
 */
import { useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { FieldGroup, FieldPair } from '../../ui/inputs/form-rows.tsx';
import { CheckRow } from '../../ui/inputs/switches.tsx';
import { peopleLabels } from '../common/ledger-codes.ts';
import type { BookingEditorState } from './booking-editor-state.ts';
import { characterPath, loadCharacters } from './character-choice.ts';
import { showCharacterPicker } from './character-picker.tsx';
import type { ClientNames } from './client-names.ts';
import css from './client-section.module.css';
import { BookingFormSection, FieldInput, OrderTextField } from './form-section.tsx';
import type { OrderForm } from './order-form.ts';

/**
 * The handler given to the name field takes the place of the one in `OrderTextField`, so
 * `clients.type` has to write the name to the form itself. The focus handlers sit on the element
 * around the field, which the `focusin` and `focusout` events of the input reach by bubbling.
 */
export function ClientSection({ state }: { state: BookingEditorState }) {
  const { form, clients } = state;
  return (
    <BookingFormSection title="对方与角色">
      <div class={css.client}>
        <FieldPair>
          <div
            data-testid="bk-cn"
            onFocusIn={() => clients.focus(true)}
            onFocusOut={() => clients.focus(false)}
          >
            <OrderTextField
              state={state}
              field="client_cn"
              label="CN"
              maxLength={80}
              autocomplete="off"
              onInput={(name) => clients.type(name)}
            />
          </div>
          <OrderTextField
            state={state}
            field="client_contact"
            label="联系方式"
            hint="只是文字，例如 QQ 123456"
            maxLength={160}
          />
        </FieldPair>
        <NameSuggestions clients={clients} />
      </div>
      <CharacterField state={state} />
      <OrderTextField state={state} field="costume" label="服装 / 造型" maxLength={80} />
      <FieldGroup label="人数" highlighted={form.missing.value.has('people')}>
        <ChoiceChipGroup
          options={peopleLabels}
          value={form.fields.people.value}
          onSelect={(people) => form.change('people', people)}
          keyPrefix="bk-people"
        />
      </FieldGroup>
      <OrderTextField state={state} field="photo_count" label="张数" keyboard="whole" maxLength={6} />
      <CheckRow
        label="需要修图"
        checked={form.fields.needs_retouch.value}
        onChange={(needed) => form.change('needs_retouch', needed)}
        testId="bk-retouch"
      />
    </BookingFormSection>
  );
}

/** Lies over the gap below the input, so that nothing moves under the finger when it comes and goes. */
function NameSuggestions({ clients }: { clients: ClientNames }) {
  // Also empty when the field has no focus, so the list goes away as soon as the user moves to
  // another field.
  const names = clients.offered.value;
  if (names.length === 0) return null;
  return (
    <div class={css.names} data-testid="bk-cn-suggest">
      {names.map((name) => (
        <button
          key={name}
          type="button"
          class={css.name}
          data-testid={`bk-cn-option-${name}`}
          // The input keeps the focus, else the names are gone before the tap counts.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => clients.choose(name)}
        >
          {name}
        </button>
      ))}
    </div>
  );
}

/**
 * Typing changes `character_text` alone from here, while picking hands over the whole path of
 * tags. The button is busy only while the tags load, not while the picker is open.
 */
function CharacterField({ state }: { state: BookingEditorState }) {
  const { form } = state;
  const { api } = useAppScope();
  const [loading, setLoading] = useState(false);
  const pick = async () => {
    setLoading(true);
    // `finally` ends the busy state even when an unexpected error is thrown. When the tags can't
    // be read, `loadCharacters` has already shown its message and gives undefined, so nothing more
    // is said here.
    const characters = await loadCharacters(api).finally(() => setLoading(false));
    // The wait may have been too long for the user.
    if (!characters || !state.isShown) return;
    // The walk starts at the root of the characters, so the root is the first id of the result.
    // `characterPath` drops it again: [1, 4, 9] becomes the steps for 4 and 9.
    const ids = await showCharacterPicker(characters.tree, [characters.root.tagId]);
    // Without a choice the form keeps the character it had.
    if (ids && ids.length > 0) form.chooseCharacter(characterPath(characters.tree, ids));
  };
  return (
    <FieldGroup
      label="角色"
      highlighted={form.missing.value.has('character_text')}
      help={<LinkedTag form={form} />}
    >
      <div class={css.character}>
        <FieldInput
          value={form.fields.character_text}
          onInput={(text) => form.change('character_text', text)}
          hint="从 Tag 选，或直接手填"
          maxLength={80}
        />
        <ActionPillButton
          label="从角色 Tag 选"
          compact
          busy={loading}
          onTap={() => void pick()}
          testId="bk-pick-character"
        />
      </div>
    </FieldGroup>
  );
}

/**
 * Tells the user that the order is tied to a tag, not just to a typed name. A tag id can be there
 * without a path, and then a general text stands in for the names. A path with the names A and B
 * reads "Tag：A / B".
 */
function LinkedTag({ form }: { form: OrderForm }) {
  if (form.fields.character_tag_id.value === undefined) return null;
  const path = form.fields.character_path.value;
  return <>{path.length === 0 ? '已关联角色 Tag' : `Tag：${path.map(({ name }) => name).join(' / ')}`}</>;
}
