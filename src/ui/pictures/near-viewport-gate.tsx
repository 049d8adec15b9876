import type { ComponentChildren, RefObject } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { watchNearness } from '../pages/near-screen.ts';
import { isLowData } from './images.tsx';
import css from './near-viewport-gate.module.css';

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
  /** Counts as near until the browser has measured it. */
  readonly isNearAtFirst?: boolean;
}

/** The same for an element of the caller. */
export function useIsNear(element: RefObject<HTMLElement | null>, options: NearOptions = {}): boolean {
  const [isNear, setNear] = useState(options.isNearAtFirst ?? false);
  const margin = options.margin ?? (isLowData() ? 120 : 500);
  useLayoutEffect(() => watchNearness(element.current!, margin, setNear), [element, margin]);
  return isNear;
}
