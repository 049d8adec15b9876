import type { ReadonlySignal, Signal } from '@preact/signals';
import type { TargetedKeyboardEvent } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { onPageRestored } from '../../platform/phone-events.ts';
import { showSnackMessage } from '../layers/messages.tsx';
import { limitEdit } from './characters.ts';
import { useInputName } from './field-name.ts';

export type KeyboardKind = 'text' | 'email' | 'phone' | 'url' | 'whole' | 'decimal' | 'signed' | 'search';

export interface TextInputProps {
  /** With a signal, typing redraws only the input. */
  readonly value: string | ReadonlySignal<string>;
  /**
   * Called with each new text, but not while Chinese characters are still being composed: searches and
   * rules can act on it at once. Without `onInput`, the signal in `value` is set.
   */
  readonly onInput?: (text: string) => void;
  /** Called at the keyboard's Enter key, on a single line. Without it the key closes the keyboard. */
  readonly onSubmit?: (text: string) => void;
  readonly hint?: string;
  /** For screen readers, when there is no label above the input. */
  readonly label?: string;
  readonly keyboard?: KeyboardKind;
  readonly enterKey?: 'done' | 'go' | 'next' | 'search' | 'send';
  readonly autocomplete?: string;
  /** In characters as people see them. */
  readonly maxLength?: number;
  readonly disabled?: boolean;
  /** An error text of the form is about this field. */
  readonly faulty?: boolean;
  /** Takes the focus when its page, sheet or dialog opens. */
  readonly autofocus?: boolean;
  readonly testId?: string;
}

export interface TextControlProps extends TextInputProps {
  readonly class?: string;
  /** From two on the text may hold line breaks; the input grows from `lines` to `mostLines`. */
  readonly lines?: number;
  readonly mostLines?: number;
  /** Secret texts: no spelling help, corrections or capitals, whether shown or not. */
  readonly secret?: 'hidden' | 'shown';
  /** Removes what may never stand in the text. */
  readonly clean?: (text: string) => string;
}

type TextElement = HTMLInputElement | HTMLTextAreaElement;

const inputModes = {
  text: undefined,
  email: 'email',
  phone: 'tel',
  url: 'url',
  whole: 'numeric',
  decimal: 'decimal',
  // On many phones the keyboard for numbers has no minus.
  signed: 'text',
  search: 'search',
} as const;

/** The longest word that a keyboard inserts at once while somebody types. */
const longestWord = 10;

/**
 * Whether the text was pasted, dropped or dictated, not typed. When it comes from the keyboard's own clipboard or from
 * dictation, the browser reports it as typed, but all at once.
 */
const cameAsWhole = ({ inputType, data }: Partial<InputEvent>): boolean =>
  inputType?.startsWith('insertFrom') || (data?.length ?? 0) > longestWord;

/** The base of all text inputs, without a look. */
export function TextControl(props: TextControlProps) {
  const { keyboard = 'text', lines = 1, mostLines = lines + 2, secret } = props;
  const control = useControlledText(props);
  const name = useInputName(props.label);
  const isPlain = keyboard === 'text' && !secret;
  const common = {
    ...name,
    ...control,
    class: props.class,
    placeholder: props.hint,
    disabled: props.disabled,
    'aria-invalid': props.faulty || undefined,
    autofocus: props.autofocus,
    // On Android "off" also makes a keyboard hand over Latin letters one by one, as a live search needs.
    autocomplete: props.autocomplete ?? (isPlain ? undefined : 'off'),
    inputMode: inputModes[keyboard],
    // Written with a capital, it is set as an attribute. The property `autocorrect` would take "off" for true.
    ...(isPlain ? {} : { spellcheck: false, autocapitalize: 'none' as const, autoCorrect: 'off' }),
    'data-testid': props.testId,
  };
  if (lines > 1) {
    return <textarea {...common} rows={lines} style={{ '--lines': lines, '--most-lines': mostLines }} />;
  }
  const isSearch = keyboard === 'search';
  const submit = (event: TargetedKeyboardEvent<HTMLInputElement>) => {
    // While text is being composed the key belongs to the keyboard; 229 is its mark on Android.
    if (event.key !== 'Enter' || event.isComposing || event.keyCode === 229) return;
    if (props.onSubmit) {
      event.preventDefault();
      props.onSubmit(event.currentTarget.value);
      // Closes the keyboard, which covers the results.
      if (isSearch) event.currentTarget.blur();
    } else if (!event.currentTarget.form) event.currentTarget.blur();
  };
  const type = secret === 'hidden' ? 'password' : isSearch ? 'search' : 'text';
  return (
    <input
      {...common}
      type={type as 'text'}
      enterkeyhint={props.enterKey ?? (isSearch ? 'search' : 'done')}
      onKeyDown={submit}
    />
  );
}

/** Keeps the element and its owner's text alike, without touching the caret or a running composition. */
function useControlledText({ value, onInput, maxLength, clean }: TextControlProps) {
  const ref = useRef<TextElement>(null);
  const composing = useRef(false);
  /** The owner's text that the element shows. */
  const shown = useRef<string | undefined>(undefined);
  const [, redraw] = useState({});
  const text = typeof value === 'string' ? value : value.value;

  useLayoutEffect(() => {
    if (composing.current || text === shown.current) return;
    replaceText(ref.current!, text);
    shown.current = text;
  });

  useLayoutEffect(() => onPageRestored(() => replaceText(ref.current!, shown.current ?? '')), []);

  const settle = (isWhole: boolean) => {
    const element = ref.current!;
    if (clean) replaceText(element, clean(element.value));
    if (maxLength !== undefined) {
      const caret = element.selectionEnd ?? element.value.length;
      const allowed = limitEdit(shown.current ?? '', element.value, caret, maxLength);
      // Not while typing, where the message would come at each key.
      if (isWhole && allowed !== element.value)
        showSnackMessage(`最多 ${maxLength} 个字，新加的文字末尾被截掉了。`);
      replaceText(element, allowed);
    }
    const settled = element.value;
    if (settled === shown.current) return;
    shown.current = settled;
    if (onInput) onInput(settled);
    else if (typeof value !== 'string') (value as Signal<string>).value = settled;
    // The owner may have stored another text than the typed one: the input has to show that.
    redraw({});
  };

  return {
    ref: ref as never,
    onInput: (event: InputEvent) => {
      if (!composing.current && !event.isComposing) settle(cameAsWhole(event));
    },
    onCompositionStart: () => {
      composing.current = true;
    },
    onCompositionEnd: (event: CompositionEvent) => {
      composing.current = false;
      settle(cameAsWhole({ data: event.data }));
    },
  };
}

/** Writes the text; the caret keeps its distance from the end. */
function replaceText(element: TextElement, text: string): void {
  if (element.value === text) return;
  const fromEnd = element.value.length - (element.selectionEnd ?? element.value.length);
  element.value = text;
  if (document.activeElement !== element) return;
  const caret = Math.max(0, element.value.length - fromEnd);
  element.setSelectionRange(caret, caret);
}
