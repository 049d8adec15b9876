import type { ComponentChildren, RefObject } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { isLowData } from './images.tsx';
import css from './near-viewport-gate.module.css';

type Hear = (isNear: boolean) => void;

/** One observer for each margin serves all gates. */
const observers = new Map<number, IntersectionObserver>();
const gates = new WeakMap<Element, Hear>();

function observerWith(margin: number): IntersectionObserver {
  const known = observers.get(margin);
  if (known) return known;
  const around = `${margin}px`;
  const hear = (entries: IntersectionObserverEntry[]) => {
    for (const { target, isIntersecting } of entries) {
      // Behind another screen nothing is seen, yet all stays as it was: coming back must not flash.
      if (isIntersecting || target.checkVisibility()) gates.get(target)?.(isIntersecting);
    }
  };
  // A scroller inside the page needs its own margin.
  const options = { rootMargin: around, scrollMargin: around } as IntersectionObserverInit;
  const observer = new IntersectionObserver(hear, options);
  observers.set(margin, observer);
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
export function useIsNear(element: RefObject<Element | null>, options: NearOptions = {}): boolean {
  const [isNear, setNear] = useState(options.isNearAtFirst ?? false);
  const margin = options.margin ?? (isLowData() ? 120 : 500);
  useLayoutEffect(() => {
    const gate = element.current!;
    const observer = observerWith(margin);
    gates.set(gate, setNear);
    observer.observe(gate);
    return () => observer.unobserve(gate);
  }, [element, margin]);
  return isNear;
}
