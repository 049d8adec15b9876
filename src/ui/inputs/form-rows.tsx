import type { ComponentChildren } from 'preact';
import { ErrorSlot } from '../layers/messages.tsx';
import { SheetBody } from '../layers/sheets.tsx';
import { type IconCommands, icons, PathIcon } from '../look/icons.tsx';
import { FeaturePage } from '../pages/page-frames.tsx';
import { ignoreTaps } from '../touch/ignore-taps.ts';
import { FilledButton, TextLinkButton } from './buttons.tsx';
import { type Options, SegmentedChoice } from './choices.tsx';
import { FieldNameContext, useInputName, useNewFieldName, useValueName } from './field-name.ts';
import css from './form-rows.module.css';
import { TextControl } from './text-control.tsx';
import type { TextInputProps } from './text-inputs.tsx';

interface LabelledProps {
  readonly label: string;
  /** The input or the choices; they take the label as their name. */
  readonly children?: ComponentChildren;
}

function Labelled({ label, children, look }: LabelledProps & { look: string | undefined }) {
  const name = useNewFieldName();
  return (
    <FieldNameContext.Provider value={name}>
      <label id={name.labelId} for={name.controlId} class={look}>
        {label}
      </label>
      {children}
    </FieldNameContext.Provider>
  );
}

interface FieldGroupProps extends LabelledProps {
  readonly help?: ComponentChildren;
  /** On amber: the user should look at it. */
  readonly highlighted?: boolean;
}

/** A labelled input of the work pages. */
export function FieldGroup({ help, highlighted, ...labelled }: FieldGroupProps) {
  return (
    <div class={`${css.group} ${highlighted ? css.highlighted : ''}`}>
      <Labelled {...labelled} look={css.groupLabel} />
      {help && <div class={css.help}>{help}</div>}
    </div>
  );
}

/** A labelled control of the card editor. */
export function FieldSection(props: LabelledProps) {
  return (
    <div class={css.fieldSection}>
      <Labelled {...props} look={css.fieldSectionLabel} />
    </div>
  );
}

interface LabelledSegmentedProps<T extends string | number> {
  readonly label: string;
  readonly options: Options<T>;
  readonly value: T | undefined;
  readonly onSelect: (value: T) => void;
  readonly keyPrefix: string;
}

/** One of a few, under its label. */
export function LabelledSegmentedField<T extends string | number>({
  label,
  ...choice
}: LabelledSegmentedProps<T>) {
  return (
    <FieldSection label={label}>
      <SegmentedChoice {...choice} look="compact" />
    </FieldSection>
  );
}

/** A caption on the account pages; `first` on its card it needs less space above. */
export function FormSectionLabel({ first, ...props }: LabelledProps & { readonly first?: boolean }) {
  return <Labelled {...props} look={`${css.caption} ${first ? css.first : ''}`} />;
}

interface LabeledTextFieldProps extends TextInputProps {
  readonly label: string;
  /** Hides the text, and turns off spelling help and corrections. */
  readonly obscured?: boolean;
}

/** A label over a single-line input, as on the account editors. */
export function LabeledTextField({ label, obscured, ...input }: LabeledTextFieldProps) {
  return (
    <div class={css.labeled}>
      <Labelled label={label} look={css.labeledLabel}>
        <TextControl {...input} class={css.boxed} secret={obscured ? 'hidden' : undefined} />
      </Labelled>
    </div>
  );
}

/** Two fields side by side; below each other where enlarged text needs the width. */
export function FieldPair({ children }: { children: ComponentChildren }) {
  return <div class={css.pair}>{children}</div>;
}

interface PickerFieldProps {
  /** Empty while nothing is chosen. */
  readonly value: string;
  readonly placeholder: string;
  readonly icon: IconCommands;
  readonly onTap?: () => void;
  /** Adds a cross while a value is set. */
  readonly onClear?: () => void;
  readonly faulty?: boolean;
  readonly label?: string;
  readonly testId?: string;
}

