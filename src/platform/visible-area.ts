/** How far the visible part of the page ends before the page does, in CSS pixels. */
export interface HiddenEdges {
  readonly top: number;
  readonly bottom: number;
}

interface ViewportSize {
  readonly height: number;
  readonly offsetTop: number;
  readonly scale: number;
}

/** The browser's own bars take less than this; an on-screen keyboard takes more. */
const leastKeyboard = 100;

export function hiddenEdges(pageHeight: number, viewport: ViewportSize): HiddenEdges {
  const hidden = pageHeight - viewport.height;
  // A page that the user has zoomed into shows less of itself too, but nothing covers it.
  if (viewport.scale > 1.01 || hidden < leastKeyboard) return { top: 0, bottom: 0 };
  const top = Math.max(0, viewport.offsetTop);
  return { top, bottom: Math.max(0, hidden - top) };
}

/**
 * Tells what the on-screen keyboard hides of the page, now and at each change. Returns the undo.
 * Nothing is hidden where the browser makes the whole page smaller instead.
 */
export function followHiddenEdges(listener: (edges: HiddenEdges) => void): () => void {
  const viewport = window.visualViewport;
  if (!viewport) return () => {};
  let last: HiddenEdges = { top: 0, bottom: 0 };
  const update = () => {
    const edges = hiddenEdges(window.innerHeight, viewport);
    if (edges.top === last.top && edges.bottom === last.bottom) return;
    last = edges;
    listener(edges);
  };
  update();
  viewport.addEventListener('resize', update);
  viewport.addEventListener('scroll', update);
  return () => {
    viewport.removeEventListener('resize', update);
    viewport.removeEventListener('scroll', update);
  };
}
