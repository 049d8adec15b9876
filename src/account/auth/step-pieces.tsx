import type { Signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import { PillPrimaryButton, TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { BareTextInput, InputFrame, type TextInputProps } from '../../ui/inputs/text-inputs.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { type IconCommands, PathIcon } from '../../ui/look/icons.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { useRetries } from '../../ui/pages/load-failures.tsx';
import { type DialCode, DialCodePicker } from './auth-pieces.tsx';
import css from './step-pieces.module.css';

/** How far the sign-up has come; the last of the four steps is the profile. */
export function SignUpStepIndicator({ step }: { step: 1 | 2 | 3 | 4 }) {
  return (
    <div class={css.steps} role="img" aria-label={`注册步骤 ${step} / 4`} data-testid="auth-steps">
      {[1, 2, 3, 4].map((place) => (
        <span key={place} class={place <= step ? css.done : undefined} />
      ))}
    </div>
  );
}

export function AuthPageTitle({ text }: { text: string }) {
  return <h1 class={css.title}>{text}</h1>;
}

/** One sentence with the address it is about. */
export function AuthStatusLine(props: { before: string; value: string; after?: string }) {
  return (
    <p class={css.status} data-testid="auth-status">
      {props.before}
      <b class={css.value}>{props.value}</b>
      {props.after}
    </p>
  );
}

/** `near`: it belongs to the control right above. */
export function AuthHintText({ text, near }: { text: string; near?: boolean }) {
  return (
    <div class={near ? css.nearHint : css.hint}>
      <NoticeBanner message={text} />
    </div>
  );
}

/** A form whose main button the keyboard's action key presses too. */
export function StepForm({ children }: { children: ComponentChildren }) {
  return <form onSubmit={(event) => event.preventDefault()}>{children}</form>;
}

interface AuthPrimaryButtonProps {
  readonly label: string;
  /** Without it the button is disabled. */
  readonly onTap?: () => void;
  readonly busy?: boolean;
  /** Smaller, as the button of a card. */
  readonly inCard?: boolean;
  readonly testId?: string;
}

export function AuthPrimaryButton({ inCard, ...button }: AuthPrimaryButtonProps) {
  return (
    <div class={inCard ? css.cardAction : css.action}>
      <PillPrimaryButton {...button} submit />
    </div>
  );
}

/** In place of a page's content until it is there; after a failure the way to try again. */
export function LoadingStep({ failed, onRetry }: { failed: boolean; onRetry: () => void }) {
  if (failed) return <RetryStep onRetry={onRetry} />;
  return (
    <div class={css.loading}>
      <Spinner label="正在加载" late />
    </div>
  );
}

function RetryStep({ onRetry }: { onRetry: () => void }) {
  const box = useRef<HTMLDivElement>(null);
  useRetries(box, onRetry);
  return (
    <div ref={box}>
      <AuthPrimaryButton label="重试" onTap={onRetry} />
    </div>
  );
}

/** A plain link below the main button of a step. */
export function AuthTextLink(props: { label: string; onTap?: () => void; testId: string }) {
  return (
    <button
      type="button"
      class={css.textLink}
      disabled={!props.onTap}
      data-testid={props.testId}
      onClick={props.onTap}
    >
      {props.label}
    </button>
  );
}

export function AuthPromptLink({ onTap }: { onTap: () => void }) {
  return (
    <p class={css.prompt}>
      已有账号？
      <TextLinkButton label="返回登录" weight={800} testId="auth-alt" onTap={onTap} />
    </p>
  );
}

export function AuthOrDivider() {
  return <p class={css.divider}>或用手机号注册</p>;
}

/** A single line in the box of the account pages. */
export function AuthTextField(props: TextInputProps) {
  return (
    <InputFrame>
      <BareTextInput {...props} />
    </InputFrame>
  );
}

interface PhoneNumberFieldProps {
  readonly phone: Signal<string>;
  readonly dialCode: Signal<string>;
  readonly codes: readonly DialCode[];
  /** The name for screen readers where no label stands above the field. */
  readonly label?: string;
  readonly hint: string;
  readonly disabled: boolean;
  readonly faulty?: boolean;
  readonly testId: string;
  readonly dialTestId: string;
}

export function PhoneNumberField({ phone, dialCode, codes, disabled, ...props }: PhoneNumberFieldProps) {
  const select = (dial: string) => {
    dialCode.value = dial;
  };
  const picker = (
    <DialCodePicker
      value={dialCode.value}
      codes={codes}
      onSelect={disabled ? undefined : select}
      testId={props.dialTestId}
    />
  );
  return (
    <InputFrame leading={picker}>
      <BareTextInput
        value={phone}
        label={props.label}
        hint={props.hint}
        keyboard="phone"
        autocomplete="tel-national"
        maxLength={20}
        disabled={disabled}
        faulty={props.faulty}
        testId={props.testId}
      />
    </InputFrame>
  );
}

interface IconBadgeProps {
  readonly icon: IconCommands;
  /** Six hex digits after "#"; the background is a lighter tint of it. */
  readonly colour: string;
  readonly small?: boolean;
}

export function IconBadge({ icon, colour, small }: IconBadgeProps) {
  return (
    <span class={`${css.badge} ${small ? css.smallBadge : ''}`} style={{ color: colour }}>
      <PathIcon commands={icon} size={small ? 16 : 20} />
    </span>
  );
}

interface IconActionTileProps extends IconBadgeProps {
  readonly title: string;
  readonly subtitle?: string;
  readonly onTap: () => void;
  readonly testId: string;
}

/** A tappable card with an icon and a title. */
export function IconActionTile({ title, subtitle, onTap, testId, ...badge }: IconActionTileProps) {
  return (
    <button type="button" class={css.tile} data-testid={testId} onClick={onTap}>
      <IconBadge {...badge} />
      <span class={css.tileText}>
        <span class={css.tileTitle}>{title}</span>
        {subtitle && <span class={css.tileSubtitle}>{subtitle}</span>}
      </span>
    </button>
  );
}
