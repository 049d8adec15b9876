import type { ComponentChildren } from 'preact';
import { icons, PathIcon } from '../look/icons.tsx';
import { FieldNameContext, useInputName, useNewFieldName } from './field-name.ts';
import css from './switches.module.css';

interface ToggleSwitchProps {
  readonly value: boolean;
  /** Given the opposite of the value; without it the switch is shown disabled. */
  readonly onChange?: (value: boolean) => void;
  readonly size?: 'normal' | 'small';
  /** What it switches, when no label stands beside it. */
  readonly label?: string;
  readonly testId?: string;
}

export function ToggleSwitch({ value, onChange, size = 'normal', ...props }: ToggleSwitchProps) {
  const name = useInputName(props.label);
  return (
    <button
      type="button"
      role="switch"
      class={`${css.switch} ${size === 'small' ? css.small : ''}`}
      {...name}
      aria-checked={value}
      disabled={!onChange}
      data-testid={props.testId}
      onClick={() => onChange?.(!value)}
    />
  );
}

interface SwitchRowProps {
  readonly label: string;
  readonly value: boolean;
  readonly onChange?: (value: boolean) => void;
  /** The test id is "field-" and this, unless `testId` is given. */
  readonly name?: string;
  readonly testId?: string;
}

/** A label with its switch at the end of the line. */
export function SwitchRow({ label, name, testId = `field-${name}`, ...props }: SwitchRowProps) {
  const field = useNewFieldName();
  return (
    <FieldNameContext.Provider value={field}>
      <label class={css.row} for={field.controlId}>
        <span class={css.rowLabel}>{label}</span>
        <ToggleSwitch {...props} testId={testId} />
      </label>
    </FieldNameContext.Provider>
  );
}

interface CheckBoxProps {
  readonly checked: boolean;
  readonly onChange?: (checked: boolean) => void;
  readonly label?: string;
  /** 22 px, or 18 in running text. */
  readonly size?: 22 | 18;
  readonly testId?: string;
}

export function RoundCheckBox({ checked, onChange, label, size = 22, testId }: CheckBoxProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: the owner decides what is ticked, not the element.
    <button
      type="button"
      role="checkbox"
      class={`${css.check} ${size === 18 ? css.checkSmall : ''}`}
      aria-checked={checked}
      aria-label={label}
      disabled={!onChange}
      data-testid={testId}
      onClick={() => onChange?.(!checked)}
    >
      <PathIcon commands={icons.check} size={size - 6} strokeWidth={3} />
    </button>
  );
}

interface CheckRowProps extends Omit<CheckBoxProps, 'size'> {
  readonly label: string;
}

/** A check box whose text ticks it too. */
export function CheckRow({ label, testId, ...box }: CheckRowProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the check box is a button, which a label may name.
    <label class={css.checkRow} data-testid={testId}>
      <RoundCheckBox {...box} />
      {label}
    </label>
  );
}

/** The place of a picked picture in the selection; an empty ring while it is 0. */
export function GalleryOrderBadge({ order, size }: { order: number; size: number }) {
  const isPicked = order > 0;
  return (
    <span
      class={`${css.order} ${isPicked ? css.picked : ''} ${order > 99 ? css.long : ''}`}
      style={{ width: `${size}px`, height: `${size}px` }}
      data-testid={isPicked ? 'gallery-order' : undefined}
    >
      {isPicked && order}
    </span>
  );
}

interface SelectableImageProps {
  readonly image: ComponentChildren;
  readonly label: string;
  /** Its place in the selection, from 0; below 0 it is not selected. */
  readonly index: number;
  readonly onTap?: () => void;
  readonly testId?: string;
}

/** A picture that can be picked; fills the width it is given. */
export function SelectableImageTile({ image, label, index, onTap, testId }: SelectableImageProps) {
  const isSelected = index >= 0;
  return (
    <button
      type="button"
      class={css.tile}
      aria-pressed={isSelected}
      aria-label={isSelected ? `${label}，第 ${index + 1} 张` : label}
      disabled={!onTap}
      data-testid={testId}
      onClick={onTap}
    >
      {image}
      <span class={css.mark}>{isSelected && index + 1}</span>
    </button>
  );
}
