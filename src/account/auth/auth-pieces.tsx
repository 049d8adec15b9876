import type { ReadonlySignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useAppScope } from '../../app-scope.ts';
import { icons, PathIcon } from '../../ui/icons.tsx';
import { ScrollArea } from '../../ui/scroll-area.tsx';
import { RoundCheckBox } from '../../ui/switches.tsx';
import css from './auth-pieces.module.css';
import { AuthImageWall } from './image-wall.tsx';

export interface DialCode {
  /** Without "+". */
  readonly dial: string;
  readonly label: string;
}

export const loginDialCodes: readonly DialCode[] = [{ dial: '86', label: '中国大陆' }];

/** The picture wall with the white card of an account page over its lower edge. */
export function AuthPageFrame(props: {
  children: ComponentChildren;
  testId?: string;
  above?: ComponentChildren;
}) {
  return (
    <ScrollArea class={css.page} testId={props.testId}>
      <AuthImageWall />
      {props.above}
      <div class={css.card}>{props.children}</div>
    </ScrollArea>
  );
}

interface DialCodePickerProps {
  readonly value: string;
  readonly codes: readonly DialCode[];
  readonly onSelect?: (dial: string) => void;
  readonly testId?: string;
}

/** The country code in front of a phone number. What it shows is what is sent. */
export function DialCodePicker({ value, codes, onSelect, testId }: DialCodePickerProps) {
  const offered = codes.length > 0 ? codes : loginDialCodes;
  return (
    <label class={css.dial}>
      <span aria-hidden="true">+{value}</span>
      <PathIcon commands={icons.chevronDown} size={14} />
      <select
        class={css.dialSelect}
        aria-label="国家或地区代码"
        value={value}
        disabled={!onSelect}
        data-testid={testId}
        onChange={(event) => onSelect?.(event.currentTarget.value || '86')}
      >
        {offered.map(({ dial, label }) => (
          <option key={dial} value={dial}>
            +{dial} {label}
          </option>
        ))}
      </select>
    </label>
  );
}

interface CheckRowProps {
  readonly value: boolean;
  readonly onChange?: (value: boolean) => void;
  readonly name: string;
  /** May hold links: a tap on them leaves the box alone. */
  readonly children: ComponentChildren;
  readonly testId?: string;
}

export function AuthCheckRow({ value, onChange, name, children, testId }: CheckRowProps) {
  return (
    <div class={css.checkRow}>
      <RoundCheckBox checked={value} onChange={onChange} label={name} size={18} testId={testId} />
      {/* biome-ignore lint/a11y: the box itself is there for the keyboard and for screen readers. */}
      <div
        class={css.checkLabel}
        onClick={(event) => {
          if (!(event.target as Element).closest('button')) onChange?.(!value);
        }}
      >
        {children}
      </div>
    </div>
  );
}

export function AuthAgreementLine(props: {
  readonly agreed: ReadonlySignal<boolean>;
  readonly onChange?: (agreed: boolean) => void;
  readonly testId?: string;
}) {
  return (
    <AuthCheckRow
      value={props.agreed.value}
      onChange={props.onChange}
      name="我已阅读并同意《用户协议》和《隐私政策》"
      testId={props.testId}
    >
      我已阅读并同意
      <AgreementLinks />
    </AuthCheckRow>
  );
}

/** Both agreements as links to the service's pages. */
export function AgreementLinks() {
  const { openWebPage } = useAppScope();
  return (
    <>
      <button type="button" class={css.link} onClick={() => openWebPage('用户协议', '/user-agreement')}>
        《用户协议》
      </button>
      和
      <button
        type="button"
        class={css.link}
        onClick={() => openWebPage('隐私政策', '/user-agreement/privacy')}
      >
        《隐私政策》
      </button>
    </>
  );
}
