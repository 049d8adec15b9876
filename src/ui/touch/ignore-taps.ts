import { useLayoutEffect, useRef } from 'preact/hooks';
import css from './ignore-taps.module.css';

/** The second tap of a double tap has begun by then. */
const doubleTapMs = 300;

/**
 * Whenever something else comes to lie under the finger, it lets taps pass for a moment: the second tap of
 * a double tap, or one that was aimed already, was meant for what lay there before. `place` is a positioned
 * element; without it taps reach nothing but messages. A finger can scroll all the while.
 */
export function ignoreTaps(place: Element = document.body): HTMLElement {
  const shield = document.createElement('div');
  shield.className = css.shield!;
  // The browser looks only later for what the finger scrolls, and must not find a shield there.
  shield.addEventListener('touchstart', () => hideShields(true), { passive: true });
  shield.addEventListener('touchcancel', () => hideShields(false));
  // It comes here also when the shield has gone meanwhile. Held back, it makes no tap; after scrolling there
  // is none to hold back.
  shield.addEventListener('touchend', (event) => {
    if (event.cancelable) event.preventDefault();
    hideShields(false);
  });
  // Nor does a mouse take the focus from where it is.
  shield.addEventListener('mousedown', (event) => event.preventDefault());
  shield.addEventListener('click', (event) => event.stopPropagation());
  place.append(shield);
  setTimeout(() => shield.remove(), doubleTapMs);
  return shield;
}

/** Ignores taps each time the value has changed, as what is on top or which step is shown. */
export function useChangeUnderFinger(value: unknown, place?: () => Element): void {
  const last = useRef(value);
  useLayoutEffect(() => {
    if (last.current !== value) ignoreTaps(place?.());
    last.current = value;
  }, [value]);
}

/**
 * As the `ref` of an element: the same whenever it grows or shrinks, as when an answer has come late. What
 * stands in it and below has moved then.
 */
export function ignoreTapsOnGrowth(element: Element | null): (() => void) | undefined {
  if (!element) return undefined;
  let height: number | undefined;
  const observer = new ResizeObserver(() => {
    const next = element.getBoundingClientRect().height;
    if (height !== undefined && next !== height) ignoreTaps();
    height = next;
  });
  observer.observe(element);
  return () => observer.disconnect();
}

function hideShields(isHidden: boolean): void {
  for (const shield of document.getElementsByClassName(css.shield!)) {
    shield.toggleAttribute('hidden', isHidden);
  }
}
