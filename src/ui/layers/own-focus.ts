import type { RefObject } from 'preact';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { liesBelow } from './lies-below.ts';

/**
 * Takes the focus when a layer opens, and puts it back where it was in this layer once those above it
 * have gone.
 */
export function useOwnFocus(box: RefObject<HTMLElement | null>, isTop: boolean, takesFirst = false): void {
  const last = useRef<Element | null>(null);
  const isTopNow = useRef(isTop);
  isTopNow.current = isTop;
  useLayoutEffect(() => {
    const remember = ({ target, relatedTarget }: FocusEvent) => {
      last.current = target as Element;
      // While a page opens or closes, elements that it covers, or that are closing, can still get the focus.
      if (!isTopNow.current && target === document.activeElement) giveBack(last.current, relatedTarget);
    };
    const element = box.current!;
    element.addEventListener('focusin', remember);
    element.addEventListener('keydown', passScrollKeys);
    return () => {
      element.removeEventListener('focusin', remember);
      element.removeEventListener('keydown', passScrollKeys);
    };
  }, [box]);
  const isNew = useRef(takesFirst);
  useLayoutEffect(() => {
    const element = box.current!;
    if (!isTop || element.contains(document.activeElement)) return;
    // Keys that are pressed right away belong to the new layer's field. None may reach what lies behind it.
    const field = isNew.current ? element.querySelector<HTMLElement>('[autofocus]') : null;
    if (field) field.focus({ preventScroll: true });
    else (document.activeElement as HTMLElement | null)?.blur();
  }, [box, isTop]);
  // Only after the frame that shows the layer: `focus()` would make the browser lay out all of it within the tap.
  useEffect(() => {
    if (!isTop) return;
    const element = box.current!;
    const isFirst = isNew.current;
    isNew.current = false;
    if (element.contains(document.activeElement)) {
      // When a view takes the focus at its first render, `remember` does not listen yet.
      last.current = document.activeElement;
      return;
    }
    const home = isFirst ? element.querySelector('[autofocus]') : last.current;
    if (!home && !isFirst) return;
    (home as HTMLElement | null)?.focus({ preventScroll: true });
    // That element may be gone, or disabled by now.
    if (!home || document.activeElement !== home) element.focus({ preventScroll: true });
  }, [box, isTop]);
}

function giveBack(taken: Element, before: EventTarget | null): void {
  if (before && !liesBelow(before as Element)) (before as HTMLElement).focus({ preventScroll: true });
  else (taken as HTMLElement).blur();
}

const scrollKeys = new Set(['PageDown', 'PageUp', 'End', 'Home', 'ArrowDown', 'ArrowUp', ' ']);

/**
 * While the focus is on the layer itself, the browser would scroll something around it. This moves the focus to the
 * scrolling element inside first.
 */
function passScrollKeys({ key, target, currentTarget }: KeyboardEvent): void {
  const box = currentTarget as HTMLElement;
  if (target !== box || !scrollKeys.has(key)) return;
  const { left, top, width, height } = box.getBoundingClientRect();
  const inMiddle = document.elementsFromPoint(left + width / 2, top + height / 2);
  const scroller = inMiddle.find((one) => one !== box && box.contains(one) && scrollsDown(one));
  (scroller as HTMLElement | undefined)?.focus({ preventScroll: true });
}

const scrollsDown = (element: Element) =>
  element.scrollHeight > element.clientHeight && getComputedStyle(element).overflowY === 'auto';

/** Gives the focus to what opens within a screen, and then back to the control that had it. */
export function useBorrowedFocus(find: () => HTMLElement | null, isOpen = true): void {
  useLayoutEffect(() => {
    if (!isOpen) return;
    const before = document.activeElement as HTMLElement | null;
    find()?.focus({ preventScroll: true });
    return () => {
      if (!before?.isConnected) return;
      before.focus({ preventScroll: true });
      if (document.activeElement === before) return;
      // The screen was left meanwhile and can't have the focus. The event makes it remember this element for later.
      before.dispatchEvent(new FocusEvent('focusin', { bubbles: true }));
    };
  }, [isOpen]);
}
