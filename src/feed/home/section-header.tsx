import type { ComponentChildren } from 'preact';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import css from './section-header.module.css';

interface SectionHeaderProps {
  readonly title: string;
  /** Takes the room between title and action. */
  readonly trailing?: ComponentChildren;
  readonly action?: string;
  readonly onAction?: () => void;
}

/** The heading over each part of the home page. */
export function SectionHeader({ title, trailing, action, onAction }: SectionHeaderProps) {
  return (
    <div class={css.header}>
      <h2 class={css.title}>{title}</h2>
      {trailing}
      {action && (
        <Pressable class={css.action!} testId={`home-more-${title}`} onTap={onAction}>
          {action}
        </Pressable>
      )}
    </div>
  );
}
