const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll';

/** How far a column can still scroll in the direction of `step`: down is positive. */
export function roomToScroll(column: Element, step: number): number {
  const { scrollTop, scrollHeight, clientHeight } = column;
  return step > 0 ? scrollHeight - clientHeight - scrollTop : scrollTop;
}

/**
 * Whether nothing between the touched element and the deck has its own use for a movement of the finger by `way`
 * along the deck. A column scrolls to its end first; a slider keeps every swipe, also at its last picture.
 */
export function leavesMoveToDeck(from: Element, deck: Element, isVertical: boolean, way: number): boolean {
  for (let element: Element | null = from; element && element !== deck; element = element.parentElement) {
    const { overflowX, overflowY, touchAction } = getComputedStyle(element);
    // An element with another touch-action handles the finger itself.
    if (!(isVertical ? /auto|manipulation|pan-y/ : /auto|manipulation|pan-x/).test(touchAction)) return false;
    const isTaken = isVertical
      ? scrolls(overflowY) && roomToScroll(element, -way) > 1
      : scrolls(overflowX) && element.scrollWidth > element.clientWidth + 1;
    if (isTaken) return false;
  }
  return true;
}
