import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { liesBelow } from '../layers/lies-below.ts';
import { ignoreTaps } from '../touch/ignore-taps.ts';
import { scrollerOf } from '../touch/scroller-of.ts';
import css from './arriving-content.module.css';

/** So soon after a page has opened, nobody has aimed at anything in it yet. */
const freshMs = 500;
/** When content arrives below this share of the screen, what is above it keeps its place: that is more. */
const lowerPart = 0.625;

/**
 * A place among controls for content that arrives late, grows or disappears. It must not move what a finger aims at:
 * either what is below it or what is above it keeps its place on the screen. The rest, and the new content, ignores
 * taps for a moment.
 */
export function ArrivingContent({ children }: { children: ComponentChildren }) {
  const place = useRef<HTMLDivElement>(null);
  const begin = useRef(performance.now());
  // Measured before the new content is drawn. Not on a covered screen, where nobody can tap.
  const before =
    place.current && !liesBelow(place.current) ? place.current.getBoundingClientRect() : undefined;
  useLayoutEffect(() => {
    const isFresh = performance.now() - begin.current < freshMs;
    if (before) settle(place.current!, before, isFresh);
  });
  return (
    <div ref={place} class={css.place}>
      {children}
    </div>
  );
}

function settle(place: HTMLElement, before: DOMRect, isFresh: boolean): void {
  const scroller = scrollerOf(place);
  const view = scroller.getBoundingClientRect();
  const grown = place.getBoundingClientRect().height - before.height;
  // When this happens above the visible part, the browser itself keeps the rest in place.
  if (grown === 0 || before.bottom <= view.top || before.bottom >= view.bottom) return;
  if (!isFresh && keepsWhatIsBelow(place, before, scroller)) scroller.scrollTop += grown;

  const { top, bottom, left, right } = place.getBoundingClientRect();
  const movedFrom = Math.abs(top - before.top) > 1 ? view.top : top;
  const movedTo = Math.abs(bottom - before.bottom) > 1 ? view.bottom : bottom;
  const edges = [movedFrom - top, right - view.right, bottom - movedTo, view.left - left];
  ignoreTaps(place).style.inset = edges.map((edge) => `${edge}px`).join(' ');
}

function keepsWhatIsBelow(place: HTMLElement, before: DOMRect, scroller: HTMLElement): boolean {
  const field = document.activeElement;
  if (field?.matches('input, textarea') && scroller.contains(field) && !place.contains(field)) {
    return (place.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_FOLLOWING) > 0;
  }
  // A spinner or older content was here already: the user could expect it to grow.
  if (before.height > 0 && place.offsetHeight > before.height) return false;
  const view = scroller.getBoundingClientRect();
  return before.bottom - view.top < view.height * lowerPart;
}
