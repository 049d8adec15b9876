/** What scrolls an element; the element itself where nothing does. */
export function scrollerOf(element: HTMLElement): HTMLElement {
  let around = element.parentElement;
  while (around && !/auto|scroll/.test(getComputedStyle(around).overflowY)) around = around.parentElement;
  return around ?? element;
}
