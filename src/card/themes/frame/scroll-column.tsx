import type { ComponentChildren } from 'preact';
import css from './frame.module.css';

interface ScrollColumnProps {
  /** For the space around the content. */
  readonly class?: string;
  readonly children: ComponentChildren;
}

/** A page's content. It scrolls where it is longer than the page. */
export function ScrollColumn({ class: space = '', children }: ScrollColumnProps) {
  return (
    <div class={`${css.column} ${space}`} data-column>
      {children}
    </div>
  );
}
