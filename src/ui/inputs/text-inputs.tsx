import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { icons, PathIcon } from '../look/icons.tsx';
import { digitsIn } from './characters.ts';
import { TextControl, type TextControlProps, type TextInputProps } from './text-control.tsx';
import css from './text-inputs.module.css';

export type { KeyboardKind, TextInputProps } from './text-control.tsx';

/** The 48 px box of the account pages: border and ring while its input has the focus. */
export function InputFrame(props: {
  readonly leading?: ComponentChildren;
  readonly trailing?: ComponentChildren;
  readonly children: ComponentChildren;
}) {
  const looks = [css.frame, props.leading && css.withLeading, props.trailing && css.withTrailing];
  return (
    <div class={looks.filter(Boolean).join(' ')}>
      {props.leading}
      {props.children}
      {props.trailing}
    </div>
  );
}

/** A single line without a box of its own, for an `InputFrame` or a bar. */
export function BareTextInput(props: TextInputProps & Pick<TextControlProps, 'clean'>) {
  return <TextControl {...props} class={css.bare} />;
}

/** A boxed input whose text is searched for while one types. */
export function SearchTextInput(props: TextInputProps) {
  const glass = (
    <span class={css.glass}>
      <PathIcon commands={icons.search} size={18} />
    </span>
  );
  return (
    <InputFrame leading={glass}>
      <BareTextInput enterKey="search" autocomplete="off" {...props} />
    </InputFrame>
  );
}

interface SearchHitProps {
  readonly label: string;
  readonly onTap: () => void;
  readonly testId: string;
}

/** One search result, below the input. */
export const SearchHit = ({ label, onTap, testId }: SearchHitProps) => (
  <button type="button" class={css.hit} data-testid={testId} onClick={onTap}>
    {label}
  </button>
);

interface LinesProps extends TextInputProps {
  /** From two on the text may hold line breaks, and the input grows with it. */
  readonly lines?: number;
}

/** The input of the work pages: grows by two lines. */
export function AppTextInput(props: LinesProps) {
  return <TextControl {...props} class={css.app} />;
}

/** The dense input of the card editor: grows by three lines. */
export function FormTextInput({ lines = 1, ...props }: LinesProps) {
  return <TextControl {...props} lines={lines} mostLines={lines + 3} class={css.form} />;
}

/** For notes and statements: at least `lines` lines, at most eight. */
export function MultilineInputField({ lines = 3, ...props }: LinesProps) {
  return <TextControl {...props} lines={Math.max(2, lines)} mostLines={8} class={css.notes} />;
}

export interface PasswordInputProps extends TextInputProps {
  /** Which password a password manager should offer. */
  readonly purpose: 'current' | 'new';
  readonly eyeTestId?: string;
}

/** Takes a password exactly as typed; the eye shows it. */
export function PasswordInput({ purpose, eyeTestId, ...props }: PasswordInputProps) {
  const [hidden, setHidden] = useState(true);
  const eye = (
    <button
      type="button"
      class={css.eye}
      aria-label={hidden ? '显示密码' : '隐藏密码'}
      title={hidden ? '显示密码' : '隐藏密码'}
      aria-pressed={!hidden}
      disabled={props.disabled}
      data-testid={eyeTestId}
      // The input keeps the focus, and with it the keyboard.
      onPointerDown={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => setHidden(!hidden)}
    >
      <PathIcon commands={icons.eye} size={18} />
    </button>
  );
  return (
    <InputFrame trailing={eye}>
      <TextControl
        {...props}
        class={css.bare}
        secret={hidden ? 'hidden' : 'shown'}
        autocomplete={`${purpose}-password`}
      />
    </InputFrame>
  );
}

const codeLength = 6;

/** When a whole message is pasted, its first digits are the code. Later ones may say how long that is valid. */
const codeIn = (text: string) => digitsIn(text).slice(0, codeLength);

/** Six boxes over one unseen input; a pasted or filled-in code lands in all of them. */
export function VerificationCodeInput(props: TextInputProps) {
  const code = typeof props.value === 'string' ? props.value : props.value.value;
  const active = Math.min(code.length, codeLength - 1);
  return (
    <div class={css.boxes}>
      <TextControl
        label="验证码"
        testId="auth-code"
        {...props}
        class={css.code}
        keyboard="whole"
        autocomplete="one-time-code"
        clean={codeIn}
      />
      {Array.from({ length: codeLength }, (_, place) => (
        <span key={place} class={`${css.box} ${place === active ? css.active : ''}`} aria-hidden="true">
          {code[place]}
        </span>
      ))}
    </div>
  );
}

interface HomeSearchProps {
  readonly value: TextInputProps['value'];
  readonly onInput?: (text: string) => void;
  readonly onSubmit: (text: string) => void;
}

/** The pill over the home feed: searches when the keyboard's search key is pressed. */
export function HomeSearchField(props: HomeSearchProps) {
  return (
    <search class={css.search}>
      <PathIcon commands={icons.search} size={16} />
      <TextControl
        {...props}
        class={css.query}
        keyboard="search"
        label="搜索"
        hint="搜索角色、作品、动作"
        testId="home-query"
      />
    </search>
  );
}
