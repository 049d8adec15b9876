import type { DeckState } from './deck-state.ts';
import { leavesMoveToDeck, roomToScroll } from './inner-scrolling.ts';

interface KeyMove {
  readonly step: 1 | -1;
  /** It scrolls the page to its end first, by this share of what is seen. */
  readonly scrolls?: number;
}

const moves: Readonly<Record<string, KeyMove>> = {
  ArrowRight: { step: 1 },
  ArrowLeft: { step: -1 },
  ArrowDown: { step: 1, scrolls: 0.1 },
  ArrowUp: { step: -1, scrolls: 0.1 },
  PageDown: { step: 1, scrolls: 0.9 },
  PageUp: { step: -1, scrolls: 0.9 },
};

/** Turns and scrolls the pages for who has no finger to do it with. */
export function pressKey(event: KeyboardEvent, deck: DeckState): void {
  const move = moves[event.key];
  const box = event.currentTarget as HTMLElement;
  if (!move || event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return;
  // A slider that has the focus turns its own pictures.
  if (!move.scrolls && !leavesMoveToDeck(event.target as Element, box, false, -move.step)) return;
  event.preventDefault();
  const column = move.scrolls && box.querySelector('[data-role="shown"] [data-column]');
  if (column && roomToScroll(column, move.step) > 1) {
    column.scrollBy({ top: move.step * move.scrolls! * column.clientHeight });
    return;
  }
  // The page goes away, and the focus with it.
  box.focus({ preventScroll: true });
  void deck.goToPage(deck.index.value + move.step);
}
