import type { RefObject } from 'preact';
import { useEffect } from 'preact/hooks';

/**
 * Runs when the user comes back to a screen that was kept behind others. The service's own pages change
 * the ledger too, and nobody tells of that.
 */
export function useReturn(screen: RefObject<HTMLElement | null>, onReturn: () => void): void {
  useEffect(() => {
    let wasAway = false;
    const observer = new IntersectionObserver((changes) => {
      const isInSight = changes.at(-1)!.isIntersecting;
      if (isInSight && wasAway) onReturn();
      wasAway = !isInSight;
    });
    observer.observe(screen.current!);
    return () => observer.disconnect();
  }, [screen, onReturn]);
}
