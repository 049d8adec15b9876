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
      // What a page is about to cover, or that is on its way out, could still take it.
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
    // Whoever types at once means the field, and no key is for what lies behind.
    const field = isNew.current ? element.querySelector<HTMLElement>('[autofocus]') : null;
    if (field) field.focus({ preventScroll: true });
    else (document.activeElement as HTMLElement | null)?.blur();
  }, [box, isTop]);
  // After the frame that shows the layer: before, the browser would work all of it out within the tap.
  useEffect(() => {
    if (!isTop) return;
    const element = box.current!;
    const isFirst = isNew.current;
    isNew.current = false;
    if (element.contains(document.activeElement)) {
      // A view that took it while it was drawn was not heard.
      last.current = document.activeElement;
      return;
    }
    const home = isFirst ? element.querySelector('[autofocus]') : last.current;
    if (!home && !isFirst) return;
    (home as HTMLElement | null)?.focus({ preventScroll: true });
    // It may have gone, or lie where nothing takes the focus now.
    if (!home || document.activeElement !== home) element.focus({ preventScroll: true });
  }, [box, isTop]);
}

function giveBack(taken: Element, before: EventTarget | null): void {
  if (before && !liesBelow(before as Element)) (before as HTMLElement).focus({ preventScroll: true });
  else (taken as HTMLElement).blur();
}

const scrollKeys = new Set(['PageDown', 'PageUp', 'End', 'Home', 'ArrowDown', 'ArrowUp', ' ']);

/** While the focus is on the layer itself, the browser looks for something to scroll around it, not in it. */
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
      // On a screen that was left meanwhile nothing takes the focus. It will be here when back leads there.
      before.dispatchEvent(new FocusEvent('focusin', { bubbles: true }));
    };
  }, [isOpen]);
}
