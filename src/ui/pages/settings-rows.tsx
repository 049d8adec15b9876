import type { ComponentChildren } from 'preact';
import { SegmentedChoice } from '../inputs/choices.tsx';
import { FieldNameContext, useNewFieldName } from '../inputs/field-name.ts';
import { type IconCommands, icons, PathIcon } from '../look/icons.tsx';
import { Spinner } from '../look/spinner.tsx';
import { UnderDevelopmentBadge } from './cards.tsx';
import css from './settings-rows.module.css';

/** A white card of rows with a hairline between each two. */
export function SettingsGroup({ children, testId }: { children: ComponentChildren; testId?: string }) {
  return (
    <div class={css.group} data-testid={testId}>
      {children}
    </div>
  );
}

interface SettingsRowProps {
  readonly title: string;
  readonly value?: string;
  readonly onTap?: () => void;
  /** In a row with `onTap`, it must not be a switch or a button. */
  readonly trailing?: ComponentChildren;
  /** Shows the value dark and bold; with `placeholderValue` softer, when it only says that there is none. */
  readonly strongValue?: boolean;
  readonly placeholderValue?: boolean;
  readonly danger?: boolean;
  readonly chevron?: boolean;
  readonly busy?: boolean;
  /** Greyed, with "待开发" in place of everything a tap could do. */
  readonly comingSoon?: boolean;
  /** No line between this row and what follows it. */
  readonly noDivider?: boolean;
  readonly testId?: string;
}

/** A row of the settings pages. A switch in it takes the row's title as its name and its taps too. */
export function SettingsRow(props: SettingsRowProps) {
  const { busy, comingSoon } = props;
  const name = useNewFieldName();
  const classes = [css.row, props.noDivider && css.noDivider, (busy || comingSoon) && css.quiet];
  const common = { class: classes.filter(Boolean).join(' '), 'data-testid': props.testId };
  const content = (
    <>
      <span
        id={name.labelId}
        class={`${css.title} ${props.danger ? css.danger : ''} ${props.value ? css.half : ''}`}
      >
        {props.title}
      </span>
      <span class={css.end}>
        {props.value && <span class={`${css.value} ${valueLook(props)}`}>{props.value}</span>}
        {comingSoon ? <UnderDevelopmentBadge /> : props.trailing}
        {busy && <Spinner size={20} stroke={2} label="正在处理" />}
        {props.chevron && !busy && !comingSoon && <Chevron size={20} />}
      </span>
    </>
  );
  if (props.onTap && !comingSoon) {
    return (
      <button type="button" {...common} disabled={busy} onClick={props.onTap}>
        {content}
      </button>
    );
  }
  return (
    <FieldNameContext.Provider value={name}>
      <label {...common} for={name.controlId}>
        {content}
      </label>
    </FieldNameContext.Provider>
  );
}

function valueLook({ strongValue, placeholderValue }: SettingsRowProps): string | undefined {
  if (!strongValue) return '';
  return placeholderValue ? css.placeholder : css.strong;
}

interface SettingsNavRowProps {
  readonly title: string;
  readonly icon?: IconCommands;
  readonly value?: string;
  readonly trailing?: ComponentChildren;
  /** Only the title, in the middle. */
  readonly centred?: boolean;
  readonly onTap: () => void;
  readonly testId?: string;
}

/** A row of the settings home, which leads to a page. */
export function SettingsNavRow({
  title,
  icon,
  value,
  trailing,
  centred,
  onTap,
  testId,
}: SettingsNavRowProps) {
  return (
    <button
      type="button"
      class={`${css.row} ${css.nav} ${centred ? css.centred : ''}`}
      data-testid={testId}
      onClick={onTap}
    >
      {icon && !centred && <PathIcon commands={icon} strokeWidth={1.8} />}
      <span class={css.navTitle}>{title}</span>
      {!centred && (
        <>
          {value && (
            <span class={css.navValue} data-testid="settings-home-value">
              {value}
            </span>
          )}
          {trailing}
          <Chevron size={18} />
        </>
      )}
    </button>
  );
}

const Chevron = ({ size }: { size: number }) => (
  <PathIcon commands={icons.chevronRight} size={size} strokeWidth={2} colour="var(--text-faint)" />
);

interface SettingsActionProps {
  readonly label: string;
  readonly onTap?: () => void;
  readonly testId?: string;
}

/** The small button at the end of a settings row. */
export function SettingsActionButton({ label, onTap, testId }: SettingsActionProps) {
  return (
    <button type="button" class={css.action} disabled={!onTap} data-testid={testId} onClick={onTap}>
      {label}
    </button>
  );
}

const tagPickerModes = [
  ['initials', '首字母'],
  ['search', '搜索'],
] as const;

export function TagPickerModeTabs(props: { value: string; onSelect?: (mode: string) => void }) {
  return (
    <div class={css.tabs}>
      <SegmentedChoice<string> {...props} options={tagPickerModes} look="raised" keyPrefix="set-tag-picker" />
    </div>
  );
}

/** Shows the language; a tap lets the user choose another. */
export function LanguageBox({ label, onTap }: { label: string; onTap?: () => void }) {
  return (
    <button
      type="button"
      class={css.language}
      aria-label={`语言 ${label}`}
      disabled={!onTap}
      data-testid="set-language-box"
      onClick={onTap}
    >
      {label}
      <PathIcon commands={icons.chevronDown} size={16} strokeWidth={2} />
    </button>
  );
}
