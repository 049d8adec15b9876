import type { RefObject } from 'preact';
import { useEffect } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { onLedgerChanged, tellLedgerChanged } from '../common/ledger-news.ts';

const freshMs = 5000;

/**
 * Loads the ledger's pages anew when the user comes back to this one. Screens stay as they were left, and
 * the service's own pages, where shoots are planned, tell nobody what was changed there.
 */
export function useLedgerOnReturn(page: RefObject<HTMLElement | null>): void {
  const { clock } = useAppScope().deps;
  useEffect(() => {
    let loadedAt = clock.elapsed();
    let isAway = false;
    const forget = onLedgerChanged(() => {
      loadedAt = clock.elapsed();
    });
    const observer = new IntersectionObserver((changes) => {
      const isBack = isAway && changes.at(-1)!.isIntersecting;
      isAway = !changes.at(-1)!.isIntersecting;
      if (isBack && clock.elapsed() - loadedAt > freshMs) tellLedgerChanged();
    });
    observer.observe(page.current!);
    return () => {
      observer.disconnect();
      forget();
    };
  }, [clock, page]);
}
