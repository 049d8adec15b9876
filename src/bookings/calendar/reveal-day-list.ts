/**
 * The month fills the screen, with the tapped day's list below it: scrolls that list into sight, as far
 * as the day itself stays there.
 */
export function revealDayList(cell: Element, list: Element, scroller: Element): void {
  const view = scroller.getBoundingClientRect();
  const { top, height } = list.getBoundingClientRect();
  const hidden = top + Math.min(height, view.height / 2) - view.bottom;
  const room = cell.getBoundingClientRect().top - view.top - 8;
  const way = Math.min(hidden, room);
  if (way > 0) scroller.scrollBy({ top: way, behavior: 'smooth' });
}
