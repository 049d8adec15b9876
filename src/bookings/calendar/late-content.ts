import type { RefObject } from 'preact';
import { useEffect, useState } from 'preact/hooks';

/**
 * Whether a block below the first screen is drawn yet: what is in sight goes first, the rest follows in
 * idle moments, or as soon as it comes near (`content-visibility` tells). Once drawn it stays.
 */
export function useLateContent(block: RefObject<HTMLElement | null>, atOnce = false): boolean {
  const [isDrawn, setDrawn] = useState(atOnce);
  useEffect(() => {
    if (isDrawn) return;
    const element = block.current!;
    const draw = () => setDrawn(true);
    const comesNear = (event: Event) => {
      if (!(event as ContentVisibilityAutoStateChangeEvent).skipped) draw();
    };
    const idle = requestIdleCallback(draw);
    element.addEventListener('contentvisibilityautostatechange', comesNear);
    return () => {
      cancelIdleCallback(idle);
      element.removeEventListener('contentvisibilityautostatechange', comesNear);
    };
  }, [block, isDrawn]);
  return isDrawn;
}
