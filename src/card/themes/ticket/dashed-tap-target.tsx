import type { ComponentChildren } from 'preact';
import { DashedBorderPainter } from '../../../ui/look/dashed-border.tsx';
import css from './dashed-tap-target.module.css';

interface DashedTapTargetProps {
  readonly label: string;
  readonly testId: string;
  readonly onTap: (() => void) | undefined;
  readonly children: ComponentChildren;
}

/** A part of a page that a tap opens as a whole; what is in it takes no touches. */
export function DashedTapTarget({ label, testId, onTap, children }: DashedTapTargetProps) {
  return (
    <div class={css.target} data-testid={testId}>
      <div class={css.content} inert>
        {children}
      </div>
      <DashedBorderPainter colour="#B9B2CC" strokeWidth={1.5} isDashed outset={4} cornerRadius={8} />
      <button type="button" class={css.tap} aria-label={label} onClick={onTap} />
    </div>
  );
}
