import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { ChoiceGroup, type Options } from '../ui/inputs/choices.tsx';
import { liesBelow } from '../ui/layers/lies-below.ts';
import type { BillingMessage } from './billing-message.ts';
import css from './billing-pieces.module.css';

// The look that all pages about membership and credits share.

export function BillingSectionTitle({ text }: { text: string }) {
  return <h2 class={css.sectionTitle}>{text}</h2>;
}

export function BillingNoticeCard({ text }: { text: string }) {
  return (
    <p class={css.notice} data-testid="billing-notice">
      {text}
    </p>
  );
}

interface MessageBoxProps {
  readonly message: BillingMessage;
  /** Another box on the page shows it, nearer to what it is about. */
  readonly isElsewhere?: boolean;
}

/** The result of the user's last action. It scrolls into view, as the page may be long. */
export function BillingMessageBox({ message, isElsewhere }: MessageBoxProps) {
  const box = useRef<HTMLParagraphElement>(null);
  const text = isElsewhere ? '' : message.text.value;
  const times = message.times.value;
  useEffect(() => {
    // Behind a sheet, which shows it too, the page stays where it is.
    if (text && !liesBelow(box.current!)) box.current!.scrollIntoView({ block: 'center' });
  }, [text, times]);
  const isError = message.isError.value;
  return (
    // The region stays, so that a screen reader notices each new text in it.
    <div role={isError ? 'alert' : 'status'} class={css.messages}>
      {text && (
        <p
          key={times}
          ref={box}
          class={`${css.message} ${isError ? css.error : ''}`}
          data-testid="billing-message"
        >
          {text}
        </p>
      )}
    </div>
  );
}

export function BillingCard({ children }: { children: ComponentChildren }) {
  return <div class={css.card}>{children}</div>;
}

interface RuleLinesProps {
  readonly rules: readonly string[];
  readonly emphasised?: boolean;
  /** Smaller, with more air between the lines. */
  readonly small?: boolean;
}

export function BillingRuleLines({ rules, emphasised, small }: RuleLinesProps) {
  if (rules.length === 0) return null;
  return (
    <ul class={`${css.rules} ${emphasised ? css.emphasised : ''} ${small ? css.small : ''}`}>
      {rules.map((rule, index) => (
        <li key={index} class={css.rule}>
          {rule}
        </li>
      ))}
    </ul>
  );
}

interface ChoiceTilesProps<T extends string | number> {
  readonly options: Options<T>;
  readonly value: T | undefined;
  /** None while nothing may be changed. */
  readonly onSelect: ((value: T) => void) | undefined;
  readonly contentOf: (value: T) => ComponentChildren;
  readonly isOff?: (value: T) => boolean;
  readonly label: string;
  readonly keyPrefix: string;
  readonly look: 'tiers' | 'plans' | 'methods';
}

/** Things to choose one of, as tiles with a round mark. */
export function BillingChoiceTiles<T extends string | number>({ look, ...group }: ChoiceTilesProps<T>) {
  return <ChoiceGroup {...group} class={css[look]} choiceClass={css.tile} />;
}
