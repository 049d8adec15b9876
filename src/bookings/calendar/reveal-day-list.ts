/**
 * Scrolls to the list of the tapped day, which is below the month and often out of sight. The space after the
 * list comes into view too, so that the button "新建" does not cover the last row. A long list is scrolled to
 * its top.
 */
export function revealDayList(list: Element, scroller: Element): void {
  const view = scroller.getBoundingClientRect();
  const end = list.nextElementSibling ?? list;
  const hidden = end.getBoundingClientRect().bottom - view.bottom;
  const room = list.getBoundingClientRect().top - view.top;
  const way = Math.min(hidden, room);
  if (way > 0) scroller.scrollBy({ top: way, behavior: 'smooth' });
}
