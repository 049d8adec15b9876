import { scrollerOf } from '../touch/scroller-of.ts';

type Hear = (isNear: boolean) => void;

/** All elements of a scroller share one observer for each margin. */
const observers = new WeakMap<Element, Map<number, IntersectionObserver>>();
const listeners = new WeakMap<Element, Hear>();

function hear(entries: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting } of entries) {
    // On a hidden screen no element counts as near. They stay as they are, or the screen would flash on return.
    if (isIntersecting || target.checkVisibility()) listeners.get(target)?.(isIntersecting);
  }
}

/** The margin is measured from the element's own scroller. Measured from further out, that scroller would clip it. */
function observerFor(element: HTMLElement, margin: number): IntersectionObserver {
  const scroller = scrollerOf(element);
  const known = observers.get(scroller) ?? new Map<number, IntersectionObserver>();
  observers.set(scroller, known);
  // Where nothing scrolls, the window counts.
  const root = scroller === element ? null : scroller;
  const around = `${margin}px`;
  // `scrollMargin` does the same for scrollers inside this one. Without it, elements there count as near only later.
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
 * The same for an element with `content-visibility: auto`, in the frame in which the browser itself begins to draw it.
 * In browsers without an event for that, elements within one screen height count.
 */
export function watchDrawing(element: HTMLElement, listener: Hear): () => void {
  if (typeof ContentVisibilityAutoStateChangeEvent === 'undefined')
    return watchNearness(element, innerHeight, listener);
  const follow = (event: Event) => listener(!(event as ContentVisibilityAutoStateChangeEvent).skipped);
  element.addEventListener('contentvisibilityautostatechange', follow);
  return () => element.removeEventListener('contentvisibilityautostatechange', follow);
}
