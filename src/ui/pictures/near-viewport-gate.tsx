import type { ComponentChildren, RefObject } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { scrollerOf } from '../touch/scroller-of.ts';
import { isLowData } from './images.tsx';
import css from './near-viewport-gate.module.css';

type Hear = (isNear: boolean) => void;

/** Of each scroller, one observer for each margin serves all gates. */
const observers = new WeakMap<Element, Map<number, IntersectionObserver>>();
const gates = new WeakMap<Element, Hear>();

function hear(entries: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting } of entries) {
    // In what is not drawn at all nothing is seen, yet all stays as it was: coming back must not flash.
    if (isIntersecting || target.checkVisibility()) gates.get(target)?.(isIntersecting);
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
  // A scroller within that one needs its own margin.
  const options = { root, rootMargin: around, scrollMargin: around } as IntersectionObserverInit;
  const observer = known.get(margin) ?? new IntersectionObserver(hear, options);
  known.set(margin, observer);
  return observer;
}

interface NearViewportGateProps {
  readonly children: (isNear: boolean) => ComponentChildren;
}

/**
 * Tells its content whether it lies on the screen or near it. What is far away should load nothing and hold
 * no picture. Fills its parent.
 */
export function NearViewportGate({ children }: NearViewportGateProps) {
  const gate = useRef<HTMLSpanElement>(null);
  const isNear = useIsNear(gate);
  return (
    <span ref={gate} class={css.gate}>
      {children(isNear)}
    </span>
  );
}

interface NearOptions {
  /** How many pixels around the screen count as near. */
  readonly margin?: number;
  /** Taken for near until the browser has looked. */
  readonly isNearAtFirst?: boolean;
}

/** The same for an element that stands already. */
export function useIsNear(element: RefObject<HTMLElement | null>, options: NearOptions = {}): boolean {
  const [isNear, setNear] = useState(options.isNearAtFirst ?? false);
  const margin = options.margin ?? (isLowData() ? 120 : 500);
  useLayoutEffect(() => {
    const gate = element.current!;
    const observer = observerFor(gate, margin);
    gates.set(gate, setNear);
    observer.observe(gate);
    return () => observer.unobserve(gate);
  }, [element, margin]);
  return isNear;
}
