import type { ComponentChildren, RefObject } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';
import { Spinner } from '../look/spinner.tsx';
import { followPull } from '../touch/pull-to-refresh.ts';
import css from './scroll-area.module.css';

interface ScrollAreaProps {
  readonly children: ComponentChildren;
  /** Pulling down from the top runs it; the ring turns until it has ended. */
  readonly onRefresh?: () => Promise<unknown>;
  readonly class?: string;
  /** The element that scrolls, for a `BackToTopOverlay` or `useLoadOn`. */
  readonly scrollerRef?: RefObject<HTMLDivElement | null>;
  readonly testId?: string;
}

/** Fills the height left in a column and scrolls. */
export function ScrollArea({ children, onRefresh, scrollerRef, testId, ...props }: ScrollAreaProps) {
  const own = useRef<HTMLDivElement>(null);
  const scroller = scrollerRef ?? own;
  const ring = useRef<HTMLDivElement>(null);
  const [refreshing, setRefreshing] = useState(false);
  const action = useRef(onRefresh);
  action.current = onRefresh;
  const canPull = !!onRefresh && !refreshing;

  useEffect(() => {
    if (!canPull) return;
    // Set directly on the element, so that a drag does not render the view again.
    const show = (way: number | undefined) => {
      ring.current!.toggleAttribute('data-pulling', way !== undefined);
      ring.current!.style.setProperty('--way', String(way ?? 0));
    };
    return followPull(scroller.current!, show, () => {
      setRefreshing(true);
      void action.current!().finally(() => setRefreshing(false));
    });
  }, [canPull, scroller]);

  return (
    <div class={css.area}>
      <div
        ref={scroller as RefObject<HTMLDivElement>}
        class={`${css.scroller} ${props.class ?? ''}`}
        data-testid={testId}
      >
        {children}
      </div>
      {onRefresh && (
        <div ref={ring} class={`${css.ring} ${refreshing ? css.refreshing : ''}`}>
          {refreshing ? (
            <Spinner size={20} label="正在刷新" />
          ) : (
            <svg class={css.drawing} viewBox="0 0 24 24" aria-hidden="true">
              <circle cx="12" cy="12" r="9" pathLength="100" />
            </svg>
          )}
        </div>
      )}
    </div>
  );
}
