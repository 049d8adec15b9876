import { useEffect, useRef } from 'preact/hooks';
import { ignoreTaps } from '../ui/touch/ignore-taps.ts';
import css from './status-line.module.css';

/**
 * The result of an action. It scrolls into view, as the button may be further up. The region stays in the
 * page, so that screen readers read out each new text.
 */
export function StatusLine({ text, testId }: { text: string; testId: string }) {
  const region = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!text) return;
    region.current!.scrollIntoView({ block: 'nearest' });
    ignoreTaps();
  }, [text]);
  return (
    <div ref={region} role="status">
      {text && (
        <p class={css.text} data-testid={testId}>
          {text}
        </p>
      )}
    </div>
  );
}
