/*
 * Supplies the parts that the account pages are put together from: the frame with its picture wall
 * and card, the error line, the inputs for an account name and the agreement row. The parts hold
 * no form values of their own. They read signals or plain values from the page and report changes
 * through callbacks, except AccountNameField, which writes straight into the signals it is given.
 * Leaving out a callback is how a page switches a part off.
 */
import type { ReadonlySignal, Signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import type { ScreenState } from '../../state/screen-state.ts';
import { RoundCheckBox } from '../../ui/inputs/switches.tsx';
import { BareTextInput, InputFrame } from '../../ui/inputs/text-inputs.tsx';
import { layers } from '../../ui/layers/layer-stack.ts';
import { ErrorSlot } from '../../ui/layers/messages.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import css from './auth-pieces.module.css';
import { AuthImageWall } from './image-wall.tsx';

export interface DialCode {
  /** Without "+". */
  readonly dial: string;
  readonly label: string;
}

export const loginDialCodes: readonly DialCode[] = [{ dial: '86', label: '中国大陆' }];

interface AuthPageFrameProps {
  readonly children: ComponentChildren;
  readonly testId?: string;
  readonly above?: ComponentChildren;
  /** Adds the link "返回登录". */
  readonly onBack?: () => void;
  /** When this changes, the page scrolls back up to the card. */
  readonly step?: string;
}

/** The picture wall with the white card of an account page over its lower edge. */
export function AuthPageFrame({ children, testId, above, onBack, step }: AuthPageFrameProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const card = useRef<HTMLDivElement>(null);
  // A new step swaps the content of the card in place, so the finger may suddenly rest on another
  // control.
  useChangeUnderFinger(step);
  useLayoutEffect(() => {
    const page = scroller.current!;
    // Only ever scrolls up: with the card at 300, a page scrolled to 500 goes back to 300, while
    // one at 100 stays put. A layout effect does this before the browser paints, so the new step
    // never flashes at the old position.
    page.scrollTop = Math.min(page.scrollTop, card.current!.offsetTop);
  }, [step]);
  // The back button asks the layer stack first, and onBack runs only if no layer has answered, so
  // one tap doesn't both answer a layer and leave the page.
  return (
    <div class={css.page}>
      <ScrollArea testId={testId} scrollerRef={scroller}>
        <AuthImageWall />
        {above}
        <div ref={card} class={css.card}>
          {onBack && (
            <button
              type="button"
              class={css.back}
              data-testid="auth-back"
              onClick={() => layers.answersBack() || onBack()}
            >
              <PathIcon commands={icons.back} size={16} strokeWidth={2} />
              返回登录
            </button>
          )}
          {children}
        </div>
      </ScrollArea>
    </div>
  );
}

interface AuthErrorSlotProps {
  readonly state: Pick<ScreenState, 'errorText' | 'busy'>;
  readonly testId?: string;
}

/**
 * Reads both signals here, so a change of the error or of the busy state can redraw this slot
 * without the whole page.
 */
export function AuthErrorSlot({ state, testId = 'auth-error' }: AuthErrorSlotProps) {
  return <ErrorSlot message={state.errorText.value} busy={state.busy.value} testId={testId} />;
}

interface DialCodePickerProps {
  readonly value: string;
  readonly codes: readonly DialCode[];
  /**
   * Without it the select is disabled and the code can only be read.
   */
  readonly onSelect?: (dial: string) => void;
  readonly testId?: string;
}

/** The country code in front of a phone number. What it shows is what is sent. */
export function DialCodePicker({ value, codes, onSelect, testId }: DialCodePickerProps) {
  // An empty list, as before the options have loaded, would leave the select without a single
  // option, so the built-in one steps in. The visible text is drawn from the value and not from
  // the chosen option, so it shows the right code even if the list lacks it.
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

interface AccountNameProps {
  readonly account: Signal<string>;
  readonly dialCode: Signal<string>;
  readonly hint?: string;
  readonly disabled: boolean;
  readonly faulty?: boolean;
  /** The start of both test ids: "-account" and "-dial" follow it. */
  readonly testId: string;
}

/** A phone number with its country code, or an e-mail address. Appeals also take a handle. */
export function AccountNameField({ account, dialCode, hint, disabled, faulty, testId }: AccountNameProps) {
  // The dial code is shared with the page through its signal, so the picker shows the new choice
  // on the next render.
  const select = (dial: string) => {
    dialCode.value = dial;
  };
  // Offers the built-in codes and not those of the sign-up or recovery options; while disabled it
  // gets no callback, which locks the select as well.
  const picker = (
    <DialCodePicker
      value={dialCode.value}
      codes={loginDialCodes}
      onSelect={disabled ? undefined : select}
      testId={`${testId}-dial`}
    />
  );
  return (
    <InputFrame leading={picker}>
      <BareTextInput
        value={account}
        hint={hint}
        keyboard="email"
        enterKey="next"
        autocomplete="username"
        maxLength={254}
        disabled={disabled}
        faulty={faulty}
        testId={`${testId}-account`}
      />
    </InputFrame>
  );
}

interface CheckRowProps {
  readonly value: boolean;
  /**
   * Without it a tap on the text does nothing.
   */
  readonly onChange?: (value: boolean) => void;
  readonly name: string;
  /** May hold links: a tap on them leaves the box alone. */
  readonly children: ComponentChildren;
  readonly testId?: string;
}

/**
 * The box and its text are separate tap targets that both report the opposite of the current
 * value; the row itself never changes it, so the page must pass the new value back in.
 */
export function AuthCheckRow({ value, onChange, name, children, testId }: CheckRowProps) {
  return (
    <div class={css.checkRow}>
      <RoundCheckBox checked={value} onChange={onChange} label={name} size={18} testId={testId} />
      {/* biome-ignore lint/a11y: the box itself is there for the keyboard and for screen readers. */}
      <div
        class={css.checkLabel}
        onClick={(event) => {
          // The click bubbles up from whatever was hit. Looking for an enclosing button also
          // covers taps on an element inside a link, so opening an agreement doesn't tick the box.
          if (!(event.target as Element).closest('button')) onChange?.(!value);
        }}
      >
        {children}
      </div>
    </div>
  );
}

/**
 * Takes the signal itself rather than its value, so ticking the box redraws this line and not
 * necessarily the page around it. The name given to the box repeats the whole sentence, since the
 * visible text is not tied to it as a label.
 */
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
  // These must stay button elements: AuthCheckRow recognises links by that tag alone.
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
