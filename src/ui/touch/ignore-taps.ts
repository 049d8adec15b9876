import { useLayoutEffect, useRef } from 'preact/hooks';
import css from './ignore-taps.module.css';

/** The second tap of a double tap has begun by then. */
const doubleTapMs = 300;

/**
 * Ignores taps for a moment. Call it when something else appears under the finger: the second tap of a double tap, or
 * one that was aimed already, was meant for what was there before. `place` is the positioned element in which taps are
 * ignored; without it they are ignored everywhere except in messages. Scrolling still works.
 */
export function ignoreTaps(place: Element = document.body): HTMLElement {
  const shield = document.createElement('div');
  shield.className = css.shield!;
  // The browser looks only after this event for what the finger scrolls, and must not find a shield there.
  shield.addEventListener('touchstart', () => hideShields(true), { passive: true });
  shield.addEventListener('touchcancel', () => hideShields(false));
  // The shield gets this event even when it was removed meanwhile. `preventDefault` prevents the tap; after
  // scrolling there is none.
  shield.addEventListener('touchend', (event) => {
    if (event.cancelable) event.preventDefault();
    hideShields(false);
  });
  // A click of the mouse must not take the focus either.
  shield.addEventListener('mousedown', (event) => event.preventDefault());
  shield.addEventListener('click', (event) => event.stopPropagation());
  place.append(shield);
  setTimeout(() => shield.remove(), doubleTapMs);
  return shield;
}

/** Ignores taps after each change of `value`, such as the layer on top or the step that is shown. */
export function useChangeUnderFinger(value: unknown, place?: () => Element): void {
  const last = useRef(value);
  useLayoutEffect(() => {
    if (last.current !== value) ignoreTaps(place?.());
    last.current = value;
  }, [value]);
}

/**
 * For the `ref` of an element: ignores taps after each change of its height, as when a reply has come late. What is in
 * it and below it has moved then.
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
