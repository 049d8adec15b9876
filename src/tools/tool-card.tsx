import type { ComponentChildren } from 'preact';
import { CardBox } from '../ui/pages/cards.tsx';
import css from './tool-card.module.css';

interface ToolCardProps {
  readonly title?: string;
  /** Shown beside the title. */
  readonly trailing?: ComponentChildren;
  readonly children: ComponentChildren;
  readonly testId?: string;
}

/** One of the cards that a tool is made of. */
export function ToolCard({ title, trailing, children, testId }: ToolCardProps) {
  return (
    <CardBox padding={14} testId={testId}>
      <div class={css.content}>
        {title && (
          <div class={css.header}>
            <h2 class={css.title}>{title}</h2>
            {trailing}
          </div>
        )}
        {children}
      </div>
    </CardBox>
  );
}

/** Cards one under the other. */
export const ToolCards = ({ children }: { children: ComponentChildren }) => (
  <div class={css.cards}>{children}</div>
);
