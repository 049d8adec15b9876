import { followTouches } from './follow-touches.ts';

/** In pixels: how far the ring has to come down for a refresh. The finger moves twice as far. */
const triggerDistance = 40;
const slop = 8;

/**
 * Follows a finger that pulls a list down from its top. Scrolling is left to the browser: no touch event is
 * prevented or delayed. Returns the undo.
 */
export function followPull(
  scroller: HTMLElement,
  /** Called with how far the ring is, from 0 to 1 and a little more; with `undefined` once the finger is lifted. */
  show: (way: number | undefined) => void,
  refresh: () => void,
): () => void {
  let start: { x: number; y: number } | undefined;
  let way = 0;

  const move = (next: number) => {
    way = next;
    show(way);
  };
  const begin = (event: TouchEvent) => {
    const touch = event.touches[0]!;
    const isFree = event.touches.length === 1 && !isInsideScrolled(event.target as Element, scroller);
    start = isFree ? { x: touch.clientX, y: touch.clientY } : undefined;
  };
  const follow = (event: TouchEvent) => {
    if (!start) return;
    const { clientX, clientY } = event.touches[0]!;
    if (scroller.scrollTop > 0) {
      // The pull begins where the list arrives at its top.
      start.y = clientY;
      if (way > 0) move(0);
      return;
    }
    const pulled = clientY - start.y;
    if (way === 0 && pulled < slop) {
      if (Math.abs(clientX - start.x) > slop) start = undefined;
      return;
    }
    move(Math.min(1.3, Math.max(0, pulled / 2 / triggerDistance)));
  };
  const end = (event: TouchEvent) => {
    if (way === 0) return;
    const isMeant = way >= 1 && event.type === 'touchend';
    way = 0;
    start = undefined;
    show(undefined);
    if (isMeant) refresh();
  };

  const undo = new AbortController();
  const heard = { touchstart: begin, touchmove: follow, touchend: end, touchcancel: end };
  followTouches(scroller, heard, undo);
  return () => undo.abort();
}

/** A list within the list, or a long text, first scrolls to its own top. */
function isInsideScrolled(from: Element, scroller: Element): boolean {
  for (let element: Element | null = from; element && element !== scroller; element = element.parentElement) {
    if (element.scrollTop > 0) return true;
  }
  return false;
}
