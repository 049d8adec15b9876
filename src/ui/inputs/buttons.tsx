import type { ComponentChildren, CSSProperties } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { type IconCommands, PathIcon } from '../look/icons.tsx';
import { Spinner } from '../look/spinner.tsx';
import css from './buttons.module.css';

export interface ButtonProps {
  readonly label: string;
  /** Without an action the button is disabled. */
  readonly onTap?: () => void;
  /** Disabled, with a spinner in place of the label. */
  readonly busy?: boolean;
  /** Enter in a field of the form around it presses the button too. */
  readonly submit?: boolean;
  readonly testId?: string;
}

interface PressableProps extends Omit<ButtonProps, 'label'> {
  readonly class: string;
  /** For screen readers, when the button shows no text or another one. */
  readonly label?: string;
  /** Only for a button that stays on or off. */
  readonly isOn?: boolean;
  readonly style?: CSSProperties;
  readonly children: ComponentChildren;
}

/** The base of all buttons: how they behave, without a look. */
export function Pressable(props: PressableProps) {
  const { onTap, busy = false, submit } = props;
  const button = useRef<HTMLButtonElement>(null);
  const isDisabled = busy || !onTap;
  useFocusAfterPause(button, isDisabled, busy && submit);
  const press = (event: MouseEvent) => {
    // Otherwise the browser would send the form itself, and load a page.
    event.preventDefault();
    onTap?.();
  };
  return (
    <button
      ref={button}
      class={`${css.pressable} ${props.class}`}
      style={props.style}
      type={submit ? 'submit' : 'button'}
      disabled={isDisabled}
      aria-busy={busy || undefined}
      aria-label={props.label}
      aria-pressed={props.isOn}
      data-testid={props.testId}
      onClick={press}
    >
      {props.children}
    </button>
  );
}

/**
 * A browser takes the focus from a button that becomes disabled; someone on a keyboard needs it back. While a form is
 * sent its fields are disabled too: when Enter was pressed in one, the focus goes to the button.
 */
function useFocusAfterPause(
  button: { current: HTMLButtonElement | null },
  isDisabled: boolean,
  isFormSent = false,
): void {
  const hadFocus = useRef(false);
  const place = isFormSent ? button.current?.form : button.current;
  if (isDisabled && place?.contains(document.activeElement)) hadFocus.current = true;
  useLayoutEffect(() => {
    if (isDisabled || !hadFocus.current) return;
    hadFocus.current = false;
    // After a page above has closed, the element around this page has the focus.
    const free = [document.body, button.current?.closest('[tabindex="-1"]')];
    if (free.includes(document.activeElement as HTMLElement)) button.current?.focus({ preventScroll: true });
  }, [button, isDisabled]);
}

function WideButton({ look, ring = 22, ...props }: ButtonProps & { look: string; ring?: number }) {
  const { label, ...press } = props;
  return (
    <Pressable {...press} class={`${css.wide} ${look}`} label={props.busy ? label : undefined}>
      {props.busy && (
        <span class={css.ring}>
          <Spinner size={ring} />
        </span>
      )}
      <span class={props.busy ? css.hidden : undefined}>{label}</span>
    </Pressable>
  );
}

/** A page's or sheet's main action. */
export function FilledButton(props: ButtonProps) {
  return <WideButton {...props} look={css.filled!} />;
}

/** The main action of the sign-in pages, on a soft shadow. */
export function PillPrimaryButton(props: ButtonProps) {
  return <WideButton {...props} look={`${css.filled} ${css.raised}`} />;
}

/** The main action of a dialog card. */
export function BlockButton(props: ButtonProps) {
  return <WideButton {...props} look={`${css.filled} ${css.block}`} />;
}

export function OutlinedButton(props: ButtonProps) {
  return <WideButton {...props} look={css.outlined!} ring={18} />;
}

interface TextButtonProps extends ButtonProps {
  readonly tone?: 'ink' | 'muted' | 'danger';
}

/** An action without a frame: the lesser one of a dialog or sheet. */
export function TextButton({ tone = 'ink', ...props }: TextButtonProps) {
  return <WideButton {...props} look={`${css.text} ${css[tone]}`} ring={16} />;
}

interface TextLinkProps extends Omit<ButtonProps, 'busy' | 'submit'> {
  readonly size?: number;
  readonly weight?: number;
}

/** Tappable text within other text or in a row. */
export function TextLinkButton({ label, size = 13, weight = 700, ...press }: TextLinkProps) {
  return (
    <Pressable {...press} class={css.link!} style={{ fontSize: `${size / 16}rem`, fontWeight: weight }}>
      {label}
    </Pressable>
  );
}

interface ActionPillProps extends ButtonProps {
  readonly primary?: boolean;
  readonly danger?: boolean;
  readonly compact?: boolean;
  readonly fillWidth?: boolean;
  readonly icon?: IconCommands;
}

/** The button of the tool pages: alone, or several in a ChipWrap. */
export function ActionPillButton(props: ActionPillProps) {
  const { label, primary, danger, compact, fillWidth, icon, ...press } = props;
  const looks = [css.pill, primary ? css.primary : css.plain];
  if (danger && !primary) looks.push(css.danger);
  if (compact) looks.push(css.compact);
  if (fillWidth) looks.push(css.fillWidth);
  return (
    <Pressable {...press} class={looks.join(' ')}>
      {props.busy ? <Spinner size={17} stroke={2} /> : icon && <PathIcon commands={icon} size={17} />}
      <span class={css.pillLabel}>{label}</span>
    </Pressable>
  );
}

interface TopIconProps {
  readonly icon: IconCommands;
  readonly label: string;
  readonly onTap?: () => void;
  readonly filled?: boolean;
  readonly testId?: string;
}

/** An icon in a tap area of 44 px, as in the top bars. */
export function TopIconButton({ icon, filled, ...press }: TopIconProps) {
  return (
    <Pressable {...press} class={css.icon!}>
      <PathIcon commands={icon} filled={filled} />
    </Pressable>
  );
}

interface RoundSymbolProps {
  /** One character, such as "−" or "+". */
  readonly symbol: string;
  readonly label: string;
  readonly onTap?: () => void;
  readonly testId?: string;
}

export function RoundSymbolButton({ symbol, ...press }: RoundSymbolProps) {
  return (
    <Pressable {...press} class={css.symbol!}>
      {symbol}
    </Pressable>
  );
}

/** A row of chips or buttons that goes on in the next line. */
export function ChipWrap({ children, testId }: { children: ComponentChildren; testId?: string }) {
  return (
    <div class={css.wrap} data-testid={testId}>
      {children}
    </div>
  );
}
