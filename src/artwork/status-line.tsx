import { useEffect, useRef } from 'preact/hooks';
import { ignoreTaps } from '../ui/touch/ignore-taps.ts';
import css from './status-line.module.css';

/**
 * What became of an action. It comes into view, for the control may stand further up; and its region stays,
 * so that each new text is read out.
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
