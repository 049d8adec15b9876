/*
 * Renders a slider for each cut line, placed by its share of the height or width. A key press goes
 * to `slice.moveLine`, which changes `slice.lines`; reading that signal here brings the grips to
 * their new places.
 */
import css from './slice-grips.module.css';
import type { SliceLines } from './slice-lines.ts';
import type { SliceState } from './slice-state.ts';

/**
 * In hundredths of the picture's side, with up and left towards 0.
 */
const steps: Record<string, number> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };

/** Over the lines, where a finger moves them instead of the page. The arrow keys move them too. */
export function SliceGrips({ slice }: { slice: SliceState }) {
  const lines = slice.lines.value;
  // The key holds the index and not the place, so a moved line keeps its element and with it the
  // focus.
  const grip = (orientation: keyof SliceLines, line: number, index: number) => (
    <span
      key={`${orientation}${index}`}
      class={css[orientation]}
      style={{ [orientation === 'h' ? 'top' : 'left']: `${line * 100}%` }}
      role="slider"
      tabIndex={0}
      aria-label={orientation === 'h' ? `第 ${index + 1} 条横切线` : `第 ${index + 1} 条竖切线`}
      aria-orientation={orientation === 'h' ? 'vertical' : 'horizontal'}
      aria-valuenow={Math.round(line * 100)}
      data-testid={`pe-line-${orientation}-${index}`}
      onKeyDown={(event) => {
        const step = steps[event.key];
        // Other keys, such as Tab, keep their usual effect.
        if (!step) return;
        event.preventDefault();
        slice.moveLine(orientation, index, line + step / 100);
      }}
    />
  );
  return (
    <>
      {lines.h.map((line, index) => grip('h', line, index))}
      {lines.v.map((line, index) => grip('v', line, index))}
    </>
  );
}
