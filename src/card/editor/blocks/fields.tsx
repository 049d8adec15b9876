/*
 * Draws the labelled inputs that block forms are built from, each tied to one key of a block's
 * config. A field reads its setting from the shared form state and hands a change back through
 * `setConfigValue` under the same key. Texts go there without the third argument, while choices
 * and switches pass `true` to have the change saved at once. The number and text choices first
 * settle which option counts as chosen, then leave the drawing to one common component.
 */
import { type Options, SegmentedChoice } from '../../../ui/inputs/choices.tsx';
import { FieldSection } from '../../../ui/inputs/form-rows.tsx';
import { SwitchRow } from '../../../ui/inputs/switches.tsx';
import { FormTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { jsonIntOrNull } from '../../../values/json.ts';
import type { BlockEditorState } from './block-editor-state.ts';
import css from './block-forms.module.css';

export interface BlockFormProps {
  readonly form: BlockEditorState;
}

interface FieldProps extends BlockFormProps {
  readonly label: string;
  /** The setting's key in the block's "config". */
  readonly name: string;
}

interface TextFieldProps extends FieldProps {
  /** In characters. */
  readonly limit: number;
  readonly lines?: number;
  readonly hint?: string;
}

/** A text of the block; saved after a pause in typing. */
export function TextField({ form, label, name, limit, lines, hint }: TextFieldProps) {
  return (
    <FieldSection label={label}>
      <FormTextInput
        value={form.text(name)}
        onInput={(text) => form.setConfigValue(name, text)}
        maxLength={limit}
        lines={lines}
        hint={hint}
        testId={`field-${name}`}
      />
    </FieldSection>
  );
}

interface ChoiceFieldProps<T extends string | number> extends FieldProps {
  readonly options: Options<T>;
  /** The chosen option, when it isn't simply the saved setting. */
  readonly value?: T;
}

interface NumberChoiceProps extends ChoiceFieldProps<number> {
  readonly fallback: number;
}

/** One of a few numbers; saved at once. */
export function NumberChoice({ form, name, fallback, ...props }: NumberChoiceProps) {
  // `??` steps in for null alone, so a saved 0 stays chosen even where the fallback is 4.
  const value = jsonIntOrNull(form.config.value[name]) ?? fallback;
  // The spread comes first, so the value worked out here wins over a `value` among the props.
  return <Choice {...props} form={form} name={name} value={value} />;
}

interface TextChoiceProps extends ChoiceFieldProps<string> {
  readonly fallback: string;
}

/** One of a few values; saved at once. */
export function TextChoice({ form, name, fallback, ...props }: TextChoiceProps) {
  // An empty text counts as unset and gives the fallback. The spread comes last, so a `value` from
  // the caller replaces this one.
  return <Choice form={form} name={name} value={form.text(name) || fallback} {...props} />;
}

function Choice<T extends string | number>({ form, label, name, options, value }: ChoiceFieldProps<T>) {
  return (
    <FieldSection label={label}>
      <SegmentedChoice
        options={options}
        value={value}
        onSelect={(chosen) => form.setConfigValue(name, chosen, true)}
        look="compact"
        keyPrefix={`seg-${name}`}
      />
    </FieldSection>
  );
}

interface SwitchFieldProps extends FieldProps {
  /** What counts while nothing was chosen. */
  readonly isOnAtFirst?: boolean;
}

export function SwitchField({ form, label, name, isOnAtFirst = false }: SwitchFieldProps) {
  // Just a real boolean counts: a missing key shows as on with `isOnAtFirst` and as off without
  // it. The default is merely shown, not written to the config.
  const value = form.config.value[name];
  return (
    <div class={css.switch}>
      <SwitchRow
        label={label}
        name={name}
        value={isOnAtFirst ? value !== false : value === true}
        onChange={(isOn) => form.setConfigValue(name, isOn, true)}
      />
    </div>
  );
}
