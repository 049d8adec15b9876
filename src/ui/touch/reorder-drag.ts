import { scrollNearEdge } from './scroll-near-edge.ts';
import { scrollerOf } from './scroller-of.ts';

interface Drag {
  /** The one finger or mouse that moves the row; others do nothing meanwhile. */
  readonly pointer: number;
  readonly rows: readonly HTMLElement[];
  /** Upper and lower edge of each row before anything moved. */
  readonly edges: readonly (readonly [top: number, bottom: number])[];
  readonly from: number;
  readonly startY: number;
  readonly startScroll: number;
  to: number;
  y: number;
}

/**
 * Lets a finger or the mouse move a row by its handle, an element with `data-reorder`. The rows are the
 * list's children; the others make room. Returns the undo.
 */
export function followReorder(list: HTMLElement, onMove: (from: number, to: number) => void): () => void {
  let drag: Drag | undefined;
  let frame = 0;

  const begin = (event: PointerEvent) => {
    const handle = (event.target as Element).closest<HTMLElement>('[data-reorder]');
    if (!handle || drag || event.button !== 0) return;
    const rows = [...list.children] as HTMLElement[];
    const from = rows.findIndex((row) => row.contains(handle));
    // Captured by the list, because the row may be rendered again while it is moved.
    list.setPointerCapture(event.pointerId);
    drag = {
      pointer: event.pointerId,
      rows,
      edges: rows.map((row) => [row.offsetTop, row.offsetTop + row.offsetHeight]),
      from,
      startY: event.clientY,
      startScroll: scrollerOf(list).scrollTop,
      to: from,
      y: event.clientY,
    };
    rows[from]!.toggleAttribute('data-dragged', true);
    frame = requestAnimationFrame(scrollOn);
  };

  const follow = (event: PointerEvent) => {
    if (event.pointerId !== drag?.pointer) return;
    drag.y = event.clientY;
    place(drag);
  };

  const place = (now: Drag) => {
    const { rows, edges, from } = now;
    const way = now.y - now.startY + scrollerOf(list).scrollTop - now.startScroll;
    const [top, bottom] = [edges[from]![0] + way, edges[from]![1] + way];
    const middles = edges.map(([start, end]) => (start + end) / 2);
    const above = middles.findIndex((middle, at) => at < from && top < middle);
    const below = middles.findLastIndex((middle, at) => at > from && bottom > middle);
    now.to = above >= 0 ? above : below >= 0 ? below : from;
    const height = edges[from]![1] - edges[from]![0];
    for (const [at, row] of rows.entries()) {
      const isPassed = at > from ? at <= now.to : at >= now.to;
      const shift = at === from ? way : isPassed ? Math.sign(from - at) * height : 0;
      row.style.translate = shift ? `0 ${shift}px` : '';
    }
  };

  const scrollOn = () => {
    if (!drag) return;
    if (drag.y !== drag.startY && scrollNearEdge(scrollerOf(list), drag.y)) place(drag);
    frame = requestAnimationFrame(scrollOn);
  };

  const end = (event: PointerEvent) => {
    const done = drag;
    if (event.pointerId !== done?.pointer) return;
    drag = undefined;
    cancelAnimationFrame(frame);
    if (event.type === 'pointerup' && done.to !== done.from) onMove(done.from, done.to);
    // In the next frame the rows are in their new order: no transition may move them again.
    list.toggleAttribute('data-settling', true);
    requestAnimationFrame(() => {
      for (const row of done.rows) {
        row.style.translate = '';
        row.removeAttribute('data-dragged');
      }
      requestAnimationFrame(() => list.removeAttribute('data-settling'));
    });
  };

  const undo = new AbortController();
  const listen = { signal: undo.signal };
  list.addEventListener('pointerdown', begin, listen);
  list.addEventListener('pointermove', follow, listen);
  list.addEventListener('pointerup', end, listen);
  list.addEventListener('pointercancel', end, listen);
  return () => {
    undo.abort();
    cancelAnimationFrame(frame);
  };
}