/** Looks like an input and opens a picker. */
export function PickerField(props: PickerFieldProps) {
  const { value, placeholder, icon, onTap, onClear, faulty, label, testId } = props;
  const name = useValueName(label, value || placeholder);
  const canClear = value !== '' && !!onClear;
  return (
    <div class={css.picker}>
      <button
        type="button"
        {...name}
        class={css.pick}
        aria-invalid={faulty || undefined}
        disabled={!onTap}
        data-testid={testId}
        onClick={onTap}
      >
        <span class={value ? css.picked : css.unpicked}>{value || placeholder}</span>
        {!canClear && <PathIcon commands={icon} size={18} />}
      </button>
      {canClear && (
        <button
          type="button"
          class={css.clear}
          aria-label="清除"
          data-testid={testId && `${testId}-clear`}
          onClick={onClear}
        >
          <PathIcon commands={icons.close} size={18} />
        </button>
      )}
    </div>
  );
}

interface DropDownProps<T> {
  readonly options: Options<T>;
  readonly value: T;
  readonly onSelect?: (value: T) => void;
  readonly label?: string;
  readonly testId?: string;
}

/** One of many, in the phone's own list. A value that is not among the options shows the first. */
export function DropDownField<T>({ value, onSelect, label, testId, ...props }: DropDownProps<T>) {
  const options = [...props.options];
  const current = Math.max(
    0,
    options.findIndex(([option]) => option === value),
  );
  const name = useInputName(label);
  return (
    <div class={css.picker}>
      <select
        {...name}
        class={css.select}
        value={current}
        disabled={!onSelect}
        data-testid={testId}
        onChange={(event) => onSelect?.(options[event.currentTarget.selectedIndex]![0])}
      >
        {options.map(([option, text], index) => (
          <option key={String(option)} value={index}>
            {text}
          </option>
        ))}
      </select>
      <PathIcon commands={icons.chevronDown} size={16} strokeWidth={2} />
    </div>
  );
}

interface DraftRestoreBarProps {
  /** The name in the draft, such as a client's, if it has one. */
  readonly name?: string;
  readonly onRestore: () => void;
  readonly onDiscard: () => void;
}

/** Offers what was typed before and never saved. */
export function DraftRestoreBar({ name, onRestore, onDiscard }: DraftRestoreBarProps) {
  // The next draft takes its place at once: the second tap of a double tap would answer for that one too.
  const once = (answer: () => void) => () => {
    ignoreTaps();
    answer();
  };
  return (
    <div class={css.draft} role="status" data-testid="draft-bar">
      <span class={css.draftText}>有未保存的修改{name && `：${name}`}</span>
      <span class={css.draftAnswers}>
        <TextLinkButton label="恢复" weight={800} testId="draft-restore" onTap={once(onRestore)} />
        <TextLinkButton label="丢弃" weight={800} testId="draft-discard" onTap={once(onDiscard)} />
      </span>
    </div>
  );
}

interface EditPageProps {
  readonly title: string;
  readonly children: ComponentChildren;
  readonly onBack: () => void;
  /** Without it "保存" is disabled. */
  readonly onSave?: () => void;
  readonly busy: boolean;
  readonly errorText?: string;
  readonly testId?: string;
}

/** The page of one field's editor: the fields, an error over them, and "保存" at the bottom. */
export function EditPageFrame({
  title,
  children,
  onBack,
  onSave,
  busy,
  errorText = '',
  testId,
}: EditPageProps) {
  return (
    <FeaturePage title={title} onBack={onBack} testId={testId}>
      <SheetBody footer={<FilledButton label="保存" busy={busy} onTap={onSave} testId="edit-save" />}>
        <div class={css.edit}>
          <ErrorSlot message={errorText} busy={busy} testId="edit-error" />
          {children}
        </div>
      </SheetBody>
    </FeaturePage>
  );
}
