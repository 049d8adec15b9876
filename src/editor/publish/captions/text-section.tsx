/*
 * Holds the heading, the selectable text and the copy button that the panels for generated texts
 * share, so that they look and behave alike.
 */
import type { ComponentChildren } from 'preact';
import { useAppScope } from '../../../app-scope.ts';
import { ActionPillButton } from '../../../ui/inputs/buttons.tsx';
import { copyTextWithSnack } from '../../../ui/layers/messages.tsx';
import css from './text-section.module.css';

interface CopyProps {
  readonly label: string;
  readonly text: string;
  readonly primary?: boolean;
  readonly testId?: string;
}

/**
 * Takes `text` out of the props, as it goes to the clipboard and not to the button. The clipboard
 * comes from the app scope, so this has to be drawn inside it.
 */
export function CopyButton({ text, ...button }: CopyProps) {
  const { clipboard } = useAppScope().deps;
  return <ActionPillButton {...button} compact onTap={() => void copyTextWithSnack(clipboard, text)} />;
}

export const TextHeading = ({ title }: { title: string }) => <h3 class={css.heading}>{title}</h3>;

interface TextSectionProps {
  readonly title: string;
  /** Selectable text, in case the phone refuses to copy. */
  readonly text?: string;
  /** The copy button. */
  readonly children?: ComponentChildren;
}

/** A section of the text with its heading. */
export function TextSection({ title, text, children }: TextSectionProps) {
  // An empty text leaves out the paragraph, while the heading and the children stay.
  return (
    <section>
      <TextHeading title={title} />
      {text && <SelectableText text={text} />}
      {children}
    </section>
  );
}

export const SelectableText = ({ text }: { text: string }) => <p class={css.text}>{text}</p>;
