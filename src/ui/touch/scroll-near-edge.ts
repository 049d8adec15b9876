/** How near an end of the scrolling area the finger makes it scroll on. */
const zone = 48;
const step = 8;

/** To be called in each frame while something is dragged; true when the area was asked to scroll. */
export function scrollNearEdge(scroller: HTMLElement, y: number): boolean {
  const { top, bottom } = scroller.getBoundingClientRect();
  const way = y < top + zone ? -step : y > bottom - zone ? step : 0;
  scroller.scrollTop += way;
  return way !== 0;
}
