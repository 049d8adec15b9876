import type { ReadonlySignal } from '@preact/signals';
import type { RefObject } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { onNetworkBack } from '../platform/phone-events.ts';
import { useIsInFront } from '../ui/layers/layers.tsx';
import type { PagedList } from './paged-list.ts';

type AnyList = Pick<PagedList<unknown, never>, 'items' | 'hasMore' | 'loadMore'> & {
  /** The items that are shown, when some of them may be hidden. */
  readonly works?: ReadonlySignal<unknown>;
};

/** After so many pages in a row without new items, only scrolling loads more. */
const mostIdlePages = 3;

/**
 * Loads a list's next page while its end is less than `distance` pixels below the screen. It measures again after
 * each page and each removal: a list that doesn't fill the screen can't be scrolled. Behind another page it waits
 * until the user is back.
 */
export function useLoadOn(scroller: RefObject<HTMLElement | null>, list: AnyList, distance = 600): void {
  const isInFront = useIsInFront();
  const isRunning = useRef(false);
  const idle = useRef<{ pages: number; end?: unknown }>({ pages: 0 });
  const items = (list.works ?? list.items).value;
  useEffect(() => {
    const element = scroller.current;
    if (!element || !isInFront) return;
    let isWanted = true;
    const endOfList = () => list.items.peek()?.at(-1);
    if (idle.current.end !== endOfList()) idle.current = { pages: 0, end: endOfList() };
    const isNearEnd = () =>
      element.clientHeight > 0 && element.scrollHeight - element.scrollTop - element.clientHeight < distance;
    const loadOn = async () => {
      if (isRunning.current) return;
      isRunning.current = true;
      try {
        while (isWanted && idle.current.pages < mostIdlePages && list.hasMore.peek() && isNearEnd()) {
          const before = list.items.peek();
          await list.loadMore();
          // No page came, as while the list reloads, or one with new items. Either way the next change of the items
          // runs this effect again, once they are drawn.
          if (list.items.peek() === before || endOfList() !== idle.current.end) break;
          idle.current.pages++;
        }
      } finally {
        isRunning.current = false;
      }
    };
    const follow = () => {
      idle.current.pages = 0;
      void loadOn();
    };
    void loadOn();
    element.addEventListener('scroll', follow, { passive: true });
    // A page that failed without a network is retried as soon as there is one.
    const stopWaiting = onNetworkBack(() => isNearEnd() && void list.loadMore(true));
    return () => {
      isWanted = false;
      stopWaiting();
      element.removeEventListener('scroll', follow);
    };
  }, [scroller, list, distance, items, isInFront]);
}
