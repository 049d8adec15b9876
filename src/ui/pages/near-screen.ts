import { scrollerOf } from '../touch/scroller-of.ts';

type Hear = (isNear: boolean) => void;

/** Of each scroller, one observer for each margin serves all elements. */
const observers = new WeakMap<Element, Map<number, IntersectionObserver>>();
const listeners = new WeakMap<Element, Hear>();

function hear(entries: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting } of entries) {
    // In what is not drawn at all nothing is seen, yet all stays as it was: coming back must not flash.
    if (isIntersecting || target.checkVisibility()) listeners.get(target)?.(isIntersecting);
  }
}

/** A margin reaches beyond the scroller that it is measured from: what clips it further out would cut it off. */
function observerFor(element: HTMLElement, margin: number): IntersectionObserver {
  const scroller = scrollerOf(element);
  const known = observers.get(scroller) ?? new Map<number, IntersectionObserver>();
  observers.set(scroller, known);
  // Where nothing scrolls, the window counts.
  const root = scroller === element ? null : scroller;
  const around = `${margin}px`;
  // A scroller within that one needs its own margin; browsers without it see less far there.
  const options = { root, rootMargin: around, scrollMargin: around } as IntersectionObserverInit;
  const observer = known.get(margin) ?? new IntersectionObserver(hear, options);
  known.set(margin, observer);
  return observer;
}

/** Tells whether an element lies within so many pixels of the screen, and each change of it; returns the undo. */
export function watchNearness(element: HTMLElement, margin: number, listener: Hear): () => void {
  const observer = observerFor(element, margin);
  listeners.set(element, listener);
  observer.observe(element);
  return () => observer.unobserve(element);
}

/**
 * The same for an element with `content-visibility: auto`, in the frame in which the browser itself begins to draw it;
 * browsers that don't tell of that, or always draw all, look for it themselves.
 */
export function watchDrawing(element: HTMLElement, listener: Hear): () => void {
  if (typeof ContentVisibilityAutoStateChangeEvent === 'undefined')
    return watchNearness(element, innerHeight, listener);
  const follow = (event: Event) => listener(!(event as ContentVisibilityAutoStateChangeEvent).skipped);
  element.addEventListener('contentvisibilityautostatechange', follow);
  return () => element.removeEventListener('contentvisibilityautostatechange', follow);
}
