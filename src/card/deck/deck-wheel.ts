import type { DeckState } from './deck-state.ts';
import { leavesMoveToDeck } from './inner-scrolling.ts';

/** One push of a touchpad goes on telling of itself for about a second, with shorter pauses than this. */
const pauseMs = 200;

/**
 * Turns pages that go upwards with the mouse wheel, one for each push; a long page scrolls to its end first.
 * Returns the undo.
 */
export function followWheel(box: HTMLElement, deck: DeckState): () => void {
  let last = Number.NEGATIVE_INFINITY;
  const turn = ({ ctrlKey, deltaX, deltaY, target, timeStamp }: WheelEvent) => {
    const isNewPush = timeStamp - last > pauseMs;
    last = timeStamp;
    // With this key the wheel zooms.
    if (!isNewPush || ctrlKey || Math.abs(deltaY) <= Math.abs(deltaX)) return;
    if (leavesMoveToDeck(target as Element, box, true, -deltaY)) {
      void deck.goToPage(deck.index.value + Math.sign(deltaY));
    }
  };
  if (deck.isVertical) box.addEventListener('wheel', turn, { passive: true });
  return () => box.removeEventListener('wheel', turn);
}
