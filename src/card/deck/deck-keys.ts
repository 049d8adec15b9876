import type { DeckState } from './deck-state.ts';
import { leavesMoveToDeck, roomToScroll } from './inner-scrolling.ts';

interface KeyMove {
  readonly step: 1 | -1;
  /** The key first scrolls a long page to its end, each time by this share of the visible height. */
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

/** Turns and scrolls the pages by keyboard. */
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
  // The focus would vanish with the page that turns away.
  box.focus({ preventScroll: true });
  void deck.goToPage(deck.index.value + move.step);
}
