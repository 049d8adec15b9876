import { signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useMemo, useRef } from 'preact/hooks';
import { followVisibleArea } from '../../platform/visible-area.ts';

/** In pixels: on a lower screen, fixed bars would leave no room for the field between them. */
const leastHeight = 240;
const isLow = signal(false);

/**
 * The bar below what scrolls, as its last part and as what stands under it: one of them is there. It scrolls when the
 * keyboard leaves little room, as on a phone held sideways.
 */
export function useFoot(
  content: ComponentChildren,
  look: string,
): readonly [ComponentChildren, ComponentChildren] {
  const foot = useRef<HTMLDivElement>(null);
  const isScreenLow = isLow.value;
  // It stays where it is while somebody types in it: in another place it would be built anew, without the focus.
  const scrolls = useMemo(
    () => isScreenLow && !foot.current?.contains(document.activeElement),
    [isScreenLow],
  );
  const bar = content && (
    <div ref={foot} class={look}>
      {content}
    </div>
  );
  return scrolls ? [bar, null] : [null, bar];
}

/** Ends the frame above the on-screen keyboard. Returns the undo. */
export function keepAboveKeyboard(frame: HTMLElement): () => void {
  return followVisibleArea(({ top, bottom, isKeyboardOpen }, heightAtRest) => {
    frame.toggleAttribute('data-keyboard', isKeyboardOpen);
    frame.style.setProperty('--height-at-rest', `${heightAtRest}px`);
    frame.style.top = `${top}px`;
    frame.style.bottom = `${bottom}px`;
    isLow.value = isKeyboardOpen && frame.clientHeight < leastHeight;
    if (isKeyboardOpen) document.activeElement?.scrollIntoView({ block: 'nearest' });
  });
}
