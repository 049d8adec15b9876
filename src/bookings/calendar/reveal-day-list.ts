/**
 * The month fills the screen, with the tapped day's list below it: scrolls that list into sight, with the space after
 * it that keeps "新建" off its last row. Of a long one the beginning counts.
 */
export function revealDayList(list: Element, scroller: Element): void {
  const view = scroller.getBoundingClientRect();
  const end = list.nextElementSibling ?? list;
  const hidden = end.getBoundingClientRect().bottom - view.bottom;
  const room = list.getBoundingClientRect().top - view.top;
  const way = Math.min(hidden, room);
  if (way > 0) scroller.scrollBy({ top: way, behavior: 'smooth' });
}
